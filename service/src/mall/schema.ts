import type { SupplyFreight, SupplyOrderStatus } from '@velmora/contract/codes'
import type { MallBannerType } from '@velmora/contract/mall/banners'
import type { MallOrderStatus, MallOrderType, MallReductions, MallRefundState, MallWriteOffEntry } from '@velmora/contract/mall/orders'
import type { SupplySpu } from '@velmora/contract/mall/supply'
import type { Flag, Id } from '@velmora/contract/wire'
import { sql } from 'drizzle-orm'
import { index, integer, jsonb, pgTable, text, uniqueIndex } from 'drizzle-orm/pg-core'
import { card_types } from '../cards/schema'
import { product } from '../items/schema'
import { users } from '../members/schema'
import { count, createdAt, flag, id, money, neverNegative, ref, storeId, time } from '../platform/database/columns'
import { admin } from '../platform/schema'
import { records } from '../sales/schema'

/** Waits for the customer's payment: the shop does not know of it. */
export const unpaid = 0

/** What customers order in the online mall. */
export const mall_order = pgTable(
  'mall_order',
  {
    id: id(),
    store_id: storeId(),
    order_no: text()
      .notNull()
      .generatedAlwaysAs(sql`'88' || lpad(id::text, 10, '0')`),
    users_id: ref()
      .notNull()
      .references(() => users.id),
    type: integer().$type<MallOrderType>().notNull(),
    order_status: integer().$type<MallOrderStatus | typeof unpaid>().notNull().default(unpaid),
    refund: count().$type<MallRefundState>(),
    /** Paid, but others have to join first: until then nothing is sent or handed out. */
    forming: flag().$type<Flag>(),
    /** Before it was asked back. */
    former_status: count().$type<MallOrderStatus | typeof unpaid>(),
    ziti: flag().$type<Flag>(),
    code: text().notNull().default(''),
    name: text().notNull().default(''),
    mobile: text().notNull().default(''),
    address: text().notNull().default(''),
    remark: text().notNull().default(''),
    card_id: ref().references(() => card_types.id),
    order_card: jsonb().$type<{ type_name: string; name: string }>(),
    total_price: money(),
    freight_price: money(),
    pay_price: money(),
    money_reward: money(),
    /** That it costs, beside money. */
    points: count(),
    use_card: flag().$type<Flag>(),
    reductions: jsonb().$type<MallReductions>().notNull(),
    /** The member's own coupons, and the store's offers, that lower it. */
    coupons: jsonb().$type<Id[]>().notNull().default([]),
    offers: jsonb().$type<Id[]>().notNull().default([]),
    /** Who set the prices of the activity that it is from. */
    offered_by: ref().references(() => admin.id),
    /** The bill that it has become. */
    record_id: ref().references(() => records.id),
    express_company: text().notNull().default(''),
    express_number: text().notNull().default(''),
    pay_time: time(),
    shipped_at: time(),
    created_at: createdAt(),
  },
  t => [
    index().on(t.store_id, t.order_status, t.id),
    index().on(t.store_id, t.id),
    index().on(t.users_id, t.id),
    index().on(t.record_id),
    index()
      .on(t.created_at)
      .where(sql`order_status = 0`),
    index()
      .on(t.id)
      .where(sql`forming = 1`),
    neverNegative(t.total_price, t.freight_price, t.pay_price, t.money_reward, t.points),
  ],
)

const order_id = () =>
  ref()
    .notNull()
    .references(() => mall_order.id, { onDelete: 'cascade' })

/** Names, pictures and prices are copies. */
export const mall_order_product = pgTable(
  'mall_order_product',
  {
    id: id(),
    order_id: order_id(),
    product_id: ref()
      .notNull()
      .references(() => product.id),
    number: integer().notNull(),
    checked_num: count(),
    data_name: text().notNull(),
    attr_name: text().notNull().default(''),
    data_image: text().notNull().default(''),
    data_price: money(),
    /** Nobody but the order sets its price: a seckill, a bargain, a prize. */
    fixed: flag().$type<Flag>(),
  },
  t => [uniqueIndex().on(t.order_id, t.product_id), index().on(t.product_id)],
)

/** What a customer fetched at one time, and who served him. */
export const mall_hand_over = pgTable(
  'mall_hand_over',
  {
    id: id(),
    order_id: order_id(),
    line_id: ref()
      .notNull()
      .references(() => mall_order_product.id, { onDelete: 'cascade' }),
    number: integer().notNull(),
    staff: jsonb().$type<MallWriteOffEntry['staff']>().notNull(),
    created_at: createdAt(),
  },
  t => [index().on(t.order_id)],
)

export const mall_freight = pgTable(
  'mall_freight',
  {
    id: id(),
    store_id: storeId(),
    name: text().notNull(),
    first_piece: count(),
    first_money: money(),
    add_piece: integer().notNull().default(1),
    add_money: money(),
    free_num: count(),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.store_id), neverNegative(t.first_piece, t.first_money, t.add_money, t.free_num)],
)

export const mall_courier = pgTable(
  'mall_courier',
  {
    id: id(),
    store_id: storeId(),
    name: text().notNull(),
    contact: text().notNull().default(''),
    mobile: text().notNull().default(''),
    remark: text().notNull().default(''),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.store_id)],
)

export const mall_banner = pgTable(
  'mall_banner',
  {
    id: id(),
    store_id: storeId(),
    image: text().notNull(),
    type: integer().$type<MallBannerType>().notNull(),
    item_id: ref().references(() => product.id),
    content: text().notNull().default(''),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.store_id)],
)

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
