// Goods that one store of a chain sends to another.
import { TransferStatus } from '@velmora/contract/codes'
import type { StockTransfer, TransferCalls, TransferForm, TransferQuery } from '@velmora/contract/stock/transfers'
import type { Id } from '@velmora/contract/wire'
import { and, eq, inArray, isNull, or, sql } from 'drizzle-orm'
import { alias } from 'drizzle-orm/pg-core'
import { z } from 'zod'
import { firstImage, product, shownName } from '../items/schema'
import { inChain } from '../platform/chain'
import { pageOf } from '../platform/database/lists'
import { idsOf, makerColumns } from '../platform/database/rows'
import { dateText, readTime, seconds, timeText } from '../platform/dates'
import { calls, type Read } from '../platform/http/calls'
import { code, day, flag, id, maybe, optionalId, page, text } from '../platform/input'
import { sum } from '../platform/money'
import { admin, store } from '../platform/schema'
import { notFound, refuse, type Shop } from '../platform/shop'
import { businessTime, dateFilter, goodsLines, newDocument, onDays, quantity, remarks } from './documents'
import { findGoods, goodsOf, shownItem } from './goods'
import { moveStock } from './ledger'
import { allocation, allocation_product } from './schema'

const { pending, transferred, voided } = TransferStatus

/** Goods on their way: the other store still takes them in. */
export const underWay = { from: allocation, where: eq(allocation.status, pending) }

/** Whether some of these goods are. */
export const isUnderWay = async ({ tx }: Shop, products: Id[]) =>
  (
    await tx
      .select({ id: allocation.id })
      .from(allocation)
      .innerJoin(allocation_product, eq(allocation_product.allocation_id, allocation.id))
      .where(and(underWay.where, inArray(allocation_product.product_id, products)))
      .limit(1)
  ).length > 0

const from = alias(store, 'from_store')
const to = alias(store, 'receiver')
const receiver = alias(admin, 'to_admin')
const received = alias(product, 'to_product')

/** Either store sees it. */
const ownTransfers = (shop: Pick<Shop, 'store'>) =>
  and(isNull(allocation.deleted_at), or(eq(allocation.store_id, shop.store), eq(allocation.to_store, shop.store)))

/** How many wait for this store to take them in. */
export const awaitedTransfers = ({ tx, store }: Shop) =>
  tx.$count(allocation, and(eq(allocation.to_store, store), eq(allocation.status, pending), isNull(allocation.deleted_at)))

async function listTransfers(shop: Shop, sent: TransferQuery) {
  const { id, order_no, time, created_at, status } = allocation
  const condition = and(
    ownTransfers(shop),
    eq(status, sent.status),
    sent.from_store ? eq(allocation.store_id, sent.from_store) : undefined,
    sent.to_store ? eq(allocation.to_store, sent.to_store) : undefined,
    sent.order_no ? sql`strpos(${order_no}, ${sent.order_no.toUpperCase()}) > 0` : undefined,
    onDays(time, sent),
  )
  const rows = shop.tx
    .select({ id, order_no, time, created_at, from: { id: from.id, nickname: from.nickname }, to: { id: to.id, nickname: to.nickname } })
    .from(allocation)
    .innerJoin(from, eq(from.id, allocation.store_id))
    .innerJoin(to, eq(to.id, allocation.to_store))
  const { list, ...paging } = await pageOf(shop, allocation, condition, sent, { rows })
  return { ...paging, list: list.map(({ time, created_at, ...row }) => ({ ...row, created_at: businessTime({ time, created_at }) })) }
}

/** Whether the receiving store sells the very same items. */
async function isShared(shop: Shop, to_store: Id, products: { product_id: Id }[]) {
  const ids = products.map(({ product_id }) => product_id)
  const receiverGoods = await findGoods({ tx: shop.tx, store: to_store }, ids)
  return ids.every(id => receiverGoods.has(id))
}

async function transferInfo(shop: Shop, sent: { id: Id }): Promise<{ info: StockTransfer }> {
  const [found] = await shop.tx
    .select({
      document: allocation,
      from: { id: from.id, nickname: from.nickname },
      to: { id: to.id, nickname: to.nickname },
      admin: makerColumns,
      to_admin: { name: receiver.name, is_admin: receiver.is_admin },
    })
    .from(allocation)
    .innerJoin(from, eq(from.id, allocation.store_id))
    .innerJoin(to, eq(to.id, allocation.to_store))
    .innerJoin(admin, eq(admin.id, allocation.admin_id))
    .leftJoin(receiver, eq(receiver.id, allocation.to_admin_id))
    .where(and(eq(allocation.id, sent.id), ownTransfers(shop)))
  if (!found) refuse(notFound)
  const { document, admin: sender, ...details } = found
  const { id, order_no, status, time, store_id, to_store, remarks, to_remarks } = document
  const line = allocation_product
  const products = await shop.tx
    .select({
      id: line.id,
      product_id: line.product_id,
      number: line.number,
      product: shownItem,
      cost: shop.can('seeProductCost') ? line.cost : sql<null>`null`,
      to_product: {
        id: received.id,
        name: shownName(received),
        image: firstImage(received.images),
      },
    })
    .from(line)
    .innerJoin(product, eq(product.id, line.product_id))
    .leftJoin(received, eq(received.id, line.to_product_id))
    .where(eq(line.allocation_id, id))
    .orderBy(line.id)
  return {
    info: {
      ...details,
      id,
      order_no,
      status,
      created_at: businessTime(document),
      to_store,
      remarks,
      to_remarks,
      from_store: store_id,
      time: seconds(readTime(time)!),
      admin: { ...sender, updated_at: timeText(document.created_at) },
      product_number: sum(products.map(({ number }) => number)).toNumber(),
      is_sync: (await isShared(shop, to_store, products)) ? 1 : 0,
      products: products.map(({ product_id, to_product, number, ...rest }) => ({
        ...rest,
        number: Number(number),
        ...(to_product?.id && { to_product }),
      })),
    },
  }
}

const moveLines = (shop: Shop, source_id: Id, rows: { product_id: Id; num: string }[], type_name: string) =>
  moveStock(
    shop,
    rows.map(row => ({ ...row, type_name, source: 'allocation', source_id })),
  )

/** The goods leave the store at once. */
async function send(shop: Shop, { to_store, time, remarks, products }: Read<TransferForm>) {
  if (!to_store) refuse('请选择调入店铺')
  if (to_store === shop.store) refuse('不能选择当前店铺')
  if (!(await shop.tx.$count(store, and(eq(store.id, to_store), isNull(store.deleted_at), inChain(shop))))) refuse(notFound)
  const rows = products
    .map(({ product_id, number }) => ({ product_id: product_id ?? refuse(notFound), number: String(number ?? refuse('请输入商品数量')) }))
    .filter(({ number }) => Number(number))
  if (!rows.length) refuse('请选择调拨商品')
  const goods = await goodsOf(
    shop,
    rows.map(row => row.product_id),
  )
  const document = await newDocument(shop, allocation, 'DB')
  await shop.tx.insert(allocation).values({
    ...document,
    to_store,
    remarks,
    store_id: shop.store,
    admin_id: shop.admin.id!,
    created_at: shop.now(),
    time: time ?? dateText(shop.now()),
  })
  await shop.tx
    .insert(allocation_product)
    .values(rows.map(row => ({ ...row, allocation_id: document.id, cost: goods.get(row.product_id)!.cost })))
  await moveLines(
    shop,
    document.id,
    rows.map(({ product_id, number }) => ({ product_id, num: `-${number}` })),
    '调拨出库',
  )
}

/** Ends a transfer that waits, once. */
async function endTransfer(shop: Shop, id: Id, party: 'store_id' | 'to_store', change: Partial<typeof allocation.$inferInsert>) {
  const thisTransfer = and(eq(allocation.id, id), eq(allocation[party], shop.store), isNull(allocation.deleted_at))
  const done = await shop.tx
    .update(allocation)
    .set(change)
    .where(and(thisTransfer, eq(allocation.status, pending)))
    .returning({ id: allocation.id })
  if (!done.length) refuse((await shop.tx.$count(allocation, thisTransfer)) ? '该调拨单已处理' : notFound)
  return shop.tx.select().from(allocation_product).where(eq(allocation_product.allocation_id, id)).orderBy(allocation_product.id)
}

/** Of what was sent, only the receiving store's own words and choices count. */
async function takeIn(shop: Shop, { id, to_remarks, products }: Read<TransferForm>) {
  if (!id) refuse(notFound)
  const rows = await endTransfer(shop, id, 'to_store', { status: transferred, to_remarks, to_admin_id: shop.admin.id })
  const shared = await isShared(shop, shop.store, rows)
  const chosen = new Map(products.map(line => [line.id, line.to_product_id]))
  const matched = rows.map(row => ({ ...row, to_product_id: (shared ? row.product_id : chosen.get(row.id)) || refuse('请选择对应商品') }))
  await goodsOf(
    shop,
    matched.map(row => row.to_product_id),
  )
  await shop.tx
    .update(allocation_product)
    .set({ to_product_id: sql`chosen.product` })
    .from(
      sql`unnest(${sql.param(idsOf(matched))}::bigint[], ${sql.param(matched.map(row => row.to_product_id))}::bigint[]) as chosen (line, product)`,
    )
    .where(eq(allocation_product.id, sql`chosen.line`))
  await moveLines(
    shop,
    id,
    matched.map(({ to_product_id, number }) => ({ product_id: to_product_id, num: number })),
    '调拨入库',
  )
}

export async function saveTransfer(shop: Shop, sent: Read<TransferForm>) {
  await (sent.status ? takeIn : send)(shop, sent)
  return null
}

async function voidTransfer(shop: Shop, sent: { id: Id }) {
  const rows = await endTransfer(shop, sent.id, 'store_id', { status: voided })
  await moveLines(
    shop,
    sent.id,
    rows.map(({ product_id, number }) => ({ product_id, num: number })),
    '调拨作废',
  )
  return null
}

async function deleteTransfer(shop: Shop, sent: { id: Id }) {
  const thisTransfer = and(eq(allocation.id, sent.id), ownTransfers(shop))
  const gone = await shop.tx
    .update(allocation)
    .set({ deleted_at: shop.now() })
    .where(and(thisTransfer, eq(allocation.status, voided)))
    .returning({ id: allocation.id })
  if (!gone.length) refuse((await shop.tx.$count(allocation, thisTransfer)) ? '请先作废该调拨单' : notFound)
  return null
}

const right = 'changeStock'

const line = z.object({ id: maybe(id), product_id: maybe(id), number: maybe(quantity), to_product_id: maybe(id) })

export default calls<TransferCalls>({
  '/allocation': {
    right,
    input: z.object({
      ...page,
      ...dateFilter,
      status: code(TransferStatus),
      from_store: optionalId,
      to_store: optionalId,
      order_no: text(50),
    }),
    run: listTransfers,
  },
  '/allocation/info': { right, input: z.object({ id }), run: transferInfo },
  '/allocation/post': {
    writes: true,
    right,
    done: '保存成功',
    input: z.object({
      status: flag,
      id: maybe(id),
      to_store: maybe(id),
      time: day,
      remarks,
      to_remarks: remarks,
      products: goodsLines(line),
    }),
    run: saveTransfer,
  },
  '/allocation/tovoid': { writes: true, right, done: '作废成功', input: z.object({ id }), run: voidTransfer },
  '/allocation/del': { writes: true, right, done: '删除成功', input: z.object({ id }), run: deleteTransfer },
})
