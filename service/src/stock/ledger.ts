// The only code that changes the stock.
import type { Id } from '@velmora/contract/wire'
import { sql } from 'drizzle-orm'
import { Decimal } from '../platform/money'
import { readSetting } from '../platform/settings'
import { refuse, type Shop } from '../platform/shop'
import { stock, stock_movement } from './schema'

export interface StockMovement {
  product_id: Id
  /** Signed. */
  num: string
  type_name: string
  /** The kind of document, and its id. */
  source: string
  source_id: Id
}

/** Moves goods of this store. Only a sale may take more than there is: the customer holds the goods in his hand. */
export async function moveStock(shop: Shop, rows: StockMovement[], { sale = false, created_at = shop.now() } = {}) {
  if (!rows.length) return
  const changes = new Map<Id, Decimal>()
  for (const { product_id, num } of rows) changes.set(product_id, (changes.get(product_id) ?? new Decimal(0)).plus(num))

  const { warn_num, status } = await readSetting(shop, 'stock_warn', { warn_num: '0', status: 0 })
  const low = (count: unknown) => sql`${status === 1} and ${count} < ${Number(warn_num) || 0}::numeric`
  const now = sql`${shop.now().toISOString()}::timestamptz`
  const counted = await shop.tx
    .insert(stock)
    .values(
      // Always in this order, so that two bills never wait for each other.
      [...changes]
        .sort(([a], [b]) => a - b)
        .map(([product_id, num]) => ({
          store_id: shop.store,
          product_id,
          stock: num.toFixed(2),
          warned_at: sql`case when ${low(num.toFixed(2))} then ${now} end`,
        })),
    )
    .onConflictDoUpdate({
      target: [stock.store_id, stock.product_id],
      set: {
        stock: sql`${stock.stock} + excluded.stock`,
        warned_at: sql`case when ${low(sql`${stock.stock} + excluded.stock`)} then coalesce(${stock.warned_at}, ${now}) end`,
      },
    })
    .returning()

  const left = new Map(counted.map(row => [row.product_id, new Decimal(row.stock).minus(changes.get(row.product_id)!)]))
  await shop.tx.insert(stock_movement).values(
    rows.map(row => {
      const after = left.get(row.product_id)!.plus(row.num)
      if (!sale && after.lt(0) && new Decimal(row.num).lt(0)) refuse('库存不足')
      left.set(row.product_id, after)
      return { ...row, store_id: shop.store, admin_id: shop.admin.id, after: after.toFixed(2), created_at }
    }),
  )
}
