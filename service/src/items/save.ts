// Adds, changes and deletes what the store sells.
import { randomUUID } from 'node:crypto'
import { CountLimit, ProductKind } from '@velmora/contract/codes'
import { fullName, type ProductCalls, type ProductForm, type SpecForm } from '@velmora/contract/items/products'
import type { Right } from '@velmora/contract/rights'
import type { Id, Money } from '@velmora/contract/wire'
import { and, asc, eq, getTableColumns, gt, inArray, isNull, ne, sql } from 'drizzle-orm'
import { mall_freight } from '../mall/schema'
import { checkRow, idsOf } from '../platform/database/rows'
import { searchPieces } from '../platform/database/search'
import { visible } from '../platform/database/visible'
import type { Read } from '../platform/http/calls'
import { Decimal } from '../platform/money'
import { store } from '../platform/schema'
import { needRight, refuse, type Shop } from '../platform/shop'
import { moveStock } from '../stock/ledger'
import { stock } from '../stock/schema'
import { isUnderWay } from '../stock/transfers'
import { listCondition, onSale } from './catalogue'
import { label_group, product, product_class, product_unit } from './schema'

type Row = typeof product.$inferSelect
type NewRow = typeof product.$inferInsert

/**
 * With `attrs` the item gets exactly these specifications. One that stays keeps its id, since cards and bills refer to
 * it; one that is left out is given up.
 */
export async function saveProduct(shop: Shop, form: Read<ProductForm>): Promise<{ uuid: string }> {
  const { uuid, id, attr_name, price, vip_price, cost, bar_code, integral, stock, old_stock, attrs, shown_attrs, ...item } = form
  const before = uuid || id ? await lockItem(shop, uuid, id) : []
  // Whoever takes in a delivery enters what the store has not had before.
  const adding: Right[] = item.type === ProductKind.goods ? ['addProduct', 'warehousing', 'returnStock'] : ['addProduct']
  needRight(shop, ...(before.length ? ['editProduct' as const] : adding))
  await checkReferences(shop, item)

  const [first] = before
  const shared = { ...(first ? itemOf(first) : { store_id: shop.store, uuid: randomUUID(), created_at: shop.now() }), ...given(item) }
  const { name } = shared
  const type = first?.type ?? item.type
  if (!name || !type) refuse('请输入名称')
  if (shared.is_taohe && shared.number_type !== CountLimit.endless && !shared.taohe_num) refuse('请输入服务次数')
  const only: SpecForm = { attr_name, price, vip_price, cost, bar_code, integral, stock, old_stock }
  const specs: { old?: Row; spec: SpecForm }[] = attrs
    ? matched(before, attrs, shown_attrs)
    : first
      ? before.map(old => ({ old, spec: old.id === (id ?? first.id) ? only : {} }))
      : [{ spec: only }]
  if (attrs)
    checkNames(
      shared.attr_title ?? '',
      specs.map(({ old, spec }) => spec.attr_name ?? old?.attr_name ?? ''),
    )

  const rows = specs.map(({ old, spec }, place) => {
    const { id: _, stock: _stock, old_stock: _old, cost, ...fields } = spec
    return {
      ...old,
      ...shared,
      ...given(fields),
      name,
      type,
      search: searchPieces(fullName({ name, attr_name: fields.attr_name ?? old?.attr_name })),
      place,
      price: spec.price ?? old?.price ?? refuse(attrs ? '请填写销售价格' : '请输入销售价格'),
      // Whoever may not see a cost was not shown the one that he sends back.
      cost: old && !shop.can('seeProductCost') ? old.cost : (cost ?? old?.cost),
    }
  })
  await checkBarcodes(
    shop,
    rows,
    rows.filter(({ bar_code }, i) => bar_code && bar_code !== specs[i]!.old?.bar_code),
  )
  const ids = await upsert(shop, rows)
  const givenUp = idsOf(before).filter(id => !ids.includes(id))
  if (givenUp.length) await giveUp(shop, givenUp)
  if (type === ProductKind.goods)
    await bookStock(
      shop,
      specs.map(({ spec }, i) => ({ ...spec, id: ids[i]! })),
      first ? '编辑商品' : '新增商品',
    )
  return { uuid: shared.uuid }
}

async function lockItem(shop: Shop, uuid: string | undefined, id: Id | undefined): Promise<Row[]> {
  const item = uuid ? eq(product.uuid, uuid) : sql`${product.uuid} = (select uuid from product where id = ${id!})`
  const rows = await shop.tx
    .select()
    .from(product)
    .where(and(item, await onSale(shop)))
    .orderBy(asc(product.place))
    // Bills that sell it meanwhile need not wait.
    .for('no key update')
  return rows.length ? rows : refuse('该项目商品已删除')
}

/** What the specifications of an item share. */
function itemOf(row: Row) {
  const { id, attr_name, place, bar_code, price, vip_price, cost, integral, shop_on, ...item } = row
  return item
}

/** The fields that were sent. */
const given = <T extends object>(fields: T) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as { [K in keyof T]?: Exclude<T[K], undefined> }

async function checkReferences(shop: Shop, item: Pick<ProductForm, 'class_id' | 'unit_id' | 'label_group_id' | 'freight_id'>) {
  await checkRow(shop, product_class, item.class_id, 'product')
  await checkRow(shop, product_unit, item.unit_id, 'product')
  await checkRow(shop, label_group, item.label_group_id, 'product')
  await checkRow(shop, mall_freight, item.freight_id, 'product')
}

/** A code that is read at the counter has to mean one thing. Those that were given before are left alone. */
async function checkBarcodes(shop: Shop, rows: NewRow[], changed: NewRow[]) {
  if (!changed.length) return
  const codes = changed.map(({ bar_code }) => bar_code!)
  const others = await shop.tx
    .select()
    .from(product)
    .where(and(await onSale(shop), inArray(product.bar_code, codes), ne(product.uuid, rows[0]!.uuid)))
  for (const row of changed) {
    const other = [...others, ...rows].find(other => other !== row && other.bar_code === row.bar_code)
    if (other) refuse(`条码${row.bar_code}已用于“${fullName(other)}”`)
  }
}

/** Screens take the joined texts apart again. */
function checkNames(attr_title: string, names: string[]) {
  const values = attr_title.split(',').length
  if (names.some(name => name.split('-').length !== values)) refuse('规格名不能包含“,”，规格值不能包含“-”')
  if (new Set(names).size < names.length) refuse('已有相同规格值')
}

/** A specification is known by its id, or by its values when these were taken away and typed again. One that the form has not shown stays. */
function matched(before: Row[], specs: SpecForm[], shown = before.map(row => row.attr_name)): { old?: Row; spec: SpecForm }[] {
  const named = new Set(specs.map(spec => spec.id))
  const sent = specs.map(spec => ({
    spec,
    old: before.find(row => row.id === spec.id) ?? before.find(row => !named.has(row.id) && row.attr_name === spec.attr_name),
  }))
  const added = before.filter(row => !shown.includes(row.attr_name) && !sent.some(({ old }) => old === row))
  return [...sent, ...added.map(old => ({ old, spec: {} }))]
}

const columns = Object.entries(getTableColumns(product)).filter(([key]) => key !== 'id')
const overwrite = Object.fromEntries(columns.map(([key, column]) => [key, sql`excluded.${sql.identifier(column.name)}`]))

/** Their ids, in order. */
async function upsert(shop: Shop, rows: NewRow[]): Promise<Id[]> {
  const ids: Id[] = []
  // A statement takes 65535 values.
  for (let from = 0; from < rows.length; from += 1000) {
    const saved = await shop.tx
      .insert(product)
      .values(rows.slice(from, from + 1000))
      .onConflictDoUpdate({ target: product.id, set: overwrite })
      .returning({ id: product.id, place: product.place })
    for (const row of saved) ids[row.place] = row.id
  }
  return ids
}

/** Only what the user changed: goods may have been sold since he opened the form. */
async function bookStock(shop: Shop, specs: (SpecForm & { id: Id })[], type_name: string) {
  // An empty field says nothing of a stock that was not shown in it.
  const typed = specs.filter(({ stock, old_stock }) => stock !== undefined && (old_stock !== undefined || Number(stock)))
  const ids = typed.map(spec => spec.id)
  const now = await shop.tx
    .select()
    .from(stock)
    .where(and(eq(stock.store_id, shop.store), inArray(stock.product_id, ids)))
  const counted = new Map(now.map(row => [row.product_id, row.stock]))
  const changes = typed.map(({ id, stock, old_stock }) => ({
    product_id: id,
    num: new Decimal(stock!).minus(old_stock ?? counted.get(id) ?? 0).toFixed(2),
    type_name,
    source: 'product',
    source_id: id,
  }))
  await moveStock(
    shop,
    changes.filter(change => Number(change.num)),
  )
}

/** Goods whose cost nobody has typed cost what was paid for them, or they would be all profit. */
export async function learnCosts({ tx }: Shop, bought: { product_id: Id; price: Money }[]) {
  for (const { product_id, price } of bought)
    if (Number(price))
      await tx
        .update(product)
        .set({ cost: price })
        .where(and(eq(product.id, product_id), eq(product.cost, '0')))
}

export async function deleteProduct(shop: Shop, { uuid }: { uuid: string }): Promise<null> {
  await giveUp(shop, idsOf(await lockItem(shop, uuid, undefined)))
  return null
}

async function giveUp(shop: Shop, ids: Id[]) {
  // Stores that share their catalogue share what is deleted, too: what stands on another one's shelves would be gone from its books.
  const [elsewhere] = await shop.tx
    .select({ name: store.nickname, left: stock.stock, specification: product.attr_name })
    .from(stock)
    .innerJoin(store, eq(store.id, stock.store_id))
    .innerJoin(product, eq(product.id, stock.product_id))
    .where(
      and(
        inArray(stock.product_id, ids),
        ne(stock.store_id, shop.store),
        inArray(stock.store_id, await visible(shop, 'product')),
        isNull(store.deleted_at),
        gt(stock.stock, '0'),
      ),
    )
    .limit(1)
  if (elsewhere) refuse(`${elsewhere.name}还有${Number(elsewhere.left)}件${elsewhere.specification}库存，不能删除`)
  if (await isUnderWay(shop, ids)) refuse('有调拨单尚未收货，不能删除')
  await shop.tx.update(product).set({ deleted_at: shop.now() }).where(inArray(product.id, ids))
}

/** What goes on the shelf goes there by itself; what is taken off goes with its whole item. */
export async function putOnShelf(shop: Shop, sent: Read<ProductCalls['/product/shopon']['sent']>): Promise<null> {
  const { ids, status, is_all, ...filter } = sent
  if (!is_all && !ids.length) refuse('请选择商品')
  const named = is_all ? listCondition({ ...filter, shop_on: status ? 0 : 1 })! : inArray(product.id, ids)
  const items = shop.tx.select({ uuid: product.uuid }).from(product).where(named)
  const changed = await shop.tx
    .update(product)
    .set({ shop_on: status })
    .where(and(await onSale(shop), status ? named : inArray(product.uuid, items)))
    .returning({ id: product.id })
  return changed.length ? null : refuse('该项目商品已删除')
}
