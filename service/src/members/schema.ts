import { CountLimit, GradeTerm, OwnPriceKind, type CardKind } from '@velmora/contract/codes'
import type { ReminderKind } from '@velmora/contract/members/reminders'
import { sql } from 'drizzle-orm'
import { check, date, index, integer, jsonb, numeric, pgTable, primaryKey, text, uniqueIndex, type AnyPgColumn } from 'drizzle-orm/pg-core'
import { card_types } from '../cards/schema'
import type { SoldCard } from '../cards/sold-card'
import { product } from '../items/schema'
import { coupon } from '../marketing/schema'
import { count, createdAt, flag, id, money, neverNegative, quantity, ref, secret, storeId, time } from '../platform/database/columns'
import { searchable } from '../platform/database/search'
import { admin } from '../platform/schema'
import { records } from '../sales/schema'
import type { Grade } from './standing'

/** Stands for a count without limit. */
export const unlimited = 99_999_999

/** The figures that a member's ledger keeps. */
export type Field = 'money' | 'use_money' | 'money_reward' | 'integral' | 'arrears' | 'consume' | 'number' | 'days'

export const users = pgTable(
  'users',
  {
    id: id(),
    store_id: storeId(),
    name: text().notNull().default(''),
    avatar: text().notNull().default(''),
    mobile: text().notNull().default(''),
    card_number: text().notNull().default(''),
    gender: text().notNull().default(''),
    /** YYYY-MM-DD; lunar where `birthday_type` is 1. */
    birthday: text().notNull().default(''),
    birthday_type: flag(),
    remark: text().notNull().default(''),
    /** Set once he has bound himself to the store's service account. */
    openid: text().notNull().default(''),
    secret: secret(),
    /** The main one of his vehicles' plates. */
    car_number: text().notNull().default(''),
    insure_expire: time(),
    /** Days before that date on which to remind. */
    insure_remind: integer().notNull().default(30),
    /** What he types before a card of his pays. */
    password_hash: text().notNull().default(''),
    /** 1 off, 2 on. */
    password_open: integer().notNull().default(1),
    is_autograph: integer().notNull().default(1),
    level_id: ref().references(() => levels.id),
    /** When the grade ends, null for never. */
    level_finishtime: time(),
    /** What gave him his grade, and those before: each holds again once the later ones are taken back. */
    grades: jsonb().$type<Grade[]>().notNull().default([]),
    parent_id: ref().references((): AnyPgColumn => users.id),
    /** Stored value; it may be overdrawn. */
    money: quantity(),
    /** All stored value that he ever got. */
    total: money(),
    /** Until when the stored value is good, null for ever. */
    valid_date: time(),
    money_reward: money(),
    total_reward: money(),
    integral: count(),
    total_integral: count(),
    arrears: money(),
    consume: money(),
    /** When he last consumed. */
    dissipate_date: time(),
    /** Sales and top-ups of count cards. */
    users_card_number: count(),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [
    uniqueIndex()
      .on(t.store_id, t.mobile)
      .where(sql`deleted_at is null and mobile <> ''`),
    index()
      .on(t.store_id, t.id)
      .where(sql`deleted_at is null`),
    index().on(t.store_id, t.dissipate_date),
    index().on(t.store_id, t.created_at),
    index()
      .on(t.parent_id)
      .where(sql`parent_id is not null`),
    index()
      .on(t.store_id)
      .where(sql`arrears > 0`),
    index()
      .on(t.store_id, t.money)
      .where(sql`deleted_at is null and money <> 0`),
    neverNegative(t.total, t.money_reward, t.total_reward, t.integral, t.total_integral, t.arrears, t.consume),
  ],
)

/** What members are found by: a table of its own, since their figures change with every bill. */
export const users_search = pgTable(
  'users_search',
  {
    users_id: ref()
      .primaryKey()
      .references(() => users.id, { onDelete: 'cascade' }),
    words: text().notNull(),
    search: searchable(),
  },
  t => [index().using('gin', t.search)],
)

/** The cards that members hold. Counts bought singly share one card, and so do all sales of stored value. */
export const users_card = pgTable(
  'users_card',
  {
    id: id(),
    store_id: storeId(),
    users_id: ref()
      .notNull()
      .references(() => users.id),
    card_id: ref()
      .notNull()
      .references(() => card_types.id),
    card_type: integer().$type<CardKind>().notNull(),
    /** What is left on all its items together. */
    surplus_number: count(),
    use_money: money(),
    price: money(),
    duration_type: integer().$type<GradeTerm>().notNull().default(GradeTerm.forever),
    end_time: time(),
    /** Since when its days do not run. */
    suspend_time: time(),
    level_id: ref().references(() => levels.id),
    /** The card type as it was when sold. */
    card: jsonb().$type<Partial<SoldCard>>().notNull().default({}),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [
    index().on(t.users_id),
    uniqueIndex('users_card_shared')
      .on(t.users_id, t.card_type)
      .where(sql`card_type in (1, 2)`),
    check('counts_share_a_card', sql`card_type <> 1 or card_id = 1`),
    neverNegative(t.surplus_number, t.use_money, t.price),
  ],
)

export const users_card_product = pgTable(
  'users_card_product',
  {
    id: id(),
    store_id: storeId(),
    users_card_id: ref()
      .notNull()
      .references(() => users_card.id),
    product_id: ref()
      .notNull()
      .references(() => product.id),
    number: count(),
    number_type: integer().$type<CountLimit>().notNull().default(CountLimit.counted),
    /** Taken off the card after it was used up; counts bought later show it again. */
    hidden: flag(),
    created_at: createdAt(),
  },
  t => [uniqueIndex().on(t.users_card_id, t.product_id), neverNegative(t.number)],
)

/** What is left of each credit of counts, stored value, points or reward money, and what it cost the customer. */
export const lots = pgTable(
  'lots',
  {
    id: id(),
    store_id: storeId(),
    users_id: ref()
      .notNull()
      .references(() => users.id),
    users_card_id: ref().references(() => users_card.id),
    users_card_product_id: ref().references(() => users_card_product.id),
    member_log_id: ref()
      .notNull()
      .references(() => member_log.id),
    field: text().$type<Field>().notNull(),
    qty: quantity(),
    left: quantity(),
    /** What one count, or one yuan of stored value, cost; gifts cost nothing. */
    unit_paid: numeric({ precision: 24, scale: 12 }).notNull().default('0'),
    expire_time: time(),
    created_at: createdAt(),
  },
  t => [
    index()
      .on(t.users_id, t.field)
      .where(sql`"left" > 0`),
    index().on(t.member_log_id),
    index()
      .on(t.expire_time)
      .where(sql`"left" > 0`),
    check('lots_left', sql`${t.left} between 0 and ${t.qty}`),
  ],
)

/** Every change of a member's figures. Rows are only added; a refund marks those that it undid. */
export const member_log = pgTable(
  'member_log',
  {
    id: id(),
    store_id: storeId(),
    users_id: ref()
      .notNull()
      .references(() => users.id),
    users_card_id: ref().references(() => users_card.id),
    users_card_product_id: ref().references(() => users_card_product.id),
    record_id: ref().references(() => records.id),
    admin_id: ref().references(() => admin.id),
    field: text().$type<Field>().notNull(),
    type: count(),
    type_name: text().notNull(),
    /** What it was about, where no item tells: a grade. */
    detail: text().notNull().default(''),
    remark: text().notNull().default(''),
    before: quantity(),
    value: quantity(),
    after: quantity(),
    /** The member through whom he got it: he had brought him, or whoever brought him. */
    from_id: ref().references(() => users.id),
    /** What a debit took from which lots, or what stands in for those that have been taken back since. */
    lots: jsonb().$type<{ id: number; qty: string }[]>().notNull().default([]),
    expire_time: time(),
    refund: flag(),
    created_at: createdAt(),
  },
  t => [
    index().on(t.users_id, t.field, t.id),
    index().on(t.store_id, t.field, t.created_at),
    index().on(t.record_id),
    index()
      .on(t.from_id)
      .where(sql`from_id is not null`),
    check('member_log_adds_up', sql`${t.after} = ${t.before} + ${t.value} or ${t.after} = ${sql.raw(String(unlimited))}`),
  ],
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
    admin_id: ref().references(() => admin.id),
    /** The bill that it was spent on, and what it took off. */
    record_id: ref().references(() => records.id),
    discount: money(),
    created_at: createdAt(),
    /** Taken back with the sale that gave it. */
    deleted_at: time(),
  },
  t => [
    index().on(t.users_id),
    index().on(t.source, t.source_id),
    index('users_coupon_used')
      .on(t.source, t.source_id)
      .where(sql`used_at is not null`),
    index().on(t.record_id),
    check('users_coupon_spent', sql`${t.record_id} is null or ${t.used_at} is not null`),
    neverNegative(t.discount),
  ],
)

/** Grades of members. Rates are times ten: 90 is 10 % off. */
export const levels = pgTable(
  'levels',
  {
    id: id(),
    store_id: storeId(),
    name: text().notNull(),
    goods_radio: integer().notNull().default(100),
    service_radio: integer().notNull().default(100),
    /** For amounts that are typed. */
    zd_radio: integer().notNull().default(100),
    /** 1: it does not count where the bill is paid without a card. */
    zk_switch: flag(),
    /** Whether members rise to it by what they consume. */
    self_advance: flag(),
    money: money(),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [
    index().on(t.store_id),
    check(
      'levels_rates',
      sql`least(${t.goods_radio}, ${t.service_radio}, ${t.zd_radio}) >= 0 and greatest(${t.goods_radio}, ${t.service_radio}, ${t.zd_radio}) <= 100`,
    ),
  ],
)

/** Items for which a grade has a rate or a price of its own. */
export const level_items = pgTable(
  'level_items',
  {
    id: id(),
    store_id: storeId(),
    level_id: ref()
      .notNull()
      .references(() => levels.id),
    product_id: ref()
      .notNull()
      .references(() => product.id),
    type: integer().$type<OwnPriceKind>().notNull(),
    radio: integer(),
    price: numeric({ precision: 12, scale: 2 }),
    created_at: createdAt(),
  },
  t => [
    uniqueIndex().on(t.level_id, t.product_id),
    check('level_items_value', sql`case ${t.type} when 0 then ${t.radio} between 0 and 100 else ${t.price} >= 0 end is true`),
  ],
)

/** Fields that a store added to its members (`type` 1), car orders (2) or vehicles (3). */
export const users_field = pgTable(
  'users_field',
  { id: id(), store_id: storeId(), name: text().notNull(), type: integer().notNull(), created_at: createdAt() },
  t => [index().on(t.store_id, t.type)],
)

export const users_field_value = pgTable(
  'users_field_value',
  {
    field_id: ref()
      .notNull()
      .references(() => users_field.id, { onDelete: 'cascade' }),
    /** The member, car order or vehicle, by the field's type. */
    owner_id: ref().notNull(),
    value: text().notNull(),
  },
  t => [primaryKey({ columns: [t.owner_id, t.field_id] }), index().on(t.field_id)],
)

export const users_cars = pgTable(
  'users_cars',
  {
    id: id(),
    store_id: storeId(),
    users_id: ref()
      .notNull()
      .references(() => users.id),
    license: text().notNull(),
    model: text().notNull().default(''),
    vin: text().notNull().default(''),
    vin_image: text().notNull().default(''),
    engine_no: text().notNull().default(''),
    /** Ends of the compulsory and the commercial insurance, and the next inspection. */
    jiaoqiangxian: date(),
    shangyexian: date(),
    nianjian: date(),
    images: jsonb().$type<string[]>().notNull().default([]),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.users_id)],
)

/** Reminders of members, each raised once. */
export const users_warning = pgTable(
  'users_warning',
  {
    id: id(),
    store_id: storeId(),
    users_id: ref()
      .notNull()
      .references(() => users.id),
    /** 1 return visit, 2 next service, 3 birthday, 4 insurance, 6 maintenance, 8 compulsory and 9 commercial insurance of a vehicle, 10 its inspection. */
    type: integer().$type<ReminderKind>().notNull(),
    /** The vehicle or service that it is about, 0 for the member himself. */
    source_id: ref().notNull().default(0),
    product_id: ref().references(() => product.id),
    /** The vehicle that had the last service, 0 for none. */
    car_id: ref().notNull().default(0),
    /** The card that paid for the last service. */
    users_card_id: ref().references(() => users_card.id),
    warning_time: time().notNull(),
    /** What was noted when it was handled. */
    remark: text().notNull().default(''),
    done_at: time(),
    created_at: createdAt(),
    /** Cleared: it is kept so that it is not raised again. */
    deleted_at: time(),
  },
  t => [
    uniqueIndex().on(t.users_id, t.type, t.source_id, t.car_id, t.warning_time),
    index()
      .on(t.store_id)
      .where(sql`done_at is null and deleted_at is null`),
  ],
)

/** What the staff noted about a member. */
export const users_track = pgTable(
  'users_track',
  {
    id: id(),
    store_id: storeId(),
    users_id: ref()
      .notNull()
      .references(() => users.id),
    admin_id: ref().references(() => admin.id),
    content: text().notNull(),
    images: jsonb().$type<string[]>().notNull().default([]),
    created_at: createdAt(),
  },
  t => [index().on(t.users_id)],
)

/** Goods that a member left in a store. They are his: the store's stock does not know them. */
export const deposit = pgTable(
  'deposit',
  {
    store_id: storeId(),
    users_id: ref()
      .notNull()
      .references(() => users.id),
    product_id: ref()
      .notNull()
      .references(() => product.id),
    number: quantity(),
  },
  t => [primaryKey({ columns: [t.users_id, t.product_id, t.store_id] }), neverNegative(t.number)],
)

export const deposit_log = pgTable(
  'deposit_log',
  {
    id: id(),
    store_id: storeId(),
    users_id: ref()
      .notNull()
      .references(() => users.id),
    product_id: ref()
      .notNull()
      .references(() => product.id),
    admin_id: ref().references(() => admin.id),
    /** 1 left, 2 taken out. */
    type: integer().notNull(),
    number: quantity(),
    remark: text().notNull().default(''),
    created_at: createdAt(),
  },
  t => [index().on(t.users_id, t.id), check('deposit_log_number', sql`${t.number} > 0`)],
)

/** What members tell their store. */
export const suggestion = pgTable(
  'suggestion',
  {
    id: id(),
    store_id: storeId(),
    users_id: ref()
      .notNull()
      .references(() => users.id),
    content: text().notNull(),
    /** Addresses of pictures, joined by ",". */
    img: text().notNull().default(''),
    /** 1 open, 2 settled. */
    status: integer().notNull().default(1),
    remark: text().notNull().default(''),
    created_at: createdAt(),
  },
  t => [index().on(t.store_id, t.status, t.id)],
)
