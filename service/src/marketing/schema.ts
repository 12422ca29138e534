import type { CouponType } from '@velmora/contract/codes'
import type { ReceiveRange, ReceiveType } from '@velmora/contract/marketing/grants'
import type { Flag } from '@velmora/contract/wire'
import { sql } from 'drizzle-orm'
import { check, index, integer, pgTable, primaryKey, text, uniqueIndex } from 'drizzle-orm/pg-core'
import { card_types } from '../cards/schema'
import { product } from '../items/schema'
import { users } from '../members/schema'
import { count, createdAt, flag, id, money, neverNegative, ref, storeId, time } from '../platform/database/columns'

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

/** Coupons that were issued to many members at once. */
export const coupon_grant = pgTable(
  'coupon_grant',
  {
    id: id(),
    store_id: storeId(),
    coupon_id: ref()
      .notNull()
      .references(() => coupon.id),
    /** Of each member. */
    number: count(),
    receive_type: integer().$type<ReceiveType>().notNull(),
    receive_range: integer().$type<ReceiveRange>().notNull(),
    /** Who gets it, or in other ranges who does not. */
    users_ids: ref().array().notNull().default([]),
    /** While it can be claimed. */
    start_time: time(),
    end_time: time(),
    sms_send: flag(),
    /** How many members have got. */
    recive_num: count(),
    /** Members from this id on are still to be credited with it; nobody is when there is none. */
    next_id: ref(),
    /** 1: it was withdrawn. */
    status: flag(),
    /** 1: it is to bring back members who have not come for long. */
    wake: flag().$type<Flag>(),
    created_at: createdAt(),
  },
  t => [
    index().on(t.store_id, t.id),
    index()
      .on(t.next_id)
      .where(sql`next_id is not null`),
    check('coupon_grant_number', sql`${t.number} > 0`),
  ],
)

/** Members who got coupons because they had not come for long. */
export const awakening = pgTable(
  'awakening',
  {
    id: id(),
    store_id: storeId(),
    users_id: ref()
      .notNull()
      .references(() => users.id),
    /** The last time. */
    created_at: createdAt(),
  },
  t => [uniqueIndex().on(t.store_id, t.users_id), index().on(t.store_id, t.created_at), index().on(t.users_id)],
)

/** What two stores have agreed on: the one names the condition, its partner gives the presents. */
export const union_activity = pgTable(
  'union_activity',
  {
    id: id(),
    store_id: storeId(),
    union_store_id: ref().notNull(),
    start_time: time().notNull(),
    end_time: time().notNull(),
    /** 1 the customer spends `value`, 2 he buys the card. */
    type: integer().$type<1 | 2>().notNull(),
    value: money(),
    card_id: ref().references(() => card_types.id),
    /** Grows with each change of the terms. */
    version: integer().notNull().default(1),
    /** The partner's answer: 0 none yet, 1 agreed, 2 refused. */
    status: integer().$type<0 | 1 | 2>().notNull().default(0),
    reply_at: time(),
    created_at: createdAt(),
  },
  t => [
    index().on(t.store_id),
    index().on(t.union_store_id),
    check('union_activity_condition', sql`case ${t.type} when 1 then ${t.value} > 0 else ${t.card_id} is not null end`),
    check('union_activity_period', sql`${t.start_time} < ${t.end_time}`),
  ],
)

/** Coupons or cards of the partner. */
export const union_present = pgTable(
  'union_present',
  {
    id: id(),
    activity_id: ref()
      .notNull()
      .references(() => union_activity.id),
    coupon_id: ref().references(() => coupon.id),
    card_id: ref().references(() => card_types.id),
    number: count(),
  },
  t => [index().on(t.activity_id), check('union_present_one', sql`(${t.coupon_id} is null) <> (${t.card_id} is null) and ${t.number} > 0`)],
)

/** Whom a store has found by the number of his account: it may propose something to him. */
export const union_partner = pgTable('union_partner', { store_id: storeId(), partner_id: ref().notNull() }, t => [
  primaryKey({ columns: [t.store_id, t.partner_id] }),
])

/** Cards that were given for a sale of another store. Each has a record of its own in this one. */
export const union_gift = pgTable('union_gift', { store_id: storeId(), record_id: ref().primaryKey(), sale_id: ref().notNull() }, t => [
  index().on(t.sale_id),
])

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
