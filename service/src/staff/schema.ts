import type { AchievementType, AttendanceStatus, CommissionScene, CommissionScope, LadderKind } from '@velmora/contract/codes'
import type { AttendanceSetting } from '@velmora/contract/staff/attendance'
import { sql } from 'drizzle-orm'
import { check, date, index, integer, jsonb, numeric, pgTable, text, uniqueIndex } from 'drizzle-orm/pg-core'
import { product } from '../items/schema'
import { createdAt, flag, id, money, neverNegative, quantity, ref, secret, storeId, time } from '../platform/database/columns'
import { admin } from '../platform/schema'
import { records } from '../sales/schema'

/** Rates that were agreed before there were commission rules: kept on record, no longer reckoned with. */
const oldRates = () => ({
  goods_commission: text().notNull().default(''),
  card_commission: text().notNull().default(''),
  service_commission: text().notNull().default(''),
})

export const job = pgTable(
  'job',
  {
    id: id(),
    store_id: storeId(),
    name: text().notNull(),
    ...oldRates(),
    /** 2 when one rate held for everything, 1 when not. */
    all_open: integer().notNull().default(1),
    all_goods_commission: text().notNull().default(''),
    all_card_commission: text().notNull().default(''),
    all_service_commission: text().notNull().default(''),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.store_id)],
)

export const staff = pgTable(
  'staff',
  {
    id: id(),
    store_id: storeId(),
    job_id: ref().references(() => job.id),
    name: text().notNull(),
    avatar: text().notNull().default(''),
    mobile: text().notNull().default(''),
    /** 1 a man, 2 a woman, 0 not said. */
    gender: integer().notNull().default(0),
    job_number: text().notNull().default(''),
    /** What he earns each month before commission. */
    salary: numeric({ precision: 12, scale: 2 }),
    entry_date: date(),
    birthday_date: date(),
    /** Pictures of his identity card. */
    id_back: text().notNull().default(''),
    id_front: text().notNull().default(''),
    /** What customers may read of him, and what only the shop may. */
    synopsis: text().notNull().default(''),
    remarks: text().notNull().default(''),
    ...oldRates(),
    /** 2 when he had rates of his own, 1 when not. */
    alone_commission: integer().notNull().default(1),
    /** Whether customers may book him. */
    is_subscribe: flag(1),
    /** 1 for every service that can be booked; else those of `staff_product`. */
    subscribe_all_product: flag(1),
    /** Whether he clocks in, and for which shift: 1 early or only, 2 middle, 3 evening, 0 any. */
    is_attendance: flag(),
    work_type: integer().notNull().default(0),
    /** His own account outside, once he has scanned his code. */
    openid: text().notNull().default(''),
    secret: secret(),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.store_id)],
)

const ofStaff = () =>
  ref()
    .notNull()
    .references(() => staff.id)

/** One day of one employee. */
export const attendance = pgTable(
  'attendance',
  {
    id: id(),
    store_id: storeId(),
    staff_id: ofStaff(),
    day: date().notNull(),
    /** The shift and the rules of that day; none while he need not clock in. */
    start_at: time(),
    end_at: time(),
    rules: jsonb().$type<AttendanceSetting>(),
    /** 0 waiting, 1 as it should be, 2 late or early, 3 on leave, 4 absent. */
    status_start: integer().$type<AttendanceStatus>().notNull(),
    status_end: integer().$type<AttendanceStatus>().notNull(),
    work_start: time(),
    work_end: time(),
    /** Pictures taken in the shop. */
    clock_in_start: jsonb().$type<string[]>().notNull().default([]),
    clock_in_end: jsonb().$type<string[]>().notNull().default([]),
    remark: text().notNull().default(''),
    /** Who corrected the day last, or gave leave. */
    admin_id: ref().references(() => admin.id),
    created_at: createdAt(),
  },
  t => [
    uniqueIndex().on(t.staff_id, t.day),
    index()
      .on(t.end_at)
      .where(sql`status_start = 0 or status_end = 0`),
    check('attendance_status', sql`${t.status_start} between 0 and 4 and ${t.status_end} between 0 and 4`),
  ],
)

/** Rewards and penalties. */
export const staff_prize = pgTable(
  'staff_prize',
  {
    id: id(),
    store_id: storeId(),
    staff_id: ofStaff(),
    /** 1 a reward, 2 a penalty. */
    status: integer().$type<1 | 2>().notNull(),
    money: money(),
    remark: text().notNull().default(''),
    admin_id: ref().references(() => admin.id),
    created_at: createdAt(),
  },
  t => [index().on(t.staff_id, t.created_at), check('staff_prize_status', sql`${t.status} in (1, 2)`), neverNegative(t.money)],
)

/** What was paid for a month. */
export const staff_month = pgTable(
  'staff_month',
  {
    id: id(),
    store_id: storeId(),
    staff_id: ofStaff(),
    /** "2027-01" */
    month: text().notNull(),
    salary: money(),
    /** Commissions: cards, services, goods, typed amounts. */
    selling_cards: money(),
    service: money(),
    commodity: money(),
    all_zd: money(),
    /** What was achieved with the first three. */
    all_selling_cards: money(),
    all_service: money(),
    all_commodity: money(),
    prize_add: money(),
    prize_reduce: money(),
    other_add: money(),
    other_reduce: money(),
    remark: text().notNull().default(''),
    total: money(),
    /** How much the commissions of the months settled before this one was had changed by then. The next sheet makes up for what came later. */
    changed_before: money(),
    /** Who saved it last. */
    admin_id: ref().references(() => admin.id),
    created_at: createdAt(),
  },
  t => [uniqueIndex().on(t.staff_id, t.month)],
)

/** What each employee earned with a bill. */
export const commission = pgTable(
  'commission',
  {
    id: id(),
    store_id: storeId(),
    record_id: ref()
      .notNull()
      .references(() => records.id),
    staff_id: ofStaff(),
    /** None: the whole bill. */
    product_id: ref().references(() => product.id),
    scene: integer().$type<CommissionScene>().notNull(),
    achievement_type: integer().$type<AchievementType>().notNull(),
    is_zd: flag(),
    self: flag(),
    number: quantity(),
    money: money(),
    achievement: money(),
    created_at: createdAt(),
  },
  t => [
    index().on(t.staff_id, t.created_at),
    index().on(t.store_id, t.created_at),
    index().on(t.record_id),
    neverNegative(t.money, t.achievement),
  ],
)

/** How selling or serving one thing is rewarded. */
export const commission_rule = pgTable(
  'commission_rule',
  {
    id: id(),
    store_id: storeId(),
    type_data: integer().$type<CommissionScope>().notNull(),
    /** The item or card type, 0 where there is none. */
    target_id: ref().notNull().default(0),
    /** 1 each employee earns all of it, 2 divided among them. */
    compute_mode: integer().notNull().default(1),
    /** 1: ratios apply to what is left after the cost. */
    deduct_data: flag(),
    /** The cost in percent of the price, null for the item's own cost. */
    cost_ratio: numeric({ precision: 5, scale: 2 }),
    created_at: createdAt(),
  },
  t => [
    uniqueIndex().on(t.store_id, t.type_data, t.target_id),
    check('commission_rule_cost', sql`${t.cost_ratio} > 0 and ${t.cost_ratio} <= 100`),
  ],
)

const kind = () => integer().notNull().default(1)

/**
 * A rule's rewards for one job. `type` 1: `radio` percent, 2: `money`.
 * `zd_` comes on top when the customer asked for the employee, `self_` when he worked alone; the `fkk_` set is for cash.
 */
export const commission_rule_job = pgTable(
  'commission_rule_job',
  {
    id: id(),
    rule_id: ref()
      .notNull()
      .references(() => commission_rule.id, { onDelete: 'cascade' }),
    job_id: ref()
      .notNull()
      .references(() => job.id),
    type: kind(),
    radio: money(),
    money: money(),
    zd_type: kind(),
    zd_radio: money(),
    zd_money: money(),
    self_type: kind(),
    self_radio: money(),
    self_money: money(),
    fkk_type: kind(),
    fkk_radio: money(),
    fkk_money: money(),
    fkk_zd_type: kind(),
    fkk_zd_radio: money(),
    fkk_zd_money: money(),
    fkk_self_type: kind(),
    fkk_self_radio: money(),
    fkk_self_money: money(),
  },
  t => [uniqueIndex().on(t.rule_id, t.job_id), neverNegative(t.radio, t.money, t.zd_radio, t.zd_money, t.self_radio, t.self_money)],
)

/** A stage of achievement that raises the commission while a month's achievement lies in it. */
export const ladder = pgTable(
  'ladder',
  {
    id: id(),
    store_id: storeId(),
    /** 1 all achievement counts, 2 that of its kind. */
    ladder_type: integer().$type<1 | 2>().notNull(),
    type: integer().$type<LadderKind>().notNull(),
    start: money(),
    end: money(),
    radio: money(),
    created_at: createdAt(),
  },
  t => [index().on(t.store_id), neverNegative(t.start, t.radio), check('ladder_stage', sql`${t.end} > ${t.start}`)],
)
