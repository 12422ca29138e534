// What stores order in the supply mall: paid in a provider's app, sent by the supplier, received by the store.
import { SupplyOrderStatus } from '@velmora/contract/codes'
import { freightLater, type SupplyOrder, type SupplyOrderCalls } from '@velmora/contract/mall/supply-orders'
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, inArray, sql, type SQL } from 'drizzle-orm'
import { z } from 'zod'
import { pageOf } from '../platform/database/lists'
import { idsOf, only, ownRows } from '../platform/database/rows'
import { timeText } from '../platform/dates'
import { calls } from '../platform/http/calls'
import { code, flag, id, maybe, money, page, text } from '../platform/input'
import type { Provider } from '../platform/outside'
import { act } from '../platform/outside/acts'
import { inAppPayment } from '../platform/outside/in-app'
import { notFound, refuse, type Shop, type SignedIn, type Steps } from '../platform/shop'
import { supply_goods, supply_order, supply_order_goods } from './schema'
import { letCourierCollect, priceOrder, wantedInput, type Wanted } from './supply-price'

const { unpaid, paid, shipped, received } = SupplyOrderStatus

/** What the store has still to get. */
export const undelivered = { from: supply_order, where: inArray(supply_order.status, [paid, shipped]) }

async function createOrder(shop: SignedIn, sent: Wanted & { remark?: string; total?: Money }) {
  const { tx, store, admin, now } = shop
  const { goodsList, address, total, ...prices } = await priceOrder(shop, sent)
  if (!sent.address_id || !address) refuse('请选择地址')
  if (sent.total && sent.total !== total) refuse('商品价格有变动，请核对后再提交', { reason: 'changed' })
  const { id: _, is_default: __, ...consignee } = address
  const { remark, selling_data } = sent
  const [order] = await tx
    .insert(supply_order)
    .values({
      store_id: store,
      admin_id: admin.id,
      remark,
      selling_data,
      created_at: now(),
      total_price: total,
      ...consignee,
      ...prices,
      freight_data: freightLater(goodsList) ? 1 : 0,
    })
    .returning({ id: supply_order.id })
  const { id } = order!
  await tx.insert(supply_order_goods).values(
    goodsList.map(({ id: goods_id, name, image, price, number, sku }) => ({
      order_id: id,
      goods_id,
      goods_name: name,
      goods_image: image,
      goods_sku: sku.name,
      price,
      number,
    })),
  )
  const due = !selling_data && Number(total) > 0
  if (!due) await takeUp(shop, id)
  return { id, status: due ? unpaid : paid }
}

/** The supplier is to send it: it has been paid, or need not be yet. */
async function takeUp({ tx, now }: Shop, id: Id) {
  const { selling_data, total_price } = supply_order
  const [order] = await tx
    .update(supply_order)
    .set({ status: paid, pay_time: now(), pay_price: sql`case ${selling_data} when 1 then 0 else ${total_price} end` })
    .where(and(eq(supply_order.id, id), eq(supply_order.status, unpaid)))
    .returning({ id: supply_order.id })
  if (!order) refuse(notFound)
  const lines = tx
    .select({ goods_id: supply_order_goods.goods_id, number: sql`sum(${supply_order_goods.number})`.as('number') })
    .from(supply_order_goods)
    .where(eq(supply_order_goods.order_id, id))
    .groupBy(supply_order_goods.goods_id)
    .as('lines')
  await tx
    .update(supply_goods)
    .set({ sold: sql`${supply_goods.sold} + ${lines.number}` })
    .from(lines)
    .where(eq(supply_goods.id, lines.goods_id))
}

const payForOrder = inAppPayment('supply-order', takeUp)

async function payOrder(steps: Steps, { id, pay_type: provider }: { id: Id; pay_type: Provider }) {
  const order = await steps.transact(shop => findOrder(shop, id))
  if (order.status !== unpaid) refuse('该订单已支付')
  return payForOrder(steps, { id, money: order.total_price, provider, title: `商城订单 ${order.order_no}` })
}

// oxfmt-ignore
const sentAsStored = [
  'id', 'order_no', 'status', 'name', 'mobile', 'province', 'city', 'area', 'address', 'goods_price', 'freight_price', 'freight_data',
  'selling_data', 'total_price', 'pay_price', 'remark',
] as const

async function orders(shop: Shop, condition: SQL | undefined, paging: { page?: number; limit?: number }) {
  const { list, ...rest } = await pageOf(shop, supply_order, and(ownRows(shop, supply_order), condition), paging)
  const ids = idsOf(list)
  const lines = ids.length
    ? await shop.tx.select().from(supply_order_goods).where(inArray(supply_order_goods.order_id, ids)).orderBy(supply_order_goods.id)
    : []
  const data = list.map((order): SupplyOrder => ({
    ...only(order, ...sentAsStored),
    created_at: timeText(order.created_at),
    pay_time: timeText(order.pay_time),
    express_time: timeText(order.express_time),
    goods: lines
      .filter(({ order_id }) => order_id === order.id)
      .map(({ goods_image, goods_name, goods_sku, number, price }) => ({ goods_image, goods_name, goods_sku, number, price })),
  }))
  return { ...rest, data }
}

const findOrder = async (shop: Shop, id: Id) => (await orders(shop, eq(supply_order.id, id), {})).data[0] ?? refuse(notFound)

/** Moves an order on from one state, unless somebody else has done so. */
async function change({ tx, store }: Shop, order: SQL, from: SupplyOrderStatus, changes: object, otherwise: string): Promise<null> {
  const thisOrder = and(order, eq(supply_order.store_id, store), eq(supply_order.status, from))
  const changed = await tx.update(supply_order).set(changes).where(thisOrder).returning({ id: supply_order.id })
  return changed.length ? null : refuse(otherwise)
}

/** The courier has collected by then what had not been paid. */
const finishOrder = (shop: Shop, { id }: { id: Id }) =>
  change(shop, eq(supply_order.id, id), shipped, { status: received, pay_price: supply_order.total_price }, '该订单不能确认收货')

const deleteOrder = (shop: Shop, { id }: { id: Id }) =>
  change(shop, eq(supply_order.id, id), received, { deleted_at: shop.now() }, '只能删除已完成的订单')

const shipOrder = act({
  who: '供应商',
  what: '商城订单发货',
  fields: { order_no: '订单编号' },
  input: z.object({ order_no: text(20, 1, '请输入订单编号') }),
  run: (shop, { order_no }) =>
    change(shop, eq(supply_order.order_no, order_no), paid, { status: shipped, express_time: shop.now() }, '没有待发货的该订单'),
})

const offerCollection = act({
  who: '平台',
  what: '设置商城货到付款',
  fields: { on: '1 开通，0 关闭' },
  input: z.object({ on: flag }),
  run: (shop, { on }) => letCourierCollect(shop, on),
})

export const supplyActs = [shipOrder, offerCollection]

export default calls<SupplyOrderCalls>({
  '/supplierOrder/getOrderGoodsList': { admin: true, input: z.object(wantedInput), run: priceOrder },
  '/supplierOrder/createOrder': {
    writes: true,
    admin: true,
    input: z.object({ ...wantedInput, freight_data: flag, remark: text(200), total: maybe(money) }),
    run: createOrder,
  },
  '/supplierOrder/payment': {
    writes: true,
    admin: true,
    input: z.object({ id, pay_type: z.enum(['wechat', 'alipay']) }),
    steps: payOrder,
  },
  '/supplierOrder/list': {
    admin: true,
    input: z.object({ ...page, status: maybe(code(SupplyOrderStatus)) }),
    run: (shop, { status, ...paging }) => orders(shop, status === undefined ? undefined : eq(supply_order.status, status), paging),
  },
  '/supplierOrder/info': { admin: true, input: z.object({ id }), run: (shop, { id }) => findOrder(shop, id) },
  '/supplierOrder/del': { writes: true, admin: true, input: z.object({ id }), run: deleteOrder },
  '/supplierOrder/finish': { writes: true, admin: true, input: z.object({ id }), run: finishOrder },
})
