// Which rows of the books belong to a period, and which of them count.
import { and, eq, gte, isNotNull, lt, notInArray, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import type { Period } from '../platform/period'
import type { Shop } from '../platform/shop'
import { records } from '../sales/schema'

type Caller = Pick<Shop, 'tx' | 'store'>

/** What the store wrote during a period. */
export const within = ({ store }: Caller, book: Record<'store_id' | 'created_at', PgColumn>, { from, to }: Period): SQL =>
  and(eq(book.store_id, store), gte(book.created_at, from), lt(book.created_at, to))!

/** The bills of a period that were not refunded. */
export const standingBills = (shop: Caller, period: Period): SQL => and(within(shop, records, period), eq(records.refund, 0))!

const refunded = eq(records.refund, 1)
/** Refunded bills stay in the lists, marked, until somebody removes them. */
export const removed = and(refunded, isNotNull(records.deleted_at))!

/** The rows of a period in a table that names their bill, without the bills of `but`: these are few, so that is quicker than a join. */
export function booked(shop: Caller, book: Record<'store_id' | 'created_at' | 'record_id', PgColumn>, period: Period, but = refunded): SQL {
  const excluded = shop.tx
    .select({ id: records.id })
    .from(records)
    // An online order earns when it is handed out: its bill may be older than the period.
    .where(and(eq(records.store_id, shop.store), lt(records.created_at, period.to), but))
  return and(within(shop, book, period), notInArray(book.record_id, excluded))!
}
