import type { CouponType } from '@velmora/contract/codes'
import type { MallOrderType } from '@velmora/contract/mall/orders'
import type { GroupStatus } from '@velmora/contract/marketing/activities'
import type { ReceiveRange, ReceiveType } from '@velmora/contract/marketing/grants'
import type { LuckyDrawPrize, LuckyDrawPrizeType, LuckyDrawType } from '@velmora/contract/marketing/lucky-draw'
import type { OfferStatus } from '@velmora/contract/marketing/offers'
import type { RewardWithdrawalStatus } from '@velmora/contract/marketing/referral'
import type { Flag } from '@velmora/contract/wire'
import { sql } from 'drizzle-orm'
import { check, index, integer, jsonb, numeric, pgTable, primaryKey, text, uniqueIndex } from 'drizzle-orm/pg-core'
import { card_types } from '../cards/schema'
import { product } from '../items/schema'
import { mall_order } from '../mall/schema'
import { member_log, users } from '../members/schema'
import { count, createdAt, flag, id, money, neverNegative, ref, storeId, time } from '../platform/database/columns'
import { admin } from '../platform/schema'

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
    admin_id: ref().references(() => admin.id),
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

/** What the store offers to everybody whose bill reaches `full`. */
const offer = () => ({
  id: id(),
  store_id: storeId(),
  full: money(),
  start_time: time(),
  end_time: time(),
  status: integer().$type<OfferStatus>().notNull().default(1),
  use_min: text().notNull().default(''),
  product_canot: text().notNull().default(''),
  created_at: createdAt(),
  deleted_at: time(),
})

/** So much off the bill. */
export const full_minus = pgTable('full_minus', { ...offer(), minus: money() }, t => [
  index().on(t.store_id, t.status),
  check('full_minus_amounts', sql`${t.full} > 0 and ${t.minus} >= 0`),
])

/** So many percent back. */
export const rebate = pgTable('rebate', { ...offer(), give: money() }, t => [
  index().on(t.store_id, t.status),
  check('rebate_share', sql`${t.full} > 0 and ${t.give} between 0 and 100`),
])

/** What the mall calls the orders that come from an activity. */
export type ActivityKind = Extract<MallOrderType, 2 | 3 | 4>

/** Items that customers get for less: within a time, in a group, or with the help of friends. None is changed once it is there. */
export const goods_activity = pgTable(
  'goods_activity',
  {
    id: id(),
    store_id: storeId(),
    kind: integer().$type<ActivityKind>().notNull(),
    data_id: ref()
      .notNull()
      .references(() => product.id),
    price: money(),
    start_time: time().notNull(),
    end_time: time().notNull(),
    sort: count(),
    content: text().notNull().default(''),
    images: jsonb().$type<string[]>().notNull().default([]),
    image_arr: jsonb().$type<string[]>().notNull().default([]),
    is_show: flag().$type<Flag>(),
    image: text().notNull().default(''),
    sms_send: flag().$type<Flag>(),
    /** A template, or one of `FreightId`. */
    freight_id: ref().notNull(),

    /** Of a seckill and a group. */
    price_activity: money(),
    quota: count(),
    base_number: count(),
    stock: count(),
    people_number: count(),
    prescription: count(),

    /** Of a bargain. */
    price_min: money(),
    help_min: money(),
    help_max: money(),
    display: integer().$type<1 | 2>().notNull().default(1),
    join_only: integer().$type<1 | 2>().notNull().default(2),
    help_only: integer().$type<1 | 2>().notNull().default(2),

    /** New customers only: 2 of a group, 1 of a bargain. */
    mode: integer().$type<1 | 2>().notNull().default(1),
    /** Who set its prices. */
    admin_id: ref().references(() => admin.id),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [
    index().on(t.store_id, t.kind, t.id),
    neverNegative(t.price, t.price_activity, t.price_min, t.help_min),
    check('goods_activity_period', sql`${t.start_time} < ${t.end_time}`),
    check('goods_activity_cuts', sql`${t.price_min} <= ${t.price} and ${t.help_min} <= ${t.help_max}`),
  ],
)

const activity_id = () =>
  ref()
    .notNull()
    .references(() => goods_activity.id)
const users_id = () =>
  ref()
    .notNull()
    .references(() => users.id)

/** A group, opened by whoever paid first. */
export const buying_group = pgTable(
  'buying_group',
  {
    id: id(),
    store_id: storeId(),
    activity_id: activity_id(),
    users_id: users_id(),
    status: count().$type<GroupStatus>(),
    /** When it must have formed. */
    ends_at: time().notNull(),
    created_at: createdAt(),
  },
  t => [
    index().on(t.store_id, t.status, t.id),
    index().on(t.activity_id),
    index()
      .on(t.ends_at)
      .where(sql`status = 0`),
  ],
)

/** One customer's bargain. It is over once he has ordered, or its time is. */
export const customer_bargain = pgTable(
  'customer_bargain',
  {
    id: id(),
    store_id: storeId(),
    activity_id: activity_id(),
    users_id: users_id(),
    /** What his friends have cut off. */
    price: money(),
    ends_at: time().notNull(),
    created_at: createdAt(),
  },
  t => [index().on(t.store_id, t.id), index().on(t.activity_id, t.users_id), neverNegative(t.price)],
)

export const bargain_help = pgTable(
  'bargain_help',
  {
    id: id(),
    bargain_id: ref()
      .notNull()
      .references(() => customer_bargain.id),
    users_id: users_id(),
    price: money(),
    created_at: createdAt(),
  },
  t => [uniqueIndex().on(t.bargain_id, t.users_id), neverNegative(t.price)],
)

/** What a customer has taken of an activity. It goes with an order that he never paid, and counts no more once he has his money back. */
export const activity_order = pgTable(
  'activity_order',
  {
    order_id: ref()
      .primaryKey()
      .references(() => mall_order.id, { onDelete: 'cascade' }),
    activity_id: activity_id(),
    users_id: users_id(),
    number: integer().notNull(),
    /** None until whoever opens it has paid. */
    group_id: ref().references(() => buying_group.id),
    bargain_id: ref().references(() => customer_bargain.id),
  },
  t => [index().on(t.activity_id, t.users_id), index().on(t.users_id), index().on(t.group_id), index().on(t.bargain_id)],
)

/** What a store's lucky draw holds. None is changed once it is there. */
export const lucky_prize = pgTable(
  'lucky_prize',
  {
    id: id(),
    store_id: storeId(),
    type: integer().$type<LuckyDrawPrizeType>().notNull(),
    name: text().notNull(),
    image: text().notNull(),
    /** In ten thousand draws. */
    probability: integer().notNull(),
    product_id: ref().references(() => product.id),
    balance: money(),
    integral: count(),
    coupon_id: ref().references(() => coupon.id),
  },
  t => [
    index().on(t.store_id),
    check('lucky_prize_probability', sql`${t.probability} between 1 and 10000`),
    check(
      'lucky_prize_won',
      sql`case ${t.type} when 3 then ${t.balance} > 0 when 4 then ${t.integral} > 0 when 5 then ${t.coupon_id} is not null when 6 then true else ${t.product_id} is not null end`,
    ),
  ],
)

/** What members have drawn. */
export const lucky_draw = pgTable(
  'lucky_draw',
  {
    id: id(),
    store_id: storeId(),
    users_id: users_id(),
    type: integer().$type<LuckyDrawType>().notNull(),
    pay_integral: count(),
    pay: money(),
    /** As it was then. None until a draw that costs money has been paid for. */
    prize: jsonb().$type<LuckyDrawPrize>(),
    /** An item that was won is fetched like any other order. */
    order_id: ref().references(() => mall_order.id),
    created_at: createdAt(),
  },
  t => [index().on(t.store_id, t.id), index().on(t.users_id, t.id), index().on(t.order_id), neverNegative(t.pay_integral, t.pay)],
)

const percent = () => numeric({ precision: 5, scale: 2 }).notNull().default('0')
const coupon_id = () => ref().references(() => coupon.id)

/** What referrers get for those whom they bring: `l2_` is for whoever brought the referrer. */
export const referral_set = pgTable(
  'referral_set',
  {
    id: id(),
    store_id: storeId(),
    name: text().notNull().default(''),
    /** 1 enabled, 2 not. */
    status: integer().$type<1 | 2>().notNull().default(1),
    /** 1: it is for all referrers who are in no other set. */
    is_default: flag().$type<Flag>(),
    /** Once the member has joined. */
    referee_integral: count(),
    referee_coupon_id: coupon_id(),
    referee_commission: money(),
    /** When he spends: 1 a share of it, the first time another one, 2 what `referral_reward` says. */
    reward_config_type: integer().$type<1 | 2>().notNull().default(1),
    referee_commission_first: percent(),
    referee_commission_other: percent(),
    /** For the new member himself. */
    cover_coupon_id: coupon_id(),
    cover_balance: money(),
    l2_open: flag().$type<Flag>(),
    l2_referee_integral: count(),
    l2_referee_coupon_id: coupon_id(),
    l2_referee_commission: money(),
    l2_referee_commission_first: percent(),
    l2_referee_commission_other: percent(),
    detail: text().notNull().default(''),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [
    index().on(t.store_id, t.id),
    uniqueIndex('referral_set_for_all')
      .on(t.store_id)
      .where(sql`is_default = 1 and status = 1 and deleted_at is null`),
    neverNegative(
      t.referee_integral,
      t.referee_commission,
      t.referee_commission_first,
      t.referee_commission_other,
      t.cover_balance,
      t.l2_referee_integral,
      t.l2_referee_commission,
      t.l2_referee_commission_first,
      t.l2_referee_commission_other,
    ),
  ],
)

/** The referrers who were chosen for a set: each is in one at most. */
export const referral_member = pgTable(
  'referral_member',
  {
    store_id: storeId(),
    users_id: users_id(),
    set_id: ref()
      .notNull()
      .references(() => referral_set.id),
  },
  t => [primaryKey({ columns: [t.store_id, t.users_id] }), index().on(t.users_id), index().on(t.set_id)],
)

/** What an item or a card type earns a referrer, and whoever brought him. */
export const referral_reward = pgTable(
  'referral_reward',
  {
    id: id(),
    set_id: ref()
      .notNull()
      .references(() => referral_set.id),
    product_id: ref().references(() => product.id),
    card_id: ref().references(() => card_types.id),
    /** Which counts: 1 the percentages, 2 the amounts. */
    type: integer().$type<1 | 2>().notNull(),
    ref_1_percent: money(),
    ref_1_money: money(),
    ref_2_percent: money(),
    ref_2_money: money(),
  },
  t => [
    uniqueIndex().on(t.set_id, t.product_id),
    uniqueIndex().on(t.set_id, t.card_id),
    check('referral_reward_one', sql`(${t.product_id} is null) <> (${t.card_id} is null)`),
    neverNegative(t.ref_1_percent, t.ref_1_money, t.ref_2_percent, t.ref_2_money),
  ],
)

/** Who has had a referrer: what that brings comes once in a member's life. */
export const referral_joined = pgTable('referral_joined', { users_id: users_id().primaryKey(), created_at: createdAt() })

/** What referrers ask to be paid out. It is taken off their reward money at once. */
export const reward_withdrawal = pgTable(
  'reward_withdrawal',
  {
    id: id(),
    store_id: storeId(),
    users_id: users_id(),
    money: money(),
    status: count().$type<RewardWithdrawalStatus>(),
    account_type: text().$type<'ALIPAY' | 'WECHAT'>().notNull(),
    account: text().notNull(),
    /** The picture of his payment code. */
    image: text().notNull().default(''),
    /** Where the ledger took it off. */
    member_log_id: ref()
      .notNull()
      .references(() => member_log.id),
    created_at: createdAt(),
    decided_at: time(),
    admin_id: ref().references(() => admin.id),
  },
  t => [
    index().on(t.store_id, t.id),
    index()
      .on(t.store_id)
      .where(sql`status = 0`),
    index().on(t.users_id),
    check('reward_withdrawal_money', sql`${t.money} > 0`),
  ],
)
