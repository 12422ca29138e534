// What a store spends money on, in its own words.
import type { ExpenseItemCalls } from '@velmora/contract/finance/expense-items'
import { asc } from 'drizzle-orm'
import { z } from 'zod'
import { pageOf } from '../platform/database/lists'
import { deleteRow, ownRows, saveRow } from '../platform/database/rows'
import { calls } from '../platform/http/calls'
import { id, maybe, page, text } from '../platform/input'
import type { Shop } from '../platform/shop'
import { expend_project } from './schema'

function itemsOf(shop: Shop, { page }: { page?: number }) {
  const { id, name } = expend_project
  const rows = shop.tx.select({ id, name }).from(expend_project)
  return pageOf(shop, expend_project, ownRows(shop, expend_project), { page, limit: 10 }, { order: [asc(id)], rows })
}

export default calls<ExpenseItemCalls>({
  '/expend/project': { right: 'paySetting', input: z.object({ page: page.page }), run: itemsOf },
  '/expend/project/post': {
    writes: true,
    right: 'paySetting',
    done: '保存成功',
    input: z.object({ id: maybe(id), name: text(20, 1, '请输入支出项目') }),
    run: async (shop, { id, name }) => (await saveRow(shop, expend_project, id, { name }), null),
  },
  '/expend/project/del': {
    writes: true,
    right: 'paySetting',
    input: z.object({ id }),
    run: (shop, { id }) => deleteRow(shop, expend_project, id),
  },
})
