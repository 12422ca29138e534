// What customers take of an activity: an order of the mall, at the activity's own terms and within its limits.
import { MallRefundState } from '@velmora/contract/mall/orders'
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, ne, sql, type SQL } from 'drizzle-orm'
import { placeOrder, type NewOrder } from '../../mall/place'
import { mall_order } from '../../mall/schema'
import { ownRows } from '../../platform/database/rows'
import { refuse, type Shop } from '../../platform/shop'
import { records } from '../../sales/schema'
import { activity_order, goods_activity, type ActivityKind } from '../schema'

export type Activity = typeof goods_activity.$inferSelect

export interface Buyer {
  users_id: Id
  number: number
  /** To whom it is sent; without it he fetches it. */
  consignee?: NewOrder['consignee']
}

/** An activity that is under way: whoever else begins with it waits. */
export async function lockActivity(shop: Shop, kind: ActivityKind, id: Id): Promise<Activity> {
  const [activity] = await shop.tx
    .select()
    .from(goods_activity)
    .where(and(ownRows(shop, goods_activity), eq(goods_activity.kind, kind), eq(goods_activity.id, id)))
    .for('no key update')
  if (!activity || activity.end_time <= shop.now()) refuse('该活动已结束')
  return activity.start_time > shop.now() ? refuse('该活动尚未开始') : activity
}

/** What is taken, whether it has been paid for or not. What was paid back is free again. */
export async function countTaken({ tx }: Shop, condition: SQL | undefined): Promise<{ orders: number; pieces: number }> {
  const [found] = await tx
    .select({ orders: sql<number>`count(*)::int`, pieces: sql<number>`coalesce(sum(${activity_order.number}), 0)::int` })
    .from(activity_order)
    .innerJoin(mall_order, eq(mall_order.id, activity_order.order_id))
    .where(and(ne(mall_order.refund, MallRefundState.agreed), condition))
  return found!
}

/** Whether somebody has never bought anything here. */
export async function isNewCustomer(shop: Shop, users_id: Id): Promise<boolean> {
  const bills = await shop.tx.$count(records, and(eq(records.users_id, users_id), eq(records.refund, 0)))
  return !bills && !(await countTaken(shop, eq(activity_order.users_id, users_id))).orders
}

export async function checkQuota(shop: Shop, { id, quota }: Activity, { users_id, number }: Buyer) {
  if (!quota) return
  const { pieces } = await countTaken(shop, and(eq(activity_order.activity_id, id), eq(activity_order.users_id, users_id)))
  if (pieces + number > quota) refuse(`每人限购${quota}件`)
}

export const orderFrom = (
  shop: Shop,
  { id: activity_id, kind, data_id, freight_id, admin_id: offered_by }: Activity,
  { users_id, number, consignee }: Buyer,
  price: Money,
  part: { group_id?: Id; bargain_id?: Id } = {},
) =>
  placeOrder(shop, { users_id, type: kind, lines: [{ product_id: data_id, number, price, freight_id }], consignee, offered_by }, order_id =>
    shop.tx.insert(activity_order).values({ order_id, activity_id, users_id, number, ...part }),
  )
