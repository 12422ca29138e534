import type { GarmentAddon, LaundryOrderStatus } from '@velmora/contract/laundry/orders'
import type { LaundrySettingType } from '@velmora/contract/laundry/settings'
import { sql } from 'drizzle-orm'
import { check, index, integer, jsonb, numeric, pgTable, primaryKey, text, uniqueIndex } from 'drizzle-orm/pg-core'
import { product, product_class } from '../items/schema'
import { users } from '../members/schema'
import { count, createdAt, flag, id, money, neverNegative, ref, storeId, time } from '../platform/database/columns'
import { admin } from '../platform/schema'

/** The words for garments, and what is offered on top of the washing. */
export const clothes_param = pgTable(
  'clothes_param',
  {
    id: id(),
    store_id: storeId(),
    type: integer().$type<LaundrySettingType>().notNull(),
    name: text().notNull(),
    code: text().notNull().default(''),
    image: text().notNull().default(''),
    /** Of add-ons only. */
    no: text().notNull().default(''),
    price: money(),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.store_id, t.type, t.id), neverNegative(t.price)],
)

/** What racks are grouped by. */
export const clothes_place = pgTable(
  'clothes_place',
  { id: id(), store_id: storeId(), name: text().notNull(), created_at: createdAt(), deleted_at: time() },
  t => [index().on(t.store_id)],
)

export const clothes_stand = pgTable(
  'clothes_stand',
  {
    id: id(),
    store_id: storeId(),
    class_id: ref()
      .notNull()
      .references(() => clothes_place.id),
    name: text().notNull(),
    /** The first and the last hanger. */
    start: integer().notNull(),
    end: integer().notNull(),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.store_id, t.class_id), check('clothes_stand_range', sql`"end" between ${t.start} and ${t.start} + 9999`)],
)

/** One row a hanger: garments name it, whatever becomes of the rack's range. */
export const clothes_hanger = pgTable(
  'clothes_hanger',
  {
    id: id(),
    stand_id: ref()
      .notNull()
      .references(() => clothes_stand.id),
    number: integer().notNull(),
  },
  t => [uniqueIndex().on(t.stand_id, t.number)],
)

/** On which racks the garments of a category hang. */
export const clothes_assignment = pgTable(
  'clothes_assignment',
  {
    store_id: storeId(),
    product_class_id: ref()
      .notNull()
      .references(() => product_class.id),
    stand_class_id: ref()
      .notNull()
      .references(() => clothes_place.id),
  },
  t => [primaryKey({ columns: [t.store_id, t.product_class_id] })],
)

export const clothes_order = pgTable(
  'clothes_order',
  {
    id: id(),
    store_id: storeId(),
    /** None: somebody who is no member. */
    users_id: ref().references(() => users.id),
    admin_id: ref().references(() => admin.id),
    old_price: money(),
    real_price: money(),
    payment_status: flag(),
    status: integer().$type<LaundryOrderStatus>().notNull().default(1),
    clothes_count: count(),
    took_number: count(),
    created_at: createdAt(),
  },
  t => [
    index().on(t.store_id, t.status, t.id),
    index().on(t.users_id),
    neverNegative(t.old_price, t.real_price),
    check('clothes_order_taken', sql`${t.took_number} <= ${t.clothes_count}`),
  ],
)

export const clothes_garment = pgTable(
  'clothes_garment',
  {
    id: id(),
    store_id: storeId(),
    order_id: ref()
      .notNull()
      .references(() => clothes_order.id),
    product_id: ref()
      .notNull()
      .references(() => product.id),
    product_name: text().notNull(),
    attr_name: text().notNull().default(''),
    images: text().notNull().default(''),
    old_price: money(),
    /** Without the add-ons. */
    price: money(),
    /** What is due where no card pays; none: the price was typed, and no card lowers it. */
    agreed: numeric({ precision: 12, scale: 2 }),
    addons: jsonb().$type<GarmentAddon[]>().notNull().default([]),
    brand: text().notNull().default(''),
    color: text().notNull().default(''),
    size: text().notNull().default(''),
    damage: text().notNull().default(''),
    damageimage: text().notNull().default(''),
    result: text().notNull().default(''),
    demand: text().notNull().default(''),
    attach: text().notNull().default(''),
    remark: text().notNull().default(''),
    hanger_id: ref().references(() => clothes_hanger.id),
    /** 2: handed back. */
    status: integer().$type<0 | 2>().notNull().default(0),
  },
  t => [
    index().on(t.order_id, t.id),
    // A hanger holds one garment.
    uniqueIndex()
      .on(t.hanger_id)
      .where(sql`status = 0`),
    neverNegative(t.old_price, t.price),
  ],
)
