import type { Serving } from '@velmora/contract/rooms/orders'
import type { Id, Money } from '@velmora/contract/wire'
import { getTableColumns, sql } from 'drizzle-orm'
import { check, index, integer, jsonb, pgTable, text, uniqueIndex, type AnyPgColumn } from 'drizzle-orm/pg-core'
import type { Asked } from '../items/schema'
import { users } from '../members/schema'
import { count, createdAt, flag, id, money, neverNegative, ref, secret, storeId, time } from '../platform/database/columns'
import { staff } from '../staff/schema'

/** What time costs. */
export const price_config = pgTable(
  'price_config',
  {
    id: id(),
    store_id: storeId(),
    /** 1 for hand cards, 0 for rooms. */
    hand: flag(),
    name: text().notNull(),
    minutes: integer().notNull(),
    price: money(),
    unit_minute: flag(1),
    add_minutes: count(),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.store_id), neverNegative(t.price, t.add_minutes), check('price_config_unit', sql`${t.minutes} > 0`)],
)

const { store_id: _, hand: __, created_at: ___, deleted_at: ____, ...rule } = getTableColumns(price_config)

/** One of these rules, to be joined to what names it. */
export const ruleColumns = rule

const timing = () => ({
  duration: flag(),
  duration_type: flag(),
  hour: count(),
  minute: count(),
  price_config_id: ref().references(() => price_config.id),
})

export const room_area = pgTable(
  'room_area',
  { id: id(), store_id: storeId(), name: text().notNull(), sort: count(), created_at: createdAt(), deleted_at: time() },
  t => [index().on(t.store_id)],
)

export const room = pgTable(
  'room',
  {
    id: id(),
    store_id: storeId(),
    area_id: ref().references(() => room_area.id),
    name: text().notNull(),
    sort: count(),
    /** 1 in service, 2 not. */
    status: integer().$type<1 | 2>().notNull().default(1),
    secret: secret(),
    ...timing(),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.store_id)],
)

export const hand_card = pgTable(
  'hand_card',
  { id: id(), store_id: storeId(), number: text().notNull(), ...timing(), created_at: createdAt(), deleted_at: time() },
  t => [
    uniqueIndex()
      .on(t.store_id, t.number)
      .where(sql`deleted_at is null`),
  ],
)

/** What a guest, or several in as many rooms, will pay. */
export const room_bill = pgTable(
  'room_bill',
  {
    id: id(),
    store_id: storeId(),
    users_id: ref().references(() => users.id),
    remark: text().notNull().default(''),
    created_at: createdAt(),
  },
  t => [index().on(t.store_id, t.id)],
)

export interface StoredLine {
  product_id: Id
  number: number
  /** Ids of labels. */
  addons: Id[]
  /** `money`: what was typed for somebody on the bill. */
  staffs: (Serving & { money?: Money })[]
  /** What the catalogue asked when it was ordered. */
  asked?: Asked
  /** What the bill asked for a unit instead of the catalogue's price. */
  price?: Money
  /** What the guest paid for a unit when he ordered it, and his order. */
  paid?: Money
  guest?: Id
}

export interface Technician extends Serving {
  products: StoredLine[]
}

/** What runs on a room or a hand card, until `ended_at`. */
export const room_order = pgTable(
  'room_order',
  {
    id: id(),
    store_id: storeId(),
    room_id: ref().references(() => room.id),
    bill_id: ref().references(() => room_bill.id),
    hand_card_id: ref().references(() => hand_card.id),
    /** The room's order with which a hand card is settled. */
    with_id: ref().references((): AnyPgColumn => room_order.id),
    start_time: time().notNull(),
    /** Since when it is paused, and the seconds of earlier pauses. */
    suspend_time: time(),
    suspended: count(),
    /** What the rooms before this one cost, and the seconds that this has paid. */
    charged: money(),
    charged_seconds: count(),
    lines: jsonb().$type<StoredLine[]>().notNull().default([]),
    technicians: jsonb().$type<Technician[]>().notNull().default([]),
    revision: integer().notNull().default(1),
    created_at: createdAt(),
    ended_at: time(),
  },
  t => [
    // Nobody opens twice what has an order.
    uniqueIndex()
      .on(t.room_id)
      .where(sql`ended_at is null`),
    uniqueIndex()
      .on(t.hand_card_id)
      .where(sql`ended_at is null`),
    index()
      .on(t.store_id)
      .where(sql`ended_at is null`),
    index().on(t.bill_id),
    index()
      .on(t.with_id)
      .where(sql`with_id is not null`),
  ],
)

/** Whose turn it is, and who is busy: on an order, or kept for one by a phone. */
export const staff_turn = pgTable(
  'staff_turn',
  {
    staff_id: ref()
      .primaryKey()
      .references(() => staff.id),
    store_id: storeId(),
    /** Smaller ones are next. */
    sort_num: count(),
    order_id: ref().references(() => room_order.id),
    /** The second of that order's clock from which his services there count. */
    since: integer().notNull().default(0),
    /** Until when he is kept, and by which sign-in. */
    until: time(),
    kept_by: text().notNull().default(''),
  },
  t => [index().on(t.store_id)],
)

/** What guests order by a room's code and pay at once. */
export const guest_order = pgTable(
  'guest_order',
  {
    id: id(),
    store_id: storeId(),
    order_id: ref()
      .notNull()
      .references(() => room_order.id),
    lines: jsonb().$type<StoredLine[]>().notNull(),
    money: money(),
    created_at: createdAt(),
  },
  t => [index().on(t.order_id)],
)
