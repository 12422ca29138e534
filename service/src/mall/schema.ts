import type { SupplyFreight, SupplyOrderStatus } from '@velmora/contract/codes'
import type { SupplySpu } from '@velmora/contract/mall/supply'
import type { Flag } from '@velmora/contract/wire'
import { sql } from 'drizzle-orm'
import { index, integer, jsonb, pgTable, text, uniqueIndex } from 'drizzle-orm/pg-core'
import { count, createdAt, flag, id, money, neverNegative, ref, storeId, time } from '../platform/database/columns'

/** The supply mall, in which the stores themselves buy. */
export const supply_category = pgTable('supply_category', { id: id(), name: text().notNull(), sort: count() })

export const supply_goods = pgTable(
  'supply_goods',
  {
    id: id(),
    category_id: ref()
      .notNull()
      .references(() => supply_category.id),
    /** Found by it, as by the name. */
    code: text().notNull().default(''),
    name: text().notNull(),
    title: text().notNull().default(''),
    image: text().notNull(),
    /** More pictures, joined by ",". */
    images: text().notNull().default(''),
    brand: text().notNull().default(''),
    /** As HTML. */
    content: text().notNull().default(''),
    price: money(),
    /** What they can be chosen by; without it they have one row in `supply_sku`. */
    spu: jsonb().$type<SupplySpu[]>().notNull().default([]),
    freight_type: integer().$type<SupplyFreight>().notNull().default(1),
    /** For any number of them. */
    freight: money(),
    /** How many all stores have bought. */
    sold: count(),
    /** Whether it is for sale. */
    shop_on: flag(1),
    sort: count(),
    created_at: createdAt(),
  },
  t => [index().on(t.category_id, t.sort, t.id), index().on(t.sold, t.id), neverNegative(t.price, t.freight, t.sold)],
)

const goods_id = () =>
  ref()
    .notNull()
    .references(() => supply_goods.id)

export const supply_sku = pgTable(
  'supply_sku',
  { id: id(), goods_id: goods_id(), name: text().notNull().default(''), price: money() },
  t => [uniqueIndex().on(t.goods_id, t.name), neverNegative(t.price)],
)

export const supply_cart = pgTable(
  'supply_cart',
  {
    id: id(),
    store_id: storeId(),
    sku_id: ref()
      .notNull()
      .references(() => supply_sku.id),
    number: integer().notNull(),
  },
  t => [uniqueIndex().on(t.store_id, t.sku_id)],
)

/** Where an order goes, and a store's own addresses. */
const consignee = {
  name: text().notNull(),
  mobile: text().notNull().default(''),
  province: text().notNull().default(''),
  city: text().notNull().default(''),
  area: text().notNull().default(''),
  address: text().notNull(),
}

export const supply_address = pgTable(
  'supply_address',
  { id: id(), store_id: storeId(), ...consignee, is_default: flag().$type<Flag>(), created_at: createdAt(), deleted_at: time() },
  t => [index().on(t.store_id)],
)

/** What stores order; names, pictures and prices are copies. */
export const supply_order = pgTable(
  'supply_order',
  {
    id: id(),
    store_id: storeId(),
    admin_id: ref().notNull(),
    order_no: text()
      .notNull()
      .generatedAlwaysAs(sql`'66' || lpad(id::text, 10, '0')`),
    status: count().$type<SupplyOrderStatus>(),
    ...consignee,
    goods_price: money(),
    freight_price: money(),
    freight_data: flag().$type<Flag>(),
    selling_data: flag().$type<Flag>(),
    total_price: money(),
    pay_price: money(),
    remark: text().notNull().default(''),
    /** When it was paid, or agreed that the courier collects the payment. */
    pay_time: time(),
    express_time: time(),
    created_at: createdAt(),
    /** The store does not want to see it any more. */
    deleted_at: time(),
  },
  t => [index().on(t.store_id, t.id), neverNegative(t.goods_price, t.freight_price, t.total_price, t.pay_price)],
)

export const supply_order_goods = pgTable(
  'supply_order_goods',
  {
    id: id(),
    order_id: ref()
      .notNull()
      .references(() => supply_order.id, { onDelete: 'cascade' }),
    goods_id: goods_id(),
    goods_name: text().notNull(),
    goods_image: text().notNull(),
    goods_sku: text().notNull().default(''),
    price: money(),
    number: integer().notNull(),
  },
  t => [index().on(t.order_id)],
)
