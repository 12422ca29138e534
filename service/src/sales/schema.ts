import type { HandWritten } from '@velmora/contract/cars/orders'
import type { CardSaleKind, ConsumptionRecordType, CouponType, PaymentMethodId } from '@velmora/contract/codes'
import type { HeldLine, HeldStaff } from '@velmora/contract/sales/held'
import type { Id } from '@velmora/contract/wire'
import { sql } from 'drizzle-orm'
import { check, index, integer, jsonb, pgTable, primaryKey, text, uniqueIndex } from 'drizzle-orm/pg-core'
import type { SoldCard } from '../cards/sold-card'
import { product } from '../items/schema'
import { users, users_card, users_coupon } from '../members/schema'
import type { BalanceEnd } from '../members/standing'
import { count, createdAt, flag, id, money, neverNegative, quantity, ref, storeId, time } from '../platform/database/columns'
import { payment } from '../platform/outside/schema'
import { admin } from '../platform/schema'

/** One row for each settled bill. */
export const records = pgTable(
  'records',
  {
    id: id(),
    store_id: storeId(),
    /** None: somebody who is no member. */
    users_id: ref().references(() => users.id),
    admin_id: ref().references(() => admin.id),
    users_card_id: ref().references(() => users_card.id),
    type: integer().$type<ConsumptionRecordType>().notNull(),
    /** 0 for bills that sold no card. */
    open_type: count().$type<CardSaleKind | 0>(),
    type_name: text().notNull().default(''),
    extra: text().notNull().default(''),
    order_no: text().notNull().default(''),
    car_number: text().notNull().default(''),
    car_order_id: ref(),
    /** What was written by hand on that order: after a refund it may be changed there. */
    custom: jsonb().$type<HandWritten[]>().notNull().default([]),
    remark: text().notNull().default(''),
    images: text().notNull().default(''),
    autograph: text().notNull().default(''),
    is_wx_order: flag(),
    /** The balance paid, overdrawn where it had to be. */
    use_balance: flag(),
    refund: flag(),
    /** Who took it back, and when. */
    refund_admin_id: ref().references(() => admin.id),
    refunded_at: time(),
    /** The sum of the list prices. */
    money: money(),
    /** What was due, less arrears. */
    real_collect: money(),
    /** What came in: the same, unless the balance paid it. */
    income: money(),
    /** What the goods cost that were handed over with a card. Those of other bills stand in their lines. */
    goods_cost: money(),
    /** What the customer got in cash when the bill was taken back: the store had withdrawn what he had paid online. */
    cash_back: money(),
    use_money: money(),
    send_money: money(),
    /** Typed. */
    discount: money(),
    /** Paid in advance, by bills of their own that `record_source` names. */
    deposit: money(),
    /** What the grade took off. */
    level_radio_price: money(),
    /** What the items' own prices for members took off. */
    vip_discount: money(),
    full_minus_discount: money(),
    full_minus_info: jsonb().$type<{ id: number; full: string; minus: string }>(),
    money_reward: money(),
    /** The coupons spent: they are free again after a refund. */
    coupons: jsonb().$type<{ id: number; name: string; type: CouponType; discount: string }[]>().notNull().default([]),
    /** The card type sold. */
    card: jsonb().$type<SoldCard>(),
    /** Of a sale of stored value. */
    valid_date: jsonb().$type<BalanceEnd>(),
    created_at: createdAt(),
    /** When it was written, where it is dated back to another day. */
    entered_at: time(),
    /** Only what was refunded can be removed from the lists. */
    deleted_at: time(),
  },
  t => [
    index().on(t.store_id, t.created_at),
    index('records_takings')
      .on(t.store_id, t.created_at, t.income)
      .where(sql`refund = 0`),
    index('records_refunded')
      .on(t.store_id, t.created_at)
      .where(sql`refund = 1`),
    index().on(t.users_id, t.type, t.id),
    check('records_type', sql`${t.type} in (1, 2, 3, 5, 6, 7, 9, 10)`),
    check('records_income', sql`${t.income} <= ${t.real_collect}`),
    neverNegative(
      t.money,
      t.real_collect,
      t.income,
      t.use_money,
      t.send_money,
      t.discount,
      t.level_radio_price,
      t.full_minus_discount,
      t.money_reward,
    ),
  ],
)

const record_id = () =>
  ref()
    .notNull()
    .references(() => records.id)

/** The lines of a bill; names, prices and costs are copies. */
export const record_product = pgTable(
  'record_product',
  {
    id: id(),
    store_id: storeId(),
    record_id: record_id(),
    /** None: an amount that was typed. */
    product_id: ref().references(() => product.id),
    /** The card that paid. */
    users_card_id: ref().references(() => users_card.id),
    users_coupon_id: ref().references(() => users_coupon.id),
    name: text().notNull(),
    attr_name: text().notNull().default(''),
    addons: text().notNull().default(''),
    use_number: quantity(),
    old_product_price: money(),
    new_product_price: money(),
    cost: money(),
    created_at: createdAt(),
  },
  t => [
    index().on(t.record_id),
    index().on(t.product_id, t.id),
    index().on(t.store_id, t.created_at),
    neverNegative(t.use_number, t.old_product_price, t.new_product_price, t.cost),
  ],
)

/** How a bill was paid. */
export const record_pay = pgTable(
  'record_pay',
  {
    id: id(),
    store_id: storeId(),
    record_id: record_id(),
    payment_id: integer().$type<PaymentMethodId>().notNull(),
    money: money(),
    /** The payment by the customer's code that it uses. */
    charge_id: ref()
      .unique()
      .references(() => payment.id),
    created_at: createdAt(),
  },
  t => [
    uniqueIndex().on(t.record_id, t.payment_id),
    index().on(t.store_id, t.created_at),
    check('record_pay_method', sql`${t.payment_id} in (1, 2, 3, 4, 5, 6, 7, 8, 10)`),
    check('record_pay_money', sql`${t.money} > 0`),
  ],
)

/** The order or held bill that a bill settled: each once, and again after a refund. */
export const record_source = pgTable(
  'record_source',
  { record_id: record_id(), source: text().notNull(), source_id: ref().notNull(), refund: flag(), created_at: createdAt() },
  t => [
    primaryKey({ columns: [t.record_id, t.source, t.source_id] }),
    uniqueIndex()
      .on(t.source, t.source_id)
      .where(sql`refund = 0`),
  ],
)

/** Bills put aside to be finished later. */
export const stash = pgTable(
  'stash',
  {
    id: id(),
    store_id: storeId(),
    /** 1 items, 2 a typed amount. */
    type: integer().notNull(),
    users_id: ref().references(() => users.id),
    money: money(),
    order_no: text().notNull().default(''),
    car_number: text().notNull().default(''),
    remark: text().notNull().default(''),
    order_remark: text().notNull().default(''),
    products: jsonb().$type<HeldLine[]>().notNull().default([]),
    /** Those who served, where the bill has no lines. */
    staffs: jsonb().$type<HeldStaff[]>().notNull().default([]),
    deposits: jsonb().$type<Id[]>().notNull().default([]),
    created_at: createdAt(),
    /** When it was settled or thrown away. A phone may still have it open. */
    deleted_at: time(),
  },
  t => [
    index()
      .on(t.store_id, t.id)
      .where(sql`deleted_at is null`),
    neverNegative(t.money),
  ],
)
