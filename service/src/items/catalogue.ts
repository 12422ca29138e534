// What the store sells, as screens read it.
import { ProductKind } from '@velmora/contract/codes'
import type { ProductList, ProductQuery, SkuRow } from '@velmora/contract/items/products'
import { MallRefundState } from '@velmora/contract/mall/orders'
import type { Flag, Id, Money } from '@velmora/contract/wire'
import { and, asc, desc, eq, getTableColumns, gt, inArray, isNotNull, isNull, min, ne, notExists, or, sql, type SQL } from 'drizzle-orm'
import { alias } from 'drizzle-orm/pg-core'
import { bookable_product, bookableIn } from '../bookings/schema'
import { mall_order, mall_order_product } from '../mall/schema'
import { pageOf } from '../platform/database/lists'
import { idsOf } from '../platform/database/rows'
import { sumOf } from '../platform/database/sums'
import { visible } from '../platform/database/visible'
import { refuse, type Shop } from '../platform/shop'
import { stock } from '../stock/schema'
import { labelGroups } from './labels'
import { firstImage, isCalled, product, product_class, product_unit, type Asked } from './schema'

const { store_id, search: _, place, created_at, deleted_at, ...fields } = getTableColumns(product)
const order = [sql`${product.sort} asc nulls last`, desc(created_at), asc(product.uuid), asc(place)]

/** What this store sells today; built-in rows are no part of it. */
export const onSale = async (shop: Pick<Shop, 'tx' | 'store'>): Promise<SQL> =>
  and(isNull(deleted_at), inArray(store_id, await visible(shop, 'product')))!

export type Prices = (item: Id) => Asked | undefined

/** What is ordered now costs what it costs now, also if the store changes its prices before that is paid. */
export async function pricesOf({ tx }: Pick<Shop, 'tx'>, lines: { product_id: Id }[]): Promise<Prices> {
  const { id, price, vip_price } = product
  const ids = lines.map(line => line.product_id)
  const found = ids.length ? await tx.select({ id, price, vip_price }).from(product).where(inArray(id, ids)) : []
  const prices = new Map(found.map(({ id, ...asked }) => [id, asked]))
  return item => prices.get(item)
}

function recordsOf(shop: Shop) {
  return shop.tx
    .select({
      ...fields,
      image: firstImage(),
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

/** What a list with this filter shows. Merged, an item is one row; a barcode finds the very specification that bears it. */
export function listCondition({ name, type, class_id, shop_on, mergeAttrs }: ProductQuery): SQL | undefined {
  const oneForEach = mergeAttrs ? eq(place, 0) : undefined
  const specification = alias(product, 'specification')
  const sameItem = and(eq(specification.store_id, store_id), eq(specification.uuid, product.uuid), isNull(specification.deleted_at))
  const called = (name: string) =>
    mergeAttrs
      ? sql`exists (select from ${product} as specification where ${and(sameItem, isCalled(name, specification))})`
      : isCalled(name)
  return and(
    type ? eq(product.type, type) : undefined,
    class_id ? eq(product.class_id, class_id) : undefined,
    shop_on === undefined ? undefined : eq(product.shop_on, shop_on),
    name ? or(eq(product.bar_code, name), and(oneForEach, called(name))) : oneForEach,
  )
}

/** What bears this code. Where stores had listed the same goods before they joined, it is what this one has listed or had, if anything. */
async function bearing(shop: Shop, code: string, here: SQL): Promise<Id[]> {
  const found = await shop.tx
    .select({ id: product.id, own: sql<boolean>`${or(eq(store_id, shop.store), isNotNull(stock.stock))}` })
    .from(product)
    .leftJoin(stock, and(eq(stock.product_id, product.id), eq(stock.store_id, shop.store)))
    .where(and(here, eq(product.bar_code, code)))
  const own = found.filter(row => row.own)
  return idsOf(own.length ? own : found)
}

/** The catalogue, page by page. */
export async function listProducts(shop: Shop, query: ProductQuery): Promise<ProductList> {
  const { name, mergeAttrs } = query
  const here = await onSale(shop)
  const where = and(
    here,
    listCondition(query),
    name ? or(ne(product.bar_code, name), inArray(product.id, await bearing(shop, name, here))) : undefined,
    query.integral ? gt(product.integral, 0) : undefined,
    query.sell_out ? soldOut(shop, !!mergeAttrs) : undefined,
    query.is_subscribe
      ? sql`${product.id} in ${shop.tx.select({ id: bookable_product.product_id }).from(bookable_product).where(bookableIn(shop.store))}`
      : undefined,
  )
  const byStock = query.order_type && [(query.order_type === 5 ? asc : desc)(sql`coalesce(${stock.stock}, 0)`), ...order]
  const { list, ...page } = await pageOf(shop, product, where, query, { order: byStock || order, rows: recordsOf(shop) })
  const lowest = mergeAttrs
    ? await lowestPrices(
        shop,
        list.map(row => row.uuid),
      )
    : new Map<string, Money>()
  const sold = query.sales ? await soldOnline(shop, list) : undefined
  const stocks = query.sales && mergeAttrs ? await stockByItem(shop, list) : undefined
  const deposits = query.is_subscribe === undefined ? undefined : await depositsOf(shop)
  const records = (await withLabels(shop, list)).map(row => {
    const scanned = !!name && row.bar_code === name
    return {
      ...row,
      ...(sold && { shop_sales_volume: sold(row) }),
      ...(stocks && !scanned && { stock: stocks.get(row.uuid) ?? 0 }),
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

/** Goods of which this store has none; merged, of no specification. */
function soldOut({ tx, store }: Shop, merged: boolean): SQL {
  const other = alias(product, 'other')
  const left = tx
    .select({ one: sql`1` })
    .from(stock)
    .innerJoin(other, eq(other.id, stock.product_id))
    .where(and(eq(stock.store_id, store), gt(stock.stock, '0'), merged ? eq(other.uuid, product.uuid) : eq(other.id, product.id)))
  return and(eq(product.type, ProductKind.goods), notExists(left))!
}

/** How many of each item this store has sold online; what was given back does not count. */
async function soldOnline({ tx, store }: Shop, rows: Pick<SkuRow, 'id' | 'uuid'>[]) {
  const uuids = rows.map(({ uuid }) => uuid)
  const sold = await tx
    .select({ uuid: product.uuid, number: sql<number>`sum(${mall_order_product.number})::int` })
    .from(mall_order_product)
    .innerJoin(product, eq(product.id, mall_order_product.product_id))
    .innerJoin(mall_order, eq(mall_order.id, mall_order_product.order_id))
    .where(
      and(
        inArray(product.uuid, uuids),
        eq(mall_order.store_id, store),
        isNotNull(mall_order.pay_time),
        ne(mall_order.refund, MallRefundState.agreed),
      ),
    )
    .groupBy(product.uuid)
  return ({ uuid }: Pick<SkuRow, 'uuid'>) => sold.find(one => one.uuid === uuid)?.number ?? 0
}

/** How much of each item there is, whatever its specification. */
async function stockByItem(shop: Shop, rows: Pick<SkuRow, 'uuid'>[]) {
  const uuids = rows.map(({ uuid }) => uuid)
  const counted = await shop.tx
    .select({ uuid: product.uuid, stock: sql<number>`sum(${stock.stock})::float8` })
    .from(product)
    .innerJoin(stock, and(eq(stock.product_id, product.id), eq(stock.store_id, shop.store)))
    .where(and(await onSale(shop), inArray(product.uuid, uuids)))
    .groupBy(product.uuid)
  return new Map(counted.map(row => [row.uuid, row.stock]))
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

export async function productInfo(shop: Shop, sent: { uuid: string } | { id: Id }): Promise<SkuRow[]> {
  const item = 'uuid' in sent ? eq(product.uuid, sent.uuid) : sql`${product.uuid} = (select uuid from product where id = ${sent.id})`
  const rows = await recordsOf(shop)
    .where(and(await onSale(shop), item))
    .orderBy(place)
  return rows.length ? withLabels(shop, rows) : refuse('该项目商品已删除')
}

export async function productByCode(shop: Shop, { code }: { code: string }): Promise<{ product: SkuRow | null }> {
  const rows = code
    ? await recordsOf(shop)
        .where(inArray(product.id, await bearing(shop, code, await onSale(shop))))
        .orderBy(sql`${stock.stock} > 0 desc nulls last`, ...order)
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
  const sold = new Set(idsOf(rows))
  return ids.filter(id => sold.has(id))
}

export async function allProductIds(shop: Shop): Promise<{ ids: Id[] }> {
  const rows = await shop.tx
    .select({ id: product.id })
    .from(product)
    .where(await onSale(shop))
    .orderBy(...order)
  return { ids: idsOf(rows) }
}
