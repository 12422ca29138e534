// How the goods of an order reach the customer. Only then do they leave the stock, and staff earn, in the name of the bill that he paid.
import { ProductKind } from '@velmora/contract/codes'
import { MallOrderStatus, type MallHandOver, type MallOrderCalls } from '@velmora/contract/mall/orders'
import { day } from '@velmora/contract/time'
import type { Id } from '@velmora/contract/wire'
import { and, eq, inArray, lte, sql } from 'drizzle-orm'
import { followOnline } from '../finance/online-ledger'
import { product } from '../items/schema'
import { idsOf } from '../platform/database/rows'
import type { Read } from '../platform/http/calls'
import { inEveryStore } from '../platform/schedule'
import { notFound, refuse, type Shop } from '../platform/shop'
import { staffOf } from '../sales/checkouts/input'
import { records } from '../sales/schema'
import { bookCommissions, commissionsOf } from '../sales/settle/commissions'
import { commissionSettings } from '../staff/settings'
import { staffByIds } from '../staff/staff'
import { moveStock } from '../stock/ledger'
import { mall_hand_over, mall_order, mall_order_product } from './schema'
import { singleSettings } from './settings'

const { toShip, shipped, toWriteOff, done } = MallOrderStatus

/** An order in this state, until the call is done: whoever else wanted to change it waits, and is refused. */
export async function lockOrder({ tx, store }: Shop, id: Id, status: MallOrderStatus[], otherwise: string) {
  const [order] = await tx
    .select()
    .from(mall_order)
    .where(and(eq(mall_order.id, id), eq(mall_order.store_id, store)))
    .for('no key update')
  if (!order) refuse(notFound)
  if (order.forming) refuse('该订单尚未成团')
  return status.some(one => one === order.order_status) ? order : refuse(otherwise)
}

const selectLines = ({ tx }: Shop, order_id: Id) =>
  tx
    .select({ line: mall_order_product, type: product.type })
    .from(mall_order_product)
    .innerJoin(product, eq(product.id, mall_order_product.product_id))
    .where(eq(mall_order_product.order_id, order_id))
    .orderBy(mall_order_product.id)

type Lines = Awaited<ReturnType<typeof selectLines>>

/** The bill's refund brings them back. */
const takeGoods = (
  shop: Shop,
  source_id: Id,
  lines: { line: Lines[number]['line']; type: ProductKind; number: number }[],
  type_name: string,
) =>
  moveStock(
    shop,
    lines
      .filter(({ type }) => type === ProductKind.goods)
      .map(({ line, number }) => ({ product_id: line.product_id, num: `-${number}`, type_name, source: 'record', source_id })),
    { sale: true },
  )

async function takeAll(shop: Shop, id: Id, record_id: Id) {
  const lines = await selectLines(shop, id)
  const allUnits = lines.map(one => ({ ...one, number: one.line.number }))
  await takeGoods(shop, record_id, allUnits, '商城发货')
}

export async function shipOrder(shop: Shop, { id, ...courier }: Read<MallOrderCalls['/users/order/express']['sent']>): Promise<null> {
  const order = await lockOrder(shop, id, [toShip], '该订单已发货或正在退款')
  await shop.tx
    .update(mall_order)
    .set({ ...courier, order_status: shipped, shipped_at: shop.now() })
    .where(eq(mall_order.id, id))
  await followOnline(shop, id, shipped, false)
  await takeAll(shop, id, order.record_id!)
  return null
}

/** The goods have arrived. Where the shop brought them itself, no courier was named. */
export async function receiveOrder(shop: Shop, id: Id): Promise<null> {
  const { order_status, record_id } = await lockOrder(shop, id, [toShip, shipped], '该订单不在待收货状态')
  await finish(shop, [id])
  if (order_status === toShip) await takeAll(shop, id, record_id!)
  return null
}

async function finish(shop: Shop, ids: Id[]) {
  await shop.tx.update(mall_order).set({ order_status: done }).where(inArray(mall_order.id, ids))
  for (const id of ids) await followOnline(shop, id, done, true)
}

/** Whoever says nothing for so many days has received his goods. */
export const receiveOrders = inEveryStore('mall receipts', async shop => {
  const { automatic_receipt } = await singleSettings(shop)
  const shippedBefore = new Date(shop.now().getTime() - Number(automatic_receipt) * day)
  const open = await shop.tx
    .select({ id: mall_order.id })
    .from(mall_order)
    .where(and(eq(mall_order.store_id, shop.store), eq(mall_order.order_status, shipped), lte(mall_order.shipped_at, shippedBefore)))
    .orderBy(mall_order.id)
    .for('no key update')
  if (open.length) await finish(shop, idsOf(open))
})

/** Hands out as much as is named, to whoever knows the order's code. */
export async function checkOrder(shop: Shop, sent: Read<MallOrderCalls['/users/order/check']['sent']>): Promise<null> {
  const { tx } = shop
  const order = await lockOrder(shop, sent.id, [toWriteOff], '该订单不在待核销状态')
  if (sent.code !== order.code) refuse('核销码不正确')
  const lines = await selectLines(shop, order.id)
  const fetched = handedOut(lines, sent.products)
  if (!sent.staff_arr.length && (await commissionSettings(shop)).staff_switch) refuse('请选择提成员工')

  const created_at = shop.now()
  const served = await commissionsOf(
    shop,
    fetched.map(({ line, type, number }) => ({
      kind: type === ProductKind.goods ? 'goods' : 'service',
      paidBy: order.use_card ? 'storedValue' : 'money',
      id: line.product_id,
      product_id: line.product_id,
      list: line.data_price,
      price: line.data_price,
      number: String(number),
      staffs: staffOf(staffTyped(sent.staff_arr.filter(({ product_id }) => product_id === line.product_id))),
    })),
    created_at,
  )
  const [record] = await tx.select().from(records).where(eq(records.id, order.record_id!))
  await bookCommissions(shop, { ...record!, created_at }, served)

  const people = served.flatMap(({ staffs }) => staffs.map(({ staff_id }) => staff_id))
  const employees = await staffByIds(shop, people)
  for (const [place, { line, number }] of fetched.entries()) {
    await tx
      .update(mall_order_product)
      .set({ checked_num: sql`${mall_order_product.checked_num} + ${number}` })
      .where(eq(mall_order_product.id, line.id))
    await tx.insert(mall_hand_over).values({
      order_id: order.id,
      line_id: line.id,
      number,
      created_at,
      staff: served[place]!.staffs.map(({ staff_id, money = '0.00' }) => ({
        name: employees.get(staff_id)!.name,
        commission_money: money,
      })),
    })
  }
  const left = lines.reduce((sum, { line }) => sum + line.number - line.checked_num, 0)
  if (fetched.reduce((sum, { number }) => sum + number, 0) === left) await finish(shop, [order.id])
  await takeGoods(shop, record!.id, fetched, '商城核销')
  return null
}

/** An amount that a preview only showed is reckoned anew. */
const staffTyped = (staff: Read<MallOrderCalls['/users/order/check']['sent']>['staff_arr']) =>
  staff.map(({ typed, money, ...person }) => ({ ...person, money: typed ? (money ?? '0.00') : undefined }))

function handedOut(lines: Lines, wanted: MallHandOver[]) {
  const fetched = wanted
    .filter(({ number }) => number > 0)
    .map(({ product_id, number }) => ({ ...(lines.find(({ line }) => line.product_id === product_id) ?? refuse(notFound)), number }))
  if (!fetched.length) refuse('请选择本次核销数量')
  const named = new Set(fetched.map(({ line }) => line.id))
  if (named.size < fetched.length || fetched.some(({ line, number }) => number > line.number - line.checked_num)) refuse('剩余次数不足')
  return fetched
}
