import type { BookingStatus } from '@velmora/contract/bookings/bookings'
import type { Id } from '@velmora/contract/wire'
import { and, eq, isNull, sql } from 'drizzle-orm'
import { check, index, integer, pgTable, primaryKey, text, type PgColumn } from 'drizzle-orm/pg-core'
import { product } from '../items/schema'
import { users } from '../members/schema'
import { createdAt, id, money, neverNegative, ref, storeId, time } from '../platform/database/columns'
import { records } from '../sales/schema'
import { staff } from '../staff/schema'

/** The services that a store lets its customers book. */
export const bookable_product = pgTable(
  'bookable_product',
  {
    store_id: storeId(),
    product_id: ref()
      .notNull()
      .references(() => product.id),
    /** What customers pay in advance when they book for themselves. */
    deposit: money(),
    /** Not bookable any more. Should it be again, its deposit is still known. */
    deleted_at: time(),
  },
  t => [primaryKey({ columns: [t.store_id, t.product_id] }), neverNegative(t.deposit)],
)

/** What can be booked in a store today. */
export const bookableIn = (store: Id | PgColumn) => and(eq(bookable_product.store_id, store), isNull(bookable_product.deleted_at))

/** What an employee can be booked for, unless it is everything. */
export const staff_product = pgTable(
  'staff_product',
  {
    staff_id: ref()
      .notNull()
      .references(() => staff.id),
    product_id: ref()
      .notNull()
      .references(() => product.id),
  },
  t => [primaryKey({ columns: [t.staff_id, t.product_id] })],
)

/** Holds its time while the customer is still paying the deposit; nobody else knows of it. */
export const unpaid = 0

export const bookings = pgTable(
  'bookings',
  {
    id: id(),
    store_id: storeId(),
    users_id: ref().references(() => users.id),
    people: text().notNull().default(''),
    mobile: text().notNull().default(''),
    remark: text().notNull().default(''),
    start_at: time().notNull(),
    end_at: time().notNull(),
    status: integer().$type<BookingStatus | typeof unpaid>().notNull().default(1),
    /** What the customer paid in advance, and the bill that it became once he had come, or his time had passed. */
    deposit: money(),
    record_id: ref().references(() => records.id),
    real_arrival_time: time(),
    cancel_time: time(),
    created_at: createdAt(),
  },
  t => [
    index().on(t.store_id, t.end_at),
    // In the order of the list: those that are waited for, soonest first, then the others.
    index('bookings_list').on(
      t.store_id,
      sql`(status <> 1)`,
      sql`(case when status = 1 then start_at end)`,
      t.start_at.desc().nullsFirst(),
      t.id,
    ),
    index()
      .on(t.record_id)
      .where(sql`record_id is not null`),
    // Every bill of a member looks for his deposits.
    index('bookings_deposits')
      .on(t.store_id, t.end_at)
      .where(sql`record_id is not null`),
    index('bookings_open')
      .on(t.store_id, t.end_at)
      .where(sql`status in (0, 1)`),
    check('bookings_time', sql`${t.end_at} > ${t.start_at}`),
    check('bookings_status', sql`${t.status} between 0 and 4`),
    neverNegative(t.deposit),
  ],
)

const booking = () =>
  ref()
    .notNull()
    .references(() => bookings.id, { onDelete: 'cascade' })

export const booking_product = pgTable(
  'booking_product',
  {
    id: id(),
    booking_id: booking(),
    product_id: ref()
      .notNull()
      .references(() => product.id),
    number: integer().notNull(),
  },
  t => [index().on(t.booking_id)],
)

export const booking_staff = pgTable(
  'booking_staff',
  {
    id: id(),
    booking_id: booking(),
    staff_id: ref()
      .notNull()
      .references(() => staff.id),
  },
  t => [index().on(t.booking_id), index().on(t.staff_id)],
)
