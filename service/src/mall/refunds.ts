// Orders that customers want to give back, and those that nobody has fetched or paid for.
import { MallOrderStatus, MallOrderType, MallRefundState } from '@velmora/contract/mall/orders'
import { day, minute } from '@velmora/contract/time'
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, inArray, isNull, lt, lte, ne, notExists, or, sql } from 'drizzle-orm'
import { followOnline, payeeOf } from '../finance/online-ledger'
import { returnOnline } from '../finance/online-returns'
import { logError } from '../platform/log'
import { inStore } from '../platform/open-shop'
import type { Job } from '../platform/schedule'
import { store } from '../platform/schema'
import { refuse, type Shop } from '../platform/shop'
import { records } from '../sales/schema'
import { isWhole, returnPaid, undoBill } from '../sales/settle/refund'
import { lockOrder } from './hand-over'
import { mall_hand_over, mall_order, unpaid } from './schema'
import { keptSince, tradeSettings } from './settings'

const { toShip, shipped, toWriteOff, done, afterSale } = MallOrderStatus
const { asked, agreed, refused } = MallRefundState

/** The customer asks for his money: until the shop has answered, nothing else happens to the order. */
export async function askRefund(shop: Shop, order_no: string): Promise<null> {
  const [order] = await shop.tx
    .select()
    .from(mall_order)
    .where(and(eq(mall_order.store_id, shop.store), eq(mall_order.order_no, order_no), ne(mall_order.order_status, unpaid)))
    .for('no key update')
  if (!order) refuse('没有该订单')
  // A prize was never paid for.
  if (!(await tradeSettings(shop)).can_refund || order.type === MallOrderType.luckyDraw) refuse('该订单不支持退款')
  if (order.forming) refuse('该订单尚未成团')
  if (order.refund === asked || order.refund === agreed) refuse('该订单已申请退款')
  await shop.tx
    .update(mall_order)
    .set({ refund: asked, former_status: order.order_status, order_status: afterSale })
    .where(eq(mall_order.id, order.id))
  await followOnline(shop, order.id, afterSale, false)
  return null
}

export async function answerRefund(shop: Shop, sent: { id: Id; refund: typeof agreed | typeof refused }): Promise<{ cash_back: Money }> {
  const { id, former_status } = await lockOrder(shop, sent.id, [afterSale], '该订单没有待处理的退款申请')
  if (sent.refund === agreed) {
    // Payments go past the balance of a store with an account of its own: it would wait for them in vain, and pays the customer itself.
    await returnOrder(shop, id, !!(await payeeOf(shop)))
    const [bill] = await shop.tx
      .select({ cash_back: records.cash_back })
      .from(records)
      .innerJoin(mall_order, eq(mall_order.record_id, records.id))
      .where(eq(mall_order.id, id))
    return { cash_back: bill?.cash_back ?? '0.00' }
  }
  await shop.tx.update(mall_order).set({ refund: refused, order_status: former_status }).where(eq(mall_order.id, id))
  await followOnline(shop, id, former_status, false)
  return { cash_back: '0.00' }
}

/** Everything goes back the way it came: goods, coupons and points, and the money to the customer; with `byHand` from the store, if need be. */
export async function returnOrder(shop: Shop, id: Id, byHand = false): Promise<null> {
  const [order] = await shop.tx
    .update(mall_order)
    .set({ refund: agreed, order_status: done, forming: 0 })
    .where(eq(mall_order.id, id))
    .returning()
  await followOnline(shop, id, done, false)
  if (order!.record_id) await undoBill(shop, order!.record_id)
  if (byHand && order!.record_id) await returnPaid(shop, order!.record_id, 'order', id)
  else await returnOnline(shop, 'order', id)
  return null
}

/** What customers have paid for and not received, or have asked back. */
const owedBy = (stores: Id[]) =>
  and(inArray(mall_order.store_id, stores), inArray(mall_order.order_status, [toShip, shipped, toWriteOff, afterSale]))

/** How many of them there are. Prizes keep nobody from closing a store. */
export const owedOrders = ({ tx, store }: Pick<Shop, 'tx' | 'store'>) =>
  tx.$count(mall_order, and(owedBy([store]), ne(mall_order.type, MallOrderType.luckyDraw)))

/** Customers of stores that are emptied get that back. Other cards end with all that the store has sold. */
export async function returnOrders(shop: Shop, stores: Id[]) {
  // Waits for those who are just paying. Later payments go back by themselves.
  await shop.tx.delete(mall_order).where(and(inArray(mall_order.store_id, stores), eq(mall_order.order_status, unpaid)))
  const open = await shop.tx
    .select({ id: mall_order.id, store: mall_order.store_id, type: mall_order.type, bill: mall_order.record_id })
    .from(mall_order)
    .where(owedBy(stores))
    .orderBy(mall_order.id)
  for (const { id, store, type, bill } of open) {
    // A card that has been used or thrown away cannot go back, and keeps nobody from emptying his store.
    if (type === MallOrderType.card && !(await isWhole(shop.tx, bill!))) continue
    await returnOrder({ ...shop, store }, id)
  }
}

const { groupBuy, seckill, bargain } = MallOrderType

/** What there is only so much of is not held for long. Whoever pays later gets his money back. */
export const dropUnpaid: Job = {
  name: 'unpaid mall orders',
  every: 'minute',
  async run({ db, now }) {
    const { order_status, created_at, type } = mall_order
    const olderThan = (ms: number) => lt(created_at, new Date(now().getTime() - ms))
    const scarce = inArray(type, [groupBuy, seckill, bargain])
    await db.delete(mall_order).where(and(eq(order_status, unpaid), or(olderThan(day), and(scarce, olderThan(15 * minute)))))
  },
}

/** Pays back what nobody has fetched in time. One that fails leaves the others alone. */
export const returnExpired: Job = {
  name: 'mall refunds',
  every: 'day',
  async run(service) {
    const stores = await service.db.select({ id: store.id }).from(store).where(isNull(store.deleted_at))
    for (const { id: store } of stores) {
      const due = await inStore(service, store, 'mall refunds', expired)
      for (const { id } of due)
        await inStore(service, store, 'mall refunds', async shop => {
          await lockOrder(shop, id, [toWriteOff], '该订单已核销')
          await returnOrder(shop, id)
        }).catch(error => logError(`mall order ${id}`, error))
    }
  },
}

async function expired(shop: Shop): Promise<{ id: Id }[]> {
  const paidBefore = await keptSince(shop)
  if (!paidBefore) return []
  const fetched = shop.tx
    .select({ one: sql`1` })
    .from(mall_hand_over)
    .where(eq(mall_hand_over.order_id, mall_order.id))
  return (
    shop.tx
      .select({ id: mall_order.id })
      .from(mall_order)
      // A group may form days after its first member has paid.
      .innerJoin(records, and(eq(records.id, mall_order.record_id), lte(records.created_at, paidBefore)))
      .where(
        and(
          eq(mall_order.store_id, shop.store),
          eq(mall_order.order_status, toWriteOff),
          // A prize was never paid for.
          ne(mall_order.type, MallOrderType.luckyDraw),
          notExists(fetched),
        ),
      )
  )
}
