import type { CouponType } from '@velmora/contract/codes'
import { sql } from 'drizzle-orm'
import { check, index, integer, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import { product } from '../items/schema'
import { users } from '../members/schema'
import { count, createdAt, flag, id, money, neverNegative, ref, storeId, time } from '../platform/database/columns'
import { records } from '../sales/schema'

/** What coupons are made from. */
export const coupon = pgTable(
  'coupon',
  {
    id: id(),
    store_id: storeId(),
    type: integer().$type<CouponType>().notNull(),
    name: text().notNull(),
    full: money(),
    reduce: money(),
    /** Times ten: 80 is 20 % off. */
    discount: integer().notNull().default(100),
    /** 1 only for its products, 2 for all. */
    product_use: integer().notNull().default(2),
    bargain_price: money(),
    /** Days that it can be used from receipt. */
    validity: count(),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [
    index().on(t.store_id),
    neverNegative(t.full, t.reduce, t.bargain_price, t.validity),
    check('coupon_rate', sql`${t.discount} between 0 and 100`),
  ],
)

export const coupon_product = pgTable(
  'coupon_product',
  {
    coupon_id: ref()
      .notNull()
      .references(() => coupon.id),
    product_id: ref()
      .notNull()
      .references(() => product.id),
  },
  t => [primaryKey({ columns: [t.coupon_id, t.product_id] })],
)

/** The coupons that members hold. */
export const users_coupon = pgTable(
  'users_coupon',
  {
    id: id(),
    store_id: storeId(),
    users_id: ref()
      .notNull()
      .references(() => users.id),
    coupon_id: ref()
      .notNull()
      .references(() => coupon.id),
    /** The sale, issue or draw that gave it. */
    source: text().notNull(),
    source_id: ref().notNull(),
    start_time: time().notNull(),
    expire_time: time().notNull(),
    used_at: time(),
    /** Written off by hand. */
    admin_use: flag(),
    /** The bill that it was spent on, and what it took off. */
    record_id: ref().references(() => records.id),
    discount: money(),
    created_at: createdAt(),
    /** Taken back with the sale that gave it. */
    deleted_at: time(),
  },
  t => [
    index()
      .on(t.users_id)
      .where(sql`used_at is null`),
    index().on(t.source, t.source_id),
    index().on(t.record_id),
    check('users_coupon_spent', sql`${t.record_id} is null or ${t.used_at} is not null`),
    neverNegative(t.discount),
  ],
)

/** Offers of the store: so much off a bill that reaches so much. */
export const full_minus = pgTable(
  'full_minus',
  {
    id: id(),
    store_id: storeId(),
    full: money(),
    minus: money(),
    start_time: time(),
    end_time: time(),
    /** 1 enabled, 2 not. */
    status: integer().notNull().default(1),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.store_id, t.status), check('full_minus_amounts', sql`${t.full} > 0 and ${t.minus} >= 0`)],
)
