// The only code that changes the stock.
import type { Id } from '@velmora/contract/wire'
import { and, eq, inArray, isNotNull, isNull, sql, type SQL } from 'drizzle-orm'
import { alias } from 'drizzle-orm/pg-core'
import { product, shownName } from '../items/schema'
import { addRows, placeholder, prepared } from '../platform/database/prepared'
import { isVisible } from '../platform/database/visible'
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

const low = (count: SQL) => sql`${count} < ${placeholder('low')}::numeric`

/** In the order of their ids, so that two bills never wait for each other. */
const count = prepared(tx =>
  tx
    .insert(stock)
    .select(
      sql`select ${placeholder('store')}::bigint, id, num, case when ${low(sql`num`)} then ${placeholder('now')}::timestamptz end
        from unnest(${placeholder('ids')}::bigint[], ${placeholder('nums')}::numeric[]) as moved (id, num) order by id`,
    )
    .onConflictDoUpdate({
      target: [stock.store_id, stock.product_id],
      set: {
        stock: sql`${stock.stock} + excluded.stock`,
        warned_at: sql`case when ${low(sql`${stock.stock} + excluded.stock`)} then coalesce(${stock.warned_at}, ${placeholder('now')}::timestamptz) end`,
      },
    })
    .returning()
    .prepare('move_stock'),
)

/** Below this number goods are low; null while nobody wants to be warned. */
export async function lowestStock(shop: Pick<Shop, 'tx' | 'store'>): Promise<number | null> {
  const { warn_num, status } = await readSetting(shop, 'stock_warn', { warn_num: '0', status: 0 })
  return status === 1 ? Number(warn_num) || 0 : null
}

/** Marks anew which of these goods are low, those too that never moved. */
export async function judgeStock(shop: Shop, goods: SQL) {
  const lowest = await lowestStock(shop)
  const now = sql`${shop.now().toISOString()}::timestamptz`
  const since = (count: SQL, before: SQL) => sql`case when ${count} < ${lowest}::numeric then ${before} end`
  await shop.tx
    .insert(stock)
    .select(
      sql`select ${shop.store}::bigint, ${product.id}, 0, ${since(sql`0`, now)} from ${product} where ${goods} order by ${product.id}`,
    )
    .onConflictDoUpdate({
      target: [stock.store_id, stock.product_id],
      set: { warned_at: since(sql`${stock.stock}`, sql`coalesce(${stock.warned_at}, ${now})`) },
    })
}

/** Moves goods of this store. Only a sale may take more than there is: the customer holds the goods in his hand. */
export async function moveStock(shop: Shop, rows: StockMovement[], { sale = false, created_at = shop.now() } = {}) {
  if (!rows.length) return
  const changes = new Map<Id, Decimal>()
  for (const { product_id, num } of rows) changes.set(product_id, (changes.get(product_id) ?? new Decimal(0)).plus(num))

  const counted = await count(shop.tx, {
    store: shop.store,
    ids: [...changes.keys()],
    nums: [...changes.values()].map(num => num.toFixed(2)),
    // Without a warning nothing is ever low.
    low: await lowestStock(shop),
    now: shop.now(),
  })

  const left = new Map(counted.map(row => [row.product_id, new Decimal(row.stock).minus(changes.get(row.product_id)!)]))
  let missing: Id | undefined
  const movements = rows.map(row => {
    const after = left.get(row.product_id)!.plus(row.num)
    if (!sale && after.lt(0) && new Decimal(row.num).lt(0)) missing ??= row.product_id
    left.set(row.product_id, after)
    return { ...row, store_id: shop.store, admin_id: shop.admin.id, after: after.toFixed(2), created_at }
  })
  if (missing) {
    const [item] = await shop.tx.select({ name: shownName() }).from(product).where(eq(product.id, missing))
    refuse(`“${item!.name}”库存不足`)
  }
  await addRows(shop.tx, stock_movement, movements)
  const arrived = [...changes].filter(([, num]) => num.gt(0))
  if (arrived.length)
    await listAgain(
      shop,
      arrived.map(([id]) => id),
    )
}

/** Goods that come back after their item was deleted: in no list, nobody could count or sell them. Each is an item of its own by now. */
async function listAgain(shop: Shop, ids: Id[]) {
  const other = alias(product, 'other')
  const taken = shop.tx
    .select({ id: other.id })
    .from(other)
    .where(and(eq(other.bar_code, product.bar_code), isNull(other.deleted_at), isVisible(shop, 'product', other.store_id)))
  await shop.tx
    .update(product)
    .set({
      deleted_at: null,
      uuid: sql`gen_random_uuid()`,
      place: 0,
      shop_on: 0,
      bar_code: sql`case when exists ${taken} then '' else ${product.bar_code} end`,
    })
    .where(and(inArray(product.id, ids), isNotNull(product.deleted_at)))
}
