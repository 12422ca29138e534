// The orders of the online mall, as the shop reads them.
import {
  MallOrderStatus,
  MallOrderType,
  MallRefundState,
  type MallOrder,
  type MallOrderCalls,
  type MallOrderQuery,
} from '@velmora/contract/mall/orders'
import type { Id, PageQuery } from '@velmora/contract/wire'
import { and, eq, getTableColumns, gt, inArray, ne, or, sql, type SQL } from 'drizzle-orm'
import { alias } from 'drizzle-orm/pg-core'
import { z } from 'zod'
import { firstImage, product } from '../items/schema'
import { membersFoundBy } from '../members/profile/list'
import { shownMobile } from '../members/profile/record'
import { users } from '../members/schema'
import { pageOf } from '../platform/database/lists'
import { idsOf, makerColumns } from '../platform/database/rows'
import { seconds, timeText } from '../platform/dates'
import { calls } from '../platform/http/calls'
import { code, flag, id, json, lines, maybe, money, oneOf, optionalId, page, text, units } from '../platform/input'
import { admin } from '../platform/schema'
import { refuse, type Shop } from '../platform/shop'
import { lostGifts } from '../sales/records/lost-gifts'
import { records } from '../sales/schema'
import { checkOrder, receiveOrder, shipOrder } from './hand-over'
import { answerRefund } from './refunds'
import { mall_hand_over, mall_order, mall_order_product, unpaid } from './schema'

const { toShip, toWriteOff, afterSale } = MallOrderStatus

/** Of this store, and paid. */
const ownOrders = ({ store }: Pick<Shop, 'store'>) => and(eq(mall_order.store_id, store), ne(mall_order.order_status, unpaid))

/** Those with these ids, in this order. */
async function ordersOf(shop: Shop, ids: Id[]): Promise<MallOrder[]> {
  if (!ids.length) return []
  const { tx } = shop
  const found = await tx
    .select({
      order: mall_order,
      user: { name: users.name, mobile: users.mobile },
      bill: { coupons: records.coupons, full_minus_discount: records.full_minus_discount },
      offered_by: makerColumns,
    })
    .from(mall_order)
    .innerJoin(users, eq(users.id, mall_order.users_id))
    .leftJoin(records, eq(records.id, mall_order.record_id))
    .leftJoin(admin, eq(admin.id, mall_order.offered_by))
    .where(inArray(mall_order.id, ids))
  const item = {
    id: product.id,
    type: product.type,
    name: product.name,
    image: firstImage(),
    price: product.price,
    attr_name: product.attr_name,
  }
  const ordered = await tx
    .select({ ...getTableColumns(mall_order_product), product: item })
    .from(mall_order_product)
    .innerJoin(product, eq(product.id, mall_order_product.product_id))
    .where(inArray(mall_order_product.order_id, ids))
    .orderBy(mall_order_product.id)
  const fetched = await tx.select().from(mall_hand_over).where(inArray(mall_hand_over.order_id, ids)).orderBy(mall_hand_over.id)
  // Whoever sends the goods has to know to whom.
  const consigneeMobile = (mobile: string) => (shop.can('shipment') ? mobile : shownMobile(shop, mobile))

  return ids.flatMap(id => {
    const { order, user, bill, offered_by = null } = found.find(({ order }) => order.id === id) ?? {}
    if (!order || !user) return []
    const orderLines = ordered.filter(({ order_id }) => order_id === id)
    const { reductions, created_at, pay_time, order_status, ziti } = order
    return {
      id,
      order_no: order.order_no,
      type: order.type,
      refund: order.refund,
      ziti,
      remark: order.remark,
      order_status: order_status as MallOrderStatus,
      code: '',
      user: { name: user.name, mobile: shownMobile(shop, user.mobile) },
      name: order.name,
      mobile: consigneeMobile(order.mobile),
      address: order.address,
      order_product: orderLines.map(({ order_id, product_id, attr_name, fixed, ...line }) => line),
      order_log: fetched
        .filter(({ order_id }) => order_id === id)
        .map(({ line_id, number, staff, created_at }) => {
          const { product, attr_name, ...line } = orderLines.find(({ id }) => id === line_id)!
          const item = { type: product.type, name: line.data_name, attr_name, image: line.data_image, price: line.data_price }
          return { product: item, number, staff, created_at: timeText(created_at) }
        }),
      order_card: order.order_card,
      check_num: orderLines.reduce((sum, { number }) => sum + number, 0) || 1,
      checked_num: orderLines.reduce((sum, { checked_num }) => sum + checked_num, 0),
      ...reductions,
      coupons: bill?.coupons ?? [],
      full_minus_discount: bill?.full_minus_discount ?? '0.00',
      total_price: order.total_price,
      points: order.points,
      freight_price: order.freight_price,
      pay_price: order.pay_price,
      money_reward: order.money_reward,
      use_card: order.use_card,
      express_company: order.express_company,
      express_number: order.express_number,
      created_at: timeText(created_at),
      pay_time: seconds(pay_time),
      offered_by,
    }
  })
}

function matches(shop: Shop, wanted: string): SQL {
  const has = (column: SQL | typeof mall_order.name) => sql`strpos(lower(${column}), ${wanted.toLowerCase()}) > 0`
  const own = alias(mall_order, 'own')
  const ordered = shop.tx
    .select({ id: own.id })
    .from(own)
    .innerJoin(mall_order_product, eq(mall_order_product.order_id, own.id))
    .where(and(eq(own.store_id, shop.store), has(sql`${mall_order_product.data_name}`)))
  const { order_no, code, express_number, name, mobile, users_id } = mall_order
  return or(
    inArray(users_id, membersFoundBy(shop, wanted)),
    ...[order_no, code, express_number, mobile].map(column => eq(column, wanted)),
    has(name),
    inArray(mall_order.id, ordered),
  )!
}

/** One page of the store's orders, the newest first. */
export async function findOrders(shop: Shop, { search, ...page }: PageQuery & { search?: string }, condition?: SQL) {
  const matching = and(ownOrders(shop), condition, search ? matches(shop, search) : undefined)
  const { list, ...paging } = await pageOf(shop, mall_order, matching, page, {
    rows: shop.tx.select({ id: mall_order.id }).from(mall_order),
  })
  const ids = idsOf(list)
  return { ...paging, list: await ordersOf(shop, ids) }
}

async function listOrders(shop: Shop, query: MallOrderQuery) {
  const { type, status, refund, users_id } = query
  const kind = type ? eq(mall_order.type, type) : undefined
  const found = await findOrders(
    shop,
    query,
    and(
      kind,
      status ? and(eq(mall_order.order_status, status), eq(mall_order.forming, 0)) : undefined,
      refund === 'all' ? gt(mall_order.refund, 0) : refund ? eq(mall_order.refund, refund) : undefined,
      users_id ? eq(mall_order.users_id, users_id) : undefined,
    ),
  )
  const waiting = await openOrders(shop, kind)
  const count = (status: MallOrderStatus) => waiting.reduce((sum, row) => sum + (row.status === status ? row.count : 0), 0)
  return { ...found, total_data: { total1: count(toShip), total9: count(afterSale) } }
}

/** How many orders wait for the shop, by type and status. */
export const openOrders = (shop: Pick<Shop, 'tx' | 'store'>, condition?: SQL) =>
  shop.tx
    .select({ type: mall_order.type, status: mall_order.order_status, count: sql<number>`count(*)::int` })
    .from(mall_order)
    .where(
      and(
        eq(mall_order.store_id, shop.store),
        inArray(mall_order.order_status, [toShip, toWriteOff, afterSale]),
        eq(mall_order.forming, 0),
        condition,
      ),
    )
    .groupBy(mall_order.type, mall_order.order_status)

async function openByType(shop: Shop) {
  const open = await openOrders(shop)
  const count = (condition: (row: (typeof open)[number]) => boolean) => open.filter(condition).reduce((sum, row) => sum + row.count, 0)
  const { goods, groupBuy, seckill, bargain, points } = MallOrderType
  // Of the other kinds, those that are asked back stand in the list of after-sales alone.
  const ofType = (type: MallOrderType) => count(row => row.type === type && row.status !== afterSale)
  return {
    total_data1: count(row => row.type === goods),
    total_data2: ofType(groupBuy),
    total_data3: ofType(seckill),
    total_data4: ofType(bargain),
    total_data5: ofType(points),
    total_data9: count(row => row.status === afterSale),
  }
}

/** With the code that proves who fetches it: whoever scanned the customer's own picture need not type it. */
async function orderInfo(shop: Shop, sent: { id: Id }): Promise<MallOrder> {
  const [found] = await shop.tx
    .select({ code: mall_order.code, bill: mall_order.record_id })
    .from(mall_order)
    .where(and(ownOrders(shop), eq(mall_order.id, sent.id)))
  if (!found) refuse('没有该订单')
  const [order] = await ordersOf(shop, [sent.id])
  return { ...order!, code: found.code, ...(found.bill && (await lostGifts(shop, found.bill))) }
}

const refundState = z.union([z.literal('all'), code(MallRefundState)])

export default calls<MallOrderCalls>({
  '/users/order': {
    input: z.object({
      ...page,
      users_id: optionalId,
      type: maybe(code(MallOrderType)),
      status: maybe(code(MallOrderStatus)),
      refund: maybe(refundState),
      search: text(100),
      tongji: maybe(flag),
    }),
    run: listOrders,
  },
  '/users/order/index1': { run: openByType },
  // The id may be whatever somebody has scanned.
  '/users/order/info': { input: z.object({ id: id.catch(0) }), run: orderInfo },
  '/users/order/express': {
    writes: true,
    right: 'shipment',
    input: z.object({
      id,
      express_number: text(50, 1, '请输入或扫描快递单号'),
      express_company: text(50, 1, '请选择快递公司'),
    }),
    run: shipOrder,
  },
  '/users/order/check': {
    writes: true,
    right: 'shipment',
    input: z.object({
      id,
      code: text(20, 1, '请输入核销码'),
      status: z.coerce.number().pipe(z.literal(1)).optional(),
      products: json(lines(z.object({ product_id: id, number: units, staff: lines(id).default([]) })), []),
      staff_arr: json(lines(z.object({ product_id: id, staff_id: id, is_zd: flag, money: maybe(money), typed: flag.optional() })), []),
    }),
    run: checkOrder,
  },
  '/users/order/receiving': {
    writes: true,
    anybody: 'the customer, or the clock, would say so too',
    input: z.object({ id }),
    run: (shop, { id }) => receiveOrder(shop, id),
  },
  '/users/order/refund': {
    writes: true,
    right: 'shipment',
    input: z.object({ id, refund: oneOf(MallRefundState.agreed, MallRefundState.refused) }),
    run: answerRefund,
  },
})
