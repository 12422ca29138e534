import type { CountLimit, ProductKind } from '@velmora/contract/codes'
import type { JobCommissionRow } from '@velmora/contract/items/products'
import type { Flag } from '@velmora/contract/wire'
import { sql } from 'drizzle-orm'
import { index, integer, jsonb, numeric, pgTable, text, type PgColumn } from 'drizzle-orm/pg-core'
import { count, createdAt, flag, id, money, neverNegative, ref, storeId, time } from '../platform/database/columns'
import { contains, searchable } from '../platform/database/search'

/** The categories by which items are listed. */
export const product_class = pgTable(
  'product_class',
  {
    id: id(),
    store_id: storeId(),
    type: integer().$type<ProductKind>().notNull(),
    name: text().notNull(),
    /** Smaller ones come first. */
    sort: count(),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.store_id, t.sort, t.id)],
)

/** What goods are counted in. */
export const product_unit = pgTable(
  'product_unit',
  {
    id: id(),
    store_id: storeId(),
    name: text().notNull(),
    /** Null for both. */
    type: integer().$type<ProductKind>(),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.store_id)],
)

/**
 * What the store sells, one row for each specification. Rows of one item share their uuid and whatever belongs to the
 * item as a whole. A specification that is given up is deleted like an item: cards and bills still name it.
 */
export const product = pgTable(
  'product',
  {
    id: id(),
    store_id: storeId(),
    uuid: text().notNull(),

    // of the specification
    /** Its values, joined by "-". */
    attr_name: text().notNull().default(''),
    /** Its place among the item's specifications, from 0. */
    place: count(),
    bar_code: text().notNull().default(''),
    price: money(),
    /** What every member pays, null for no such price. */
    vip_price: numeric({ precision: 12, scale: 2 }),
    cost: money(),
    /** Points that it costs, 0 when it is not to be had for points. */
    integral: count(),
    /** Whether the online mall offers it. */
    shop_on: flag().$type<Flag>(),

    // of the item
    /** 1 goods, 2 service. */
    type: integer().$type<ProductKind>().notNull(),
    name: text().notNull(),
    /** Name and specification as an index finds them. */
    search: searchable(),
    /** The names of what its specifications differ in, joined by ",". */
    attr_title: text().notNull().default(''),
    /** Of goods without such names: their size, or what else is to be said of them. */
    specs: text().notNull().default(''),
    class_id: ref().references(() => product_class.id),
    unit_id: ref().references(() => product_unit.id),
    label_group_id: ref().references(() => label_group.id),
    images: jsonb().$type<string[]>().notNull().default([]),
    details_images: jsonb().$type<string[]>().notNull().default([]),
    describe: text().notNull().default(''),
    /** Smaller ones come first, those without it last. */
    sort: integer(),
    /** 1 when the online mall names no price. */
    wx_price_type: flag().$type<Flag>(),
    freight_id: ref(),
    /** Minutes that a service takes. */
    duration: count(),
    /** Days after which a customer is asked how he is. */
    after_service: count(),
    /** Days between two services. */
    nursing_cycle: count(),
    /** 1 for goods with services in the box: how many, and whether they are counted (1) or go on until the box is used up (2). */
    is_taohe: flag().$type<Flag>(),
    taohe_num: count(),
    number_type: integer().$type<CountLimit>().notNull().default(1),
    /** What those who serve a box earn, and whether each earns all of it (1) or they share it (2). */
    job_set: jsonb().$type<JobCommissionRow[]>().notNull().default([]),
    compute_mode: integer().$type<1 | 2>().notNull().default(1),

    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [
    index().on(t.store_id, t.uuid),
    index().on(t.store_id, t.bar_code),
    index()
      .on(t.store_id, t.sort, t.created_at.desc().nullsFirst(), t.uuid, t.place)
      .where(sql`deleted_at is null`),
    index().using('gin', t.search),
    neverNegative(t.integral, t.price, t.cost, t.vip_price),
  ],
)

/** What the catalogue asked for an item when somebody ordered it. */
export type Asked = Pick<typeof product.$inferSelect, 'price' | 'vip_price'>

/** An item's first picture, which stands for it wherever it is named. */
export const firstImage = (images: PgColumn = product.images) => sql<string>`coalesce(${images} ->> 0, '')`

/** How an item is named where nothing beside it tells which specification it is. */
export const shownName = ({ name, attr_name }: Record<'name' | 'attr_name', PgColumn> = product) =>
  sql<string>`${name} || coalesce(' ' || nullif(${attr_name}, ''), '')`

/** Whether an item is called so: sizes are what some goods are asked for by. */
export const isCalled = (wanted: string, item: Record<'search' | 'name' | 'attr_name', PgColumn> = product) =>
  contains(item.search, shownName(item), wanted)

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
    label_group_id: ref()
      .notNull()
      .references(() => label_group.id),
    /** The question that it answers. */
    title: text().notNull(),
    name: text().notNull(),
    price: money(),
    /** Its place in the group, from 0. */
    place: count(),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.label_group_id), neverNegative(t.price)],
)
