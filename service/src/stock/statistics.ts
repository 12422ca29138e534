// What the documents of a period say of each item, and all documents of one item. Voided ones say nothing.
import { PurchaseDocStatus, PurchaseDocType, TransferStatus } from '@velmora/contract/codes'
import type {
  CountsOfItem,
  CountStatistics,
  PurchasesOfItem,
  PurchaseStatistics,
  StockStatisticsCalls,
  StockStatisticsQuery,
  TransfersOfItem,
  TransferStatistics,
} from '@velmora/contract/stock/statistics'
import type { Id, Money } from '@velmora/contract/wire'
import { and, countDistinct, desc, eq, gte, lt, ne, or, sql, type Column, type SQL, type SQLWrapper } from 'drizzle-orm'
import { alias, unionAll } from 'drizzle-orm/pg-core'
import { z } from 'zod'
import { product } from '../items/schema'
import { sumOf } from '../platform/database/sums'
import { dateText, timeText } from '../platform/dates'
import { calls } from '../platform/http/calls'
import { id, oneOf, page } from '../platform/input'
import { asMoney, cents, Decimal, sum } from '../platform/money'
import { bookPeriods, periodOf } from '../platform/period'
import { store } from '../platform/schema'
import type { Shop } from '../platform/shop'
import { businessTime, dateFilter, onDays } from './documents'
import { shownItem } from './goods'
import { allocation, allocation_product, inventory, inventory_product, purchase, purchase_product } from './schema'

function within(shop: Shop, column: Column, sent: StockStatisticsQuery) {
  const period = sent.time_type === 5 ? undefined : periodOf(bookPeriods[sent.time_type], shop.now())
  const day = (moment: Date) => sql`${dateText(moment)}::date`
  return and(period && gte(column, day(period.from)), period && lt(column, day(period.to)), onDays(column, sent))
}

const purchased = (shop: Shop) =>
  and(eq(purchase.store_id, shop.store), eq(purchase.type, PurchaseDocType.purchase), eq(purchase.status, PurchaseDocStatus.booked))
const sentOut = (shop: Shop) => and(eq(allocation.store_id, shop.store), ne(allocation.status, TransferStatus.voided))
const takenIn = (shop: Shop) => and(eq(allocation.to_store, shop.store), eq(allocation.status, TransferStatus.transferred))

const { number_before, number: counted, total_diff } = inventory_product
const difference = sql`${counted} - ${number_before}`

/** One line of a document: its item, and the two figures that are added up. */
const line = (document: Column, product_id: Column, pieces: SQLWrapper, value: SQLWrapper) => ({
  document: sql<Id>`${document}`.as('document'),
  product_id: sql<Id>`${product_id}`.as('product_id'),
  pieces: sql<string>`${pieces}`.as('pieces'),
  value: sql<string>`${value}`.as('value'),
})

const purchaseLines = (shop: Shop, condition: SQL | undefined) =>
  shop.tx
    .select(
      line(
        purchase.id,
        purchase_product.product_id,
        purchase_product.number,
        sql`round(${purchase_product.number} * ${purchase_product.price}, 2)`,
      ),
    )
    .from(purchase_product)
    .innerJoin(purchase, eq(purchase.id, purchase_product.purchase_id))
    .where(and(purchased(shop), condition))
    .as('lines')

/** What was sent, and what was taken in. */
function transferLines(shop: Shop, condition: SQL | undefined) {
  const { product_id, to_product_id, number } = allocation_product
  const linesWith = (item: Column, sent: SQLWrapper, received: SQLWrapper, party: SQL | undefined) =>
    shop.tx
      .select(line(allocation.id, item, sent, received))
      .from(allocation_product)
      .innerJoin(allocation, eq(allocation.id, allocation_product.allocation_id))
      .where(and(party, condition))
  return unionAll(
    linesWith(product_id, number, sql`0::numeric`, sentOut(shop)),
    linesWith(to_product_id, sql`0::numeric`, number, takenIn(shop)),
  ).as('lines')
}

const countLines = (shop: Shop, condition: SQL | undefined) =>
  shop.tx
    .select(line(inventory.id, inventory_product.product_id, difference, total_diff))
    .from(inventory_product)
    .innerJoin(inventory, eq(inventory.id, inventory_product.inventory_id))
    .where(and(eq(inventory.store_id, shop.store), condition))
    .as('lines')

/** All lines, and those of each item, whatever moved most first. */
async function addUp(
  shop: Shop,
  lines: ReturnType<typeof purchaseLines | typeof transferLines>,
  { page = 1, limit = 30 }: StockStatisticsQuery,
) {
  const figures = {
    documents: countDistinct(lines.document),
    pieces: sql<number>`coalesce(sum(${lines.pieces}), 0)::float8`,
    value: sumOf(lines.value),
  }
  const [all] = await shop.tx.select({ ...figures, items: countDistinct(lines.product_id) }).from(lines)
  const list = await shop.tx
    .select({ product: { ...shownItem, price: product.price, cost: product.cost }, ...figures })
    .from(lines)
    .innerJoin(product, eq(product.id, lines.product_id))
    .groupBy(product.id)
    .orderBy(desc(sql`sum(abs(${lines.pieces}) + abs(${lines.value}))`), desc(product.id))
    .limit(limit)
    .offset((page - 1) * limit)
  const { items, ...sums } = all!
  return { ...sums, list, total: items, current_page: page }
}

async function purchases(shop: Shop, sent: StockStatisticsQuery): Promise<PurchaseStatistics> {
  const condition = within(shop, purchase.time, sent)
  const { documents, pieces, value: _, list, ...paging } = await addUp(shop, purchaseLines(shop, condition), sent)
  // What was paid and is owed for them, discounts and fees included, as in the list of purchases.
  const [paid] = await shop.tx
    .select({ total: sumOf(purchase.actual) })
    .from(purchase)
    .where(and(purchased(shop), condition))
  const visibleCost = (cost: Money) => (shop.can('seeProductCost') ? cost : null)
  return {
    all: documents,
    all_number: pieces,
    all_total: visibleCost(paid!.total),
    list: {
      ...paging,
      list: list.map(({ product: { price, cost, ...item }, pieces, value }) => ({
        // What they were bought at, whatever the catalogue says: the row reads as a sum.
        product: { ...item, cost: visibleCost(pieces ? asMoney(new Decimal(value).div(pieces)) : cost) },
        numbers: pieces,
        totals: visibleCost(value),
      })),
    },
  }
}

async function purchasesOf(shop: Shop, sent: { id: Id }): Promise<PurchasesOfItem> {
  const rows = await shop.tx
    .select({
      order_no: purchase.order_no,
      created_at: purchase.time,
      number: purchase_product.number,
      price: purchase_product.price,
    })
    .from(purchase_product)
    .innerJoin(purchase, eq(purchase.id, purchase_product.purchase_id))
    .where(and(purchased(shop), eq(purchase_product.product_id, sent.id)))
    .orderBy(desc(purchase.time), desc(purchase.id), purchase_product.id)
  const cost = ({ number, price }: (typeof rows)[number]) => cents(new Decimal(price).times(number))
  const visibleCost = (cost: Decimal.Value) => (shop.can('seeProductCost') ? asMoney(cost) : null)
  const [number, total] = [sum(rows.map(row => row.number)), sum(rows.map(cost))]
  return {
    count: new Set(rows.map(row => row.order_no)).size,
    number: number.toNumber(),
    price: visibleCost(number.gt(0) ? total.div(number) : 0),
    total: visibleCost(total),
    data: rows.map(row => ({
      order_no: row.order_no,
      created_at: row.created_at,
      number: Number(row.number),
      price: visibleCost(row.price),
      total: visibleCost(cost(row)),
    })),
  }
}

async function transfers(shop: Shop, sent: StockStatisticsQuery): Promise<TransferStatistics> {
  const { documents, pieces, value, list, ...paging } = await addUp(shop, transferLines(shop, within(shop, allocation.time, sent)), sent)
  return {
    all_total: documents,
    all_send_num: pieces,
    all_get_num: Number(value),
    list: {
      ...paging,
      list: list.map(({ product: { id, name, image }, pieces, value }) => ({
        product: { id, name, image },
        send_num: pieces,
        get_num: Number(value),
      })),
    },
  }
}

const from = alias(store, 'from_store')
const to = alias(store, 'receiver')

async function transfersOf(shop: Shop, sent: { id: Id }): Promise<TransfersOfItem> {
  const { product_id, to_product_id, number } = allocation_product
  const sentLines = and(sentOut(shop), eq(product_id, sent.id))
  const rows = await shop.tx
    .select({
      order_no: allocation.order_no,
      time: allocation.time,
      created_at: allocation.created_at,
      number,
      from_store_name: from.nickname,
      to_store_name: to.nickname,
      sent: sql<boolean>`${allocation.store_id} = ${shop.store}`,
    })
    .from(allocation_product)
    .innerJoin(allocation, eq(allocation.id, allocation_product.allocation_id))
    .innerJoin(from, eq(from.id, allocation.store_id))
    .innerJoin(to, eq(to.id, allocation.to_store))
    .where(or(sentLines, and(takenIn(shop), eq(to_product_id, sent.id))))
    .orderBy(desc(allocation.id), allocation_product.id)
  const pieces = (sent: boolean) => sum(rows.filter(row => row.sent === sent).map(row => row.number)).toNumber()
  return {
    count: new Set(rows.map(row => row.order_no)).size,
    send_num: pieces(true),
    get_num: pieces(false),
    data: rows.map(({ sent, time, created_at, number, ...row }) => ({
      ...row,
      created_at: businessTime({ time, created_at }),
      number: Number(number),
    })),
  }
}

async function counts(shop: Shop, sent: StockStatisticsQuery): Promise<CountStatistics> {
  const { documents, pieces, value, list, ...paging } = await addUp(shop, countLines(shop, within(shop, inventory.created_at, sent)), sent)
  return {
    all_count: documents,
    all_number: pieces,
    all_total: value,
    list: {
      ...paging,
      list: list.map(({ product: { cost, ...product }, documents, pieces, value }) => ({
        product,
        count: documents,
        numbers_diff: pieces,
        totals_diff: value,
      })),
    },
  }
}

async function countsOf(shop: Shop, sent: { id: Id }): Promise<CountsOfItem> {
  const rows = await shop.tx
    .select({
      order_no: inventory.order_no,
      created_at: inventory.created_at,
      total_diff,
      number: sql<number>`${counted}::float8`,
      number_diff: sql<number>`(${difference})::float8`,
    })
    .from(inventory_product)
    .innerJoin(inventory, eq(inventory.id, inventory_product.inventory_id))
    .where(and(eq(inventory.store_id, shop.store), eq(inventory_product.product_id, sent.id)))
    .orderBy(desc(inventory.id))
  return {
    count: rows.length,
    number: sum(rows.map(row => row.number_diff)).toNumber(),
    total: asMoney(sum(rows.map(row => row.total_diff))),
    data: rows.map(row => ({ ...row, created_at: timeText(row.created_at) })),
  }
}

const query = z.object({ ...page, ...dateFilter, time_type: oneOf(1, 2, 3, 4, 5) })
const item = z.object({ id })

export default calls<StockStatisticsCalls>({
  '/purchase/product': { right: 'buyCount', input: query, run: purchases },
  '/purchase/product/info': { right: 'buyCount', input: item, run: purchasesOf },
  '/allocation/product': { right: 'changeCount', input: query, run: transfers },
  '/allocation/product/info': { right: 'changeCount', input: item, run: transfersOf },
  '/inventory/product': { right: 'stockCount', input: query, run: counts },
  '/inventory/product/info': { right: 'stockCount', input: item, run: countsOf },
})
