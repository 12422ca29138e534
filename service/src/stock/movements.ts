import type { MovementCalls, StockDetail } from '@velmora/contract/stock/movements'
import type { Id, PageQuery } from '@velmora/contract/wire'
import { and, eq, gte, lte, sql } from 'drizzle-orm'
import { z } from 'zod'
import { pageOf } from '../platform/database/lists'
import { makerColumns } from '../platform/database/rows'
import { timeText } from '../platform/dates'
import { calls } from '../platform/http/calls'
import { id, moment, page } from '../platform/input'
import { admin, store } from '../platform/schema'
import type { Shop } from '../platform/shop'
import { goodsOf } from './goods'
import { stock, stock_movement } from './schema'

async function stockDetail(
  shop: Shop,
  sent: PageQuery & { id: Id; start_at?: string | null; end_at?: string | null },
): Promise<StockDetail> {
  const goods = await goodsOf(shop, [sent.id])
  const { name, attr_name, price, bar_code } = goods.get(sent.id)!
  const [ownStock] = await shop.tx
    .select({ name: store.nickname, stock: sql<number>`coalesce(${stock.stock}, 0)::float8` })
    .from(store)
    .leftJoin(stock, and(eq(stock.store_id, store.id), eq(stock.product_id, sent.id)))
    .where(eq(store.id, shop.store))
  const { id, created_at, type_name, num } = stock_movement
  const condition = and(
    eq(stock_movement.store_id, shop.store),
    eq(stock_movement.product_id, sent.id),
    sent.start_at ? gte(created_at, sql`${sent.start_at}::timestamptz`) : undefined,
    // The last second belongs to it.
    sent.end_at ? lte(created_at, sql`${sent.end_at}::timestamptz + interval '0.999999 seconds'`) : undefined,
  )
  const rows = shop.tx
    .select({ id, type_name, num: sql<number>`${num}::float8`, created_at, admin: makerColumns })
    .from(stock_movement)
    .leftJoin(admin, eq(admin.id, stock_movement.admin_id))
  const { list, ...paging } = await pageOf(shop, stock_movement, condition, sent, { rows })
  return {
    product_name: name,
    store_name: ownStock!.name,
    product: { name, attr_name, price, bar_code, stock: ownStock!.stock },
    changes: { ...paging, list: list.map(row => ({ ...row, created_at: timeText(row.created_at) })) },
  }
}

export default calls<MovementCalls>({
  'GET /product/stock/detail': {
    // Warnings lead here too.
    right: ['queryStock', 'thresholdStock'],
    input: z.object({ ...page, id, start_at: moment, end_at: moment }),
    run: stockDetail,
  },
})
