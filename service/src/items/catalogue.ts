// What the store sells, as screens read it.
import { ProductKind } from '@velmora/contract/codes'
import type { ProductList, ProductQuery, SkuRow } from '@velmora/contract/items/products'
import type { Flag, Id, Money } from '@velmora/contract/wire'
import { and, asc, desc, eq, getTableColumns, gt, inArray, isNull, min, or, sql, type SQL } from 'drizzle-orm'
import { bookable_product, bookableIn } from '../bookings/schema'
import { pageOf } from '../platform/database/lists'
import { contains } from '../platform/database/search'
import { sumOf } from '../platform/database/sums'
import { visible } from '../platform/database/visible'
import { refuse, type Shop } from '../platform/shop'
import { stock } from '../stock/schema'
import { labelGroups } from './labels'
import { product, product_class, product_unit } from './schema'

const { store_id, search, place, created_at, deleted_at, ...fields } = getTableColumns(product)
const order = [sql`${product.sort} asc nulls last`, desc(created_at), asc(product.uuid), asc(place)]

/** What this store sells today; built-in rows are no part of it. */
export const onSale = async (shop: Pick<Shop, 'tx' | 'store'>): Promise<SQL> =>
  and(isNull(deleted_at), inArray(store_id, await visible(shop, 'product')))!

function recordsOf(shop: Shop) {
  return shop.tx
    .select({
      ...fields,
      image: sql<string>`coalesce(${product.images}->>0, '')`,
      cost: shop.can('seeProductCost') ? product.cost : sql<null>`null`,
      stock: sql<number>`coalesce(${stock.stock}, 0)::float8`,
      class_id: product_class.id,
      class: { id: product_class.id, name: product_class.name },
      unit_id: product_unit.id,
      unit: { id: product_unit.id, name: product_unit.name },
    })
    .from(product)
    .leftJoin(stock, and(eq(stock.product_id, product.id), eq(stock.store_id, shop.store)))
    .leftJoin(product_class, and(eq(product_class.id, product.class_id), isNull(product_class.deleted_at)))
    .leftJoin(product_unit, and(eq(product_unit.id, product.unit_id), isNull(product_unit.deleted_at)))
}

async function withLabels<Row extends { label_group_id: Id | null }>(shop: Shop, rows: Row[]) {
  const ids = rows.flatMap(row => row.label_group_id ?? [])
  const groups = ids.length ? await labelGroups(shop, ids) : []
  return rows.map(row => ({ ...row, label_group: groups.find(group => group.id === row.label_group_id) ?? null }))
}

/** The catalogue, page by page. Merged, an item is one row; a barcode finds the very specification that bears it. */
export async function listProducts(shop: Shop, query: ProductQuery): Promise<ProductList> {
  const { name, mergeAttrs, shop_on } = query
  const shown = mergeAttrs ? eq(place, 0) : undefined
  const where = and(
    await onSale(shop),
    query.type ? eq(product.type, query.type) : undefined,
    query.class_id ? eq(product.class_id, query.class_id) : undefined,
    query.integral ? gt(product.integral, 0) : undefined,
    shop_on === undefined ? undefined : eq(product.shop_on, shop_on),
    query.is_subscribe
      ? sql`${product.id} in ${shop.tx.select({ id: bookable_product.product_id }).from(bookable_product).where(bookableIn(shop.store))}`
      : undefined,
    name ? or(eq(product.bar_code, name), and(shown, contains(search, product.name, name))) : shown,
  )
  const byStock = query.order_type && [(query.order_type === 5 ? asc : desc)(sql`coalesce(${stock.stock}, 0)`), ...order]
  const { list, ...page } = await pageOf(shop, product, where, query, { order: byStock || order, rows: recordsOf(shop) })
  const lowest = mergeAttrs
    ? await lowestPrices(
        shop,
        list.map(row => row.uuid),
      )
    : new Map<string, Money>()
  const deposits = query.is_subscribe === undefined ? undefined : await depositsOf(shop)
  const records = (await withLabels(shop, list)).map(row => {
    const scanned = !!name && row.bar_code === name
    return {
      ...row,
      ...(deposits && { is_subscribe: (deposits.has(row.id) ? 1 : 0) as Flag, deposit: deposits.get(row.id) }),
      min_price: (!scanned && lowest.get(row.uuid)) || row.price,
      attr_names: scanned ? row.attr_name : '',
    }
  })
  return { list: records, ...page, ...(query.order_type && (await stockTotals(shop))) }
}

/** All that the store has, and what it cost; what was sold beyond the stock is worth nothing. */
async function stockTotals(shop: Shop) {
  const [totals] = await shop.tx
    .select({
      total_stock: sql<number>`coalesce(sum(${stock.stock}), 0)::float8`,
      total_cb: sumOf(sql`greatest(${stock.stock}, 0) * ${product.cost}`),
    })
    .from(stock)
    .innerJoin(product, eq(product.id, stock.product_id))
    .where(and(eq(stock.store_id, shop.store), eq(product.type, ProductKind.goods), await onSale(shop)))
  return { ...totals!, ...(!shop.can('seeProductCost') && { total_cb: null }) }
}

/** Of all services that can be booked here. */
async function depositsOf({ tx, store }: Shop) {
  const rows = await tx.select().from(bookable_product).where(bookableIn(store))
  return new Map(rows.map(row => [row.product_id, row.deposit]))
}

async function lowestPrices(shop: Shop, uuids: string[]) {
  const prices = await shop.tx
    .select({ uuid: product.uuid, price: min(product.price) })
    .from(product)
    .where(and(await onSale(shop), inArray(product.uuid, uuids)))
    .groupBy(product.uuid)
  return new Map(prices.map(row => [row.uuid, row.price!]))
}

export async function productInfo(shop: Shop, { uuid }: { uuid: string }): Promise<SkuRow[]> {
  const rows = await recordsOf(shop)
    .where(and(await onSale(shop), eq(product.uuid, uuid)))
    .orderBy(place)
  return rows.length ? withLabels(shop, rows) : refuse('该项目商品已删除')
}

export async function productByCode(shop: Shop, { code }: { code: string }): Promise<{ product: SkuRow | null }> {
  const rows = code
    ? await recordsOf(shop)
        .where(and(await onSale(shop), eq(product.bar_code, code)))
        .orderBy(...order)
        .limit(1)
    : []
  return { product: (await withLabels(shop, rows))[0] ?? null }
}

/** Those of these items that the store sells. */
export async function soldHere(shop: Shop, ids: Id[]): Promise<Id[]> {
  if (!ids.length) return []
  const rows = await shop.tx
    .select({ id: product.id })
    .from(product)
    .where(and(await onSale(shop), sql`${product.id} = any(${sql.param(ids)}::bigint[])`))
  const sold = new Set(rows.map(({ id }) => id))
  return ids.filter(id => sold.has(id))
}

export async function allProductIds(shop: Shop): Promise<{ ids: Id[] }> {
  const rows = await shop.tx
    .select({ id: product.id })
    .from(product)
    .where(await onSale(shop))
    .orderBy(...order)
  return { ids: rows.map(row => row.id) }
}
