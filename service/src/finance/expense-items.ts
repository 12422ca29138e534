// What a store spends money on, in its own words.
import type { ExpenseItemCalls } from '@velmora/contract/finance/expense-items'
import type { Id } from '@velmora/contract/wire'
import { and, asc, eq, ne } from 'drizzle-orm'
import { z } from 'zod'
import { pageOf } from '../platform/database/lists'
import { deleteRow, ownRows, saveRow } from '../platform/database/rows'
import { calls } from '../platform/http/calls'
import { id, maybe, page, text } from '../platform/input'
import { refuse, type Shop } from '../platform/shop'
import { expend_project } from './schema'

function expenseItems(shop: Shop, { page }: { page?: number }) {
  const { id, name } = expend_project
  const rows = shop.tx.select({ id, name }).from(expend_project)
  return pageOf(shop, expend_project, ownRows(shop, expend_project), { page, limit: 10 }, { order: [asc(id)], rows })
}

async function saveItem(shop: Shop, { id, name }: { id?: Id; name: string }) {
  const others = and(ownRows(shop, expend_project), eq(expend_project.name, name), ne(expend_project.id, id ?? 0))
  if (await shop.tx.$count(expend_project, others)) refuse('该支出项目已存在')
  await saveRow(shop, expend_project, id, { name })
  return null
}

export default calls<ExpenseItemCalls>({
  '/expend/project': { right: 'paySetting', input: z.object({ page: page.page }), run: expenseItems },
  '/expend/project/post': {
    writes: true,
    right: 'paySetting',
    done: '保存成功',
    input: z.object({ id: maybe(id), name: text(20, 1, '请输入支出项目') }),
    run: saveItem,
  },
  '/expend/project/del': {
    writes: true,
    right: 'paySetting',
    input: z.object({ id }),
    run: (shop, { id }) => deleteRow(shop, expend_project, id),
  },
})
