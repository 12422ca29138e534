// What the mall can still sell: the stock, less what customers have paid for and neither fetched nor been sent. The counter sells all there is.
import { ProductKind } from '@velmora/contract/codes'
import { MallOrderStatus, MallOrderType } from '@velmora/contract/mall/orders'
import type { Id } from '@velmora/contract/wire'
import { and, eq, gte, inArray, ne, or, sql } from 'drizzle-orm'
import { product } from '../items/schema'
import { idsOf } from '../platform/database/rows'
import { Decimal } from '../platform/money'
import { refuse, type Shop } from '../platform/shop'
import { stock } from '../stock/schema'
import { mall_order, mall_order_product } from './schema'
import { keptSince } from './settings'

const { toShip, toWriteOff, afterSale } = MallOrderStatus
const open = [toShip, toWriteOff]

export async function availableGoods(shop: Shop, ids: Id[]): Promise<Map<Id, Decimal>> {
  const { tx, store } = shop
  const { order_status, former_status, store_id, type, created_at } = mall_order
  const kept = await keptSince(shop)
  const { order_id, product_id, number, checked_num } = mall_order_product
  const promised = tx
    .select({ number: sql`sum(${number} - ${checked_num})` })
    .from(mall_order_product)
    .innerJoin(mall_order, eq(mall_order.id, order_id))
    .where(
      and(
        eq(product_id, stock.product_id),
        eq(store_id, store),
        or(inArray(order_status, open), and(eq(order_status, afterSale), inArray(former_status, open))),
        // What is paid goes back when its time is over. A prize stays its winner's, but is no longer set aside.
        kept && or(ne(type, MallOrderType.luckyDraw), gte(created_at, kept)),
      ),
    )
  const rows = await tx
    .select({ id: stock.product_id, left: sql<string>`${stock.stock} - coalesce((${promised}), 0)` })
    .from(stock)
    .where(and(eq(stock.store_id, store), inArray(stock.product_id, ids)))
  return new Map(rows.map(({ id, left }) => [id, new Decimal(left)]))
}

/** Of orders that are paid at the same time, the later one is refused. Last, since all who buy the same goods wait for each other from here on. */
export async function checkStock(shop: Shop, order_id: Id) {
  const { tx, store } = shop
  const goods = tx
    .select({ id: product.id })
    .from(mall_order_product)
    .innerJoin(product, and(eq(product.id, mall_order_product.product_id), eq(product.type, ProductKind.goods)))
    .where(eq(mall_order_product.order_id, order_id))
  const locked = await tx
    .select({ id: stock.product_id })
    .from(stock)
    .where(and(eq(stock.store_id, store), inArray(stock.product_id, goods)))
    .orderBy(stock.product_id)
    .for('no key update')
  const ids = idsOf(locked)
  const available = await availableGoods(shop, ids)
  if (ids.some(id => available.get(id)!.isNegative())) refuse('库存不足')
}
