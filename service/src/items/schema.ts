import { index, integer, jsonb, numeric, pgTable, text } from 'drizzle-orm/pg-core'
import { count, createdAt, id, money, neverNegative, ref, storeId, time } from '../platform/columns'

/** What the store sells, one row for each specification: rows of one item share their uuid. */
export const product = pgTable(
  'product',
  {
    id: id(),
    store_id: storeId(),
    uuid: text().notNull(),
    /** 1 goods, 2 service. */
    type: integer().notNull(),
    name: text().notNull(),
    images: jsonb().$type<string[]>().notNull().default([]),
    attr_name: text().notNull().default(''),
    attr_title: text().notNull().default(''),
    bar_code: text().notNull().default(''),
    /** Points that it costs, 0 when it is not to be had for points. */
    integral: count(),
    price: money(),
    cost: money(),
    /** What every member pays, null for no such price. */
    vip_price: numeric({ precision: 12, scale: 2 }),
    label_group_id: ref().references(() => label_group.id),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.store_id, t.uuid), index().on(t.store_id, t.bar_code), neverNegative(t.integral, t.price, t.cost, t.vip_price)],
)

export const label_group = pgTable(
  'label_group',
  { id: id(), store_id: storeId(), name: text().notNull(), created_at: createdAt(), deleted_at: time() },
  t => [index().on(t.store_id)],
)

/** What can be added to an item, for its price. */
export const labels = pgTable(
  'labels',
  {
    id: id(),
    store_id: storeId(),
    label_group_id: ref().notNull().references(() => label_group.id),
    title: text().notNull(),
    name: text().notNull(),
    price: money(),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.label_group_id), neverNegative(t.price)],
)
