// Goods that run out.
import type { StockWarningCalls, StockWarnSetting } from '@velmora/contract/stock/warnings'
import type { PageQuery } from '@velmora/contract/wire'
import { and, desc, eq, sql } from 'drizzle-orm'
import { z } from 'zod'
import { product } from '../items/schema'
import { pageOf } from '../platform/database/lists'
import { timeText } from '../platform/dates'
import { calls } from '../platform/http/calls'
import { filled, flag, money, page } from '../platform/input'
import { readSetting, saveSetting } from '../platform/settings'
import type { Shop } from '../platform/shop'
import { shownItem, soldGoods } from './goods'
import { judgeStock, lowestStock } from './ledger'
import { stock } from './schema'

const ownStock = (shop: Shop) => and(eq(stock.store_id, shop.store), eq(stock.product_id, product.id))

/** Of goods that never moved there is nothing at all. */
async function lowGoods(shop: Shop) {
  const marked = shop.tx
    .select({ low: sql`${stock.warned_at} is not null` })
    .from(stock)
    .where(ownStock(shop))
  return and(await soldGoods(shop), sql`coalesce(${marked}, ${((await lowestStock(shop)) ?? 0) > 0})`)
}

/** How many goods the store has too little of. */
export const lowStock = async (shop: Shop) => shop.tx.$count(product, await lowGoods(shop))

async function listLow(shop: Shop, sent: PageQuery) {
  const since = sql<Date>`coalesce(${stock.warned_at}, ${product.created_at})`.mapWith(stock.warned_at)
  const { id, name } = shownItem
  const rows = shop.tx
    .select({ id, name, stock: sql<number>`coalesce(${stock.stock}, 0)::float8`, warned_at: since })
    .from(product)
    .leftJoin(stock, ownStock(shop))
  const { list, ...paging } = await pageOf(shop, product, await lowGoods(shop), sent, { order: [desc(since), desc(id)], rows })
  return { ...paging, list: list.map(row => ({ ...row, warned_at: timeText(row.warned_at) })) }
}

async function saveWarning(shop: Shop, { warn_num, status }: StockWarnSetting) {
  await saveSetting(shop, 'stock_warn', { warn_num: String(Number(warn_num)), status })
  await judgeStock(shop, await soldGoods(shop))
  return null
}

const right = 'thresholdStock'

export default calls<StockWarningCalls>({
  'GET /store/stock_warn/list': { right, input: z.object(page), run: listLow },
  'GET /store/stock_warn/config': {
    right,
    run: shop => readSetting<StockWarnSetting>(shop, 'stock_warn', { warn_num: '', status: 0 }),
  },
  '/store/stock_warn/config': {
    writes: true,
    right,
    done: '保存成功',
    input: z.object({ warn_num: filled(money, '请输入最低警戒值'), status: flag }),
    run: saveWarning,
  },
})
