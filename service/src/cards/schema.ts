import { CountLimit, GradeTerm, type CardKind, type OwnPriceKind } from '@velmora/contract/codes'
import { sql } from 'drizzle-orm'
import { check, index, integer, numeric, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import { product } from '../items/schema'
import { coupon } from '../marketing/schema'
import { levels } from '../members/schema'
import { count, createdAt, id, money, neverNegative, ref, storeId, time } from '../platform/database/columns'
import { job } from '../staff/schema'

/** The cards that a store sells. */
export const card_types = pgTable(
  'card_types',
  {
    id: id(),
    store_id: storeId(),
    type: integer().$type<CardKind>().notNull(),
    name: text().notNull(),
    price: money(),
    /** The stored value on it, gifts included. */
    usable: money(),
    /** Times ten: 90 is 10 % off. */
    discount: integer().notNull().default(100),
    level_id: ref().references(() => levels.id),
    number: count(),
    number_type: integer().$type<CountLimit>().notNull().default(CountLimit.counted),
    duration: count(),
    /** 1 days, 2 months, 3 years. */
    duration_unit: integer().notNull().default(1),
    duration_type: integer().$type<GradeTerm>().notNull().default(GradeTerm.forever),
    /** How those who serve a box set share its commission: 1 each all of it, 2 divided. */
    compute_mode: integer().notNull().default(1),
    /** Days between the services of a box set. */
    nursing_cycle: count(),
    /** 1: its discount holds for everything; 2: only for its items. */
    apply_product: integer().notNull().default(1),
    sort: integer().notNull().default(100),
    remark: text().notNull().default(''),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [
    index().on(t.store_id, t.sort, t.id),
    neverNegative(t.price, t.usable, t.number, t.duration),
    check('card_types_rate', sql`${t.discount} between 0 and 100`),
  ],
)

const card_id = () =>
  ref()
    .notNull()
    .references(() => card_types.id)
const product_id = () =>
  ref()
    .notNull()
    .references(() => product.id)

/** The items on a card. */
export const card_items = pgTable(
  'card_items',
  {
    card_id: card_id(),
    product_id: product_id(),
    number: count(),
    number_type: integer().$type<CountLimit>().notNull().default(CountLimit.counted),
  },
  t => [primaryKey({ columns: [t.card_id, t.product_id] }), neverNegative(t.number)],
)

/** Items for which a card with its own discount has another rate, or a price. */
export const card_prices = pgTable(
  'card_prices',
  {
    card_id: card_id(),
    product_id: product_id(),
    type: integer().$type<OwnPriceKind>().notNull(),
    radio: integer(),
    price: numeric({ precision: 12, scale: 2 }),
  },
  t => [
    primaryKey({ columns: [t.card_id, t.product_id] }),
    check('card_prices_value', sql`case ${t.type} when 0 then ${t.radio} between 0 and 100 else ${t.price} >= 0 end is true`),
  ],
)

/** What serving a box set earns. */
export const card_jobs = pgTable(
  'card_jobs',
  {
    card_id: card_id(),
    job_id: ref()
      .notNull()
      .references(() => job.id),
    money: money(),
    zd_money: money(),
  },
  t => [primaryKey({ columns: [t.card_id, t.job_id] }), neverNegative(t.money, t.zd_money)],
)

/** Coupons that come with a card. */
export const card_coupons = pgTable(
  'card_coupons',
  {
    card_id: card_id(),
    coupon_id: ref()
      .notNull()
      .references(() => coupon.id),
    number: count(),
  },
  t => [primaryKey({ columns: [t.card_id, t.coupon_id] }), neverNegative(t.number)],
)
