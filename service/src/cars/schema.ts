import type { CarOrderLine, CarOrderStatus, CarPayment, HandWritten } from '@velmora/contract/cars/orders'
import type { Flag, Id, Money } from '@velmora/contract/wire'
import { date, index, integer, jsonb, pgTable, text } from 'drizzle-orm/pg-core'
import type { Asked } from '../items/schema'
import { users } from '../members/schema'
import { count, createdAt, flag, id, ref, storeId, time } from '../platform/database/columns'

/** Somebody who works on a car; 1: the customer asked for him. */
export interface Mechanic {
  staff_id: Id
  is_zd: Flag
  /** What he earned by it, once it is paid; before that it counts if it was `typed`. */
  money?: Money
  typed?: Flag
}

/** One unit. */
export interface CarUnit {
  product_id: Id
  staffs: Mechanic[]
  asked?: Asked
  /** What was agreed on instead of the catalogue's price. */
  price?: Money
}

/** How an order was paid, and each of its units. */
export type PaidOrder = CarPayment & { lines: Omit<CarOrderLine, 'id' | 'number' | 'product' | 'staffs'>[] }

export const car_order = pgTable(
  'car_order',
  {
    id: id(),
    store_id: storeId(),
    users_id: ref()
      .notNull()
      .references(() => users.id),
    status: count().$type<CarOrderStatus>(),
    /** Grows with each change. */
    revision: integer().notNull().default(1),
    car_number: text().notNull().default(''),
    mileage: text().notNull().default(''),
    received_at: time(),
    finished_at: time(),
    remark: text().notNull().default(''),
    images: jsonb().$type<string[]>().notNull().default([]),
    staffs: jsonb().$type<Mechanic[]>().notNull().default([]),
    units: jsonb().$type<CarUnit[]>().notNull().default([]),
    custom: jsonb().$type<HandWritten[]>().notNull().default([]),
    send_upkeep_notify: flag().$type<Flag>(),
    next_upkeep_time: date(),
    next_upkeep_mileage: text().notNull().default(''),
    /** The day of which store and customer have been told. */
    upkeep_told: date(),
    /** Until it is paid there is none. */
    paid: jsonb().$type<PaidOrder>(),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.store_id, t.status, t.id), index().on(t.users_id, t.id)],
)

/** What was found on a car beside that for which it came. */
export const car_issue = pgTable(
  'car_issue',
  {
    id: id(),
    order_id: ref()
      .notNull()
      .references(() => car_order.id, { onDelete: 'cascade' }),
    issue: text().notNull().default(''),
    images: jsonb().$type<string[]>().notNull().default([]),
    created_at: createdAt(),
  },
  t => [index().on(t.order_id)],
)

export const car_plan = pgTable(
  'car_plan',
  {
    id: id(),
    store_id: storeId(),
    /** Days, and kilometres. */
    time: count(),
    mileage: count(),
    notify: flag(1).$type<Flag>(),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.store_id)],
)
