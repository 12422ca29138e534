// How many of each item were sold. What was exchanged for points was not, nor is a box set once more with each of its services.
import { CardKind, ConsumptionRecordType } from '@velmora/contract/codes'
import type { ItemSale, ItemSales, ItemSalesCalls } from '@velmora/contract/reports/item-sales'
import type { ReportQuery } from '@velmora/contract/reports/report'
import type { Id } from '@velmora/contract/wire'
import { and, desc, eq, notInArray, or, sql } from 'drizzle-orm'
import { z } from 'zod'
import { product } from '../items/schema'
import { users_card } from '../members/schema'
import { timeText } from '../platform/dates'
import { calls } from '../platform/http/calls'
import { id, page } from '../platform/input'
import { periodAsked, periodInput } from '../platform/period'
import type { Shop } from '../platform/shop'
import { record_product, records } from '../sales/schema'
import { shownItem } from '../stock/goods'
import { booked, within } from './books'

function sold(shop: Shop, query: ReportQuery) {
  const period = periodAsked(query, shop.now())
  const { counts, exchange } = ConsumptionRecordType
  const unsold = shop.tx
    .select({ id: records.id })
    .from(records)
    .leftJoin(users_card, eq(users_card.id, records.users_card_id))
    .where(
      and(
        within(shop, records, period),
        or(eq(records.type, exchange), and(eq(records.type, counts), eq(users_card.card_type, CardKind.boxSet))),
      ),
    )
  return and(booked(shop, record_product, period), notInArray(record_product.record_id, unsold))
}

/** The best first. */
async function topSales(shop: Shop, query: ReportQuery): Promise<{ list: ItemSales[]; total: number }> {
  const { page = 1, limit = 30 } = query
  const number = sql<number>`sum(${record_product.use_number})`.mapWith(Number)
  const sums = shop.tx
    .select({ product_id: record_product.product_id, number: number.as('number') })
    .from(record_product)
    .where(sold(shop, query))
    .groupBy(record_product.product_id)
    .as('sums')
  const rows = await shop.tx
    .select({
      product_id: product.id,
      type: product.type,
      name: shownItem.name,
      image: product.images,
      price: product.price,
      number: sums.number,
      total: sql<number>`count(*) over ()`,
    })
    .from(sums)
    .innerJoin(product, eq(product.id, sums.product_id))
    .orderBy(desc(sums.number), product.id)
    .limit(limit)
    .offset((page - 1) * limit)
  return { list: rows.map(({ total: _, ...row }) => row), total: rows[0]?.total ?? 0 }
}

async function salesOf(shop: Shop, query: ReportQuery & { product_id: Id }): Promise<{ list: ItemSale[]; total: number }> {
  const { page = 1, limit = 30, product_id } = query
  const rows = await shop.tx
    .select({
      record_id: record_product.record_id,
      number: sql<number>`sum(${record_product.use_number})`.mapWith(Number),
      created_at: record_product.created_at,
      total: sql<number>`count(*) over ()`,
    })
    .from(record_product)
    .where(and(sold(shop, query), eq(record_product.product_id, product_id)))
    .groupBy(record_product.record_id, record_product.created_at)
    .orderBy(desc(record_product.created_at), desc(record_product.record_id))
    .limit(limit)
    .offset((page - 1) * limit)
  return {
    list: rows.map(({ record_id, number, created_at }) => ({ record_id, number, created_at: timeText(created_at) })),
    total: rows[0]?.total ?? 0,
  }
}

const query = z.object({ ...page, ...periodInput })

export default calls<ItemSalesCalls>({
  '/stats/top_sales': { right: 'shopCount', input: query, run: topSales },
  '/stats/sale_detail': { right: 'shopCount', input: query.extend({ product_id: id }), run: salesOf },
})
