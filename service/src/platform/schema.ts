import type { Flag } from '@velmora/contract/wire'
import { sql } from 'drizzle-orm'
import { index, integer, jsonb, numeric, pgTable, primaryKey, text, uniqueIndex } from 'drizzle-orm/pg-core'
import { createdAt, flag, id, ref, time } from './database/columns'

export const store = pgTable(
  'store',
  {
    id: id(),
    /** The head store of the chain, null for the head store itself. */
    parent_id: ref(),
    nickname: text().notNull().default(''),
    /** The four figures by which a chain tells its stores apart. */
    number: text().notNull().default(''),
    industry_id: integer().notNull().default(0),
    mobile: text().notNull().default(''),
    avatar: text().notNull().default(''),
    contacts: text().notNull().default(''),
    contacts_mobile: text().notNull().default(''),
    region: text().notNull().default(''),
    address: text().notNull().default(''),
    navigation_address: text().notNull().default(''),
    /** Opening hours as "HH:mm". */
    work_start: text().notNull().default(''),
    work_end: text().notNull().default(''),
    /** Where the member list is mailed. */
    email: text().notNull().default(''),
    /** Guests who order by a room's code pay at once. */
    qrcode_order_pay: flag().$type<Flag>(),
    /** SMS to members, 1 on, 2 off: when chosen ones get coupons, and after each purchase. */
    sms_send2: integer().$type<1 | 2>().notNull().default(2),
    consume_sms_notify: integer().$type<1 | 2>().notNull().default(2),
    /** What members show those whom they invite. */
    share_image: text().notNull().default(''),
    /** The reseller who brought the store. */
    supplier_id: integer().notNull().default(0),
    /** What the store shares with the other stores of its chain. */
    users_switch: flag(1),
    product_switch: flag(1),
    card_switch: flag(1),
    commission_switch: flag(1),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.parent_id)],
)

/** Everybody who signs in: a store's administrator and its operators. */
export const admin = pgTable(
  'admin',
  {
    id: id(),
    store_id: ref()
      .notNull()
      .references(() => store.id),
    username: text().notNull(),
    mobile: text().notNull().default(''),
    name: text().notNull().default(''),
    password_hash: text().notNull(),
    is_admin: flag(),
    /** 1 enabled, 2 disabled. */
    status: integer().notNull().default(1),
    /** Ids of the granted menu nodes. */
    menus: jsonb().$type<string[]>().notNull().default([]),
    staff_id: ref(),
    /** From where it was last open. */
    last_line: text().notNull().default(''),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [
    uniqueIndex()
      .on(t.username)
      .where(sql`deleted_at is null`),
    uniqueIndex()
      .on(t.mobile)
      .where(sql`deleted_at is null and mobile <> ''`),
    index().on(t.store_id),
  ],
)

export const session = pgTable(
  'session',
  {
    token_hash: text().primaryKey(),
    admin_id: ref()
      .notNull()
      .references(() => admin.id),
    seen_at: time().notNull(),
    /** Members whose deduction password was accepted during this sign-in. */
    passed: jsonb().$type<number[]>().notNull().default([]),
    /** When it last proved its password. */
    confirmed_at: time(),
    created_at: createdAt(),
  },
  t => [index().on(t.admin_id)],
)

/** A store's settings, by key. */
export const settings = pgTable(
  'settings',
  { store_id: ref().notNull(), key: text().notNull(), value: jsonb().$type<Record<string, unknown>>().notNull() },
  t => [primaryKey({ columns: [t.store_id, t.key] })],
)

/** What was booked by an opened form, whose posts may come again: one of them counts. */
export const request_keys = pgTable(
  'request_keys',
  {
    store_id: ref().notNull(),
    admin_id: ref().notNull(),
    /** Digests of the key, and of what was posted with it: nothing where the form gave the key back before anything was booked. */
    key: text().notNull(),
    body: text(),
    /** By which its user knows it again. */
    money: numeric({ precision: 12, scale: 2 }),
    /** None while the post is under way. */
    reply: jsonb(),
    created_at: createdAt(),
  },
  t => [primaryKey({ columns: [t.admin_id, t.key] })],
)

/** Pictures that stores keep: each is a file of this name. */
export const upload = pgTable(
  'upload',
  {
    name: text().primaryKey(),
    store_id: ref().notNull(),
    admin_id: ref().notNull(),
    bytes: integer().notNull(),
    created_at: createdAt(),
    /** Since when the store is empty or gone. */
    deleted_at: time(),
  },
  t => [
    index().on(t.store_id),
    index().on(t.admin_id, t.created_at),
    index()
      .on(t.deleted_at)
      .where(sql`deleted_at is not null`),
  ],
)

/** How often somebody tried something that is limited. */
export const attempts = pgTable('attempts', {
  key: text().primaryKey(),
  count: integer().notNull(),
  until: time().notNull(),
})

/** When each scheduled job ran last, and when one that failed is tried again. */
export const schedule = pgTable('schedule', { name: text().primaryKey(), ran_at: time().notNull(), retry_at: time() })

/** Picture riddles that wait for their answer. */
export const captcha = pgTable('captcha', { key: text().primaryKey(), answer: text().notNull(), expires_at: time().notNull() })
