// Groups of customers who buy together: theirs is the price once enough have paid.
import { MallOrderType } from '@velmora/contract/mall/orders'
import { GroupStatus, type BuyingGroup } from '@velmora/contract/marketing/activities'
import { hour } from '@velmora/contract/time'
import type { Id, PagedList, PageQuery } from '@velmora/contract/wire'
import { and, eq, gt, inArray, isNotNull, lte } from 'drizzle-orm'
import { product } from '../../items/schema'
import { releaseOrders } from '../../mall/place'
import { returnOrder } from '../../mall/refunds'
import { mall_order } from '../../mall/schema'
import { serveMember } from '../../members/ledger'
import { membersFoundBy } from '../../members/profile/list'
import { users } from '../../members/schema'
import { transact } from '../../platform/database/database'
import { pageOf } from '../../platform/database/lists'
import { idsOf } from '../../platform/database/rows'
import { timeText } from '../../platform/dates'
import { logError } from '../../platform/log'
import { inStore } from '../../platform/open-shop'
import type { Job } from '../../platform/schedule'
import { refuse, type Shop } from '../../platform/shop'
import { activity_order, buying_group, goods_activity } from '../schema'
import { checkQuota, countTaken, isNewCustomer, lockActivity, orderFrom, type Activity, type Buyer } from './orders'
import { customerColumns, itemColumns, shownCustomer } from './shown'

const { open, formed, expired } = GroupStatus

export async function openGroup(shop: Shop, activity_id: Id, buyer: Buyer) {
  await serveMember(shop, buyer.users_id)
  return buy(shop, await lockActivity(shop, MallOrderType.groupBuy, activity_id), buyer)
}

/** A group has its time, whether or not new ones can be opened. */
export async function joinGroup(shop: Shop, group_id: Id, buyer: Buyer) {
  await serveMember(shop, buyer.users_id)
  const { activity } = await lockGroup(shop, group_id)
  const inGroup = eq(activity_order.group_id, group_id)
  if ((await countTaken(shop, and(inGroup, eq(activity_order.users_id, buyer.users_id)))).orders) refuse('您已参加该团')
  if ((await countTaken(shop, inGroup)).orders >= activity.people_number) refuse('该团已满')
  return buy(shop, activity, buyer, group_id)
}

async function buy(shop: Shop, activity: Activity, buyer: Buyer, group_id?: Id) {
  if (activity.mode === 2 && !(await isNewCustomer(shop, buyer.users_id))) refuse('仅限新客户参团')
  await checkQuota(shop, activity, buyer)
  return orderFrom(shop, activity, buyer, activity.price_activity, { group_id })
}

/** A group that is still open: whoever else joins it waits. */
async function lockGroup({ tx, store, now }: Shop, id: Id) {
  const [found] = await tx
    .select({ group: buying_group, activity: goods_activity })
    .from(buying_group)
    .innerJoin(goods_activity, eq(goods_activity.id, buying_group.activity_id))
    .where(and(eq(buying_group.id, id), eq(buying_group.store_id, store), eq(buying_group.status, open), gt(buying_group.ends_at, now())))
    .for('no key update', { of: buying_group })
  return found ?? refuse('该团已结束')
}

/** Whoever pays first opens the group, and the last one completes it. */
async function countPayment(shop: Shop, order_id: Id) {
  const { tx, store, now } = shop
  const [found] = await tx
    .select({ order: activity_order, activity: goods_activity })
    .from(activity_order)
    .innerJoin(goods_activity, eq(goods_activity.id, activity_order.activity_id))
    .where(eq(activity_order.order_id, order_id))
  const { order, activity } = found!
  if (!order.group_id) {
    if (activity.deleted_at) refuse('该活动已结束')
    const ends_at = new Date(now().getTime() + activity.prescription * hour)
    const [group] = await tx
      .insert(buying_group)
      .values({ store_id: store, activity_id: activity.id, users_id: order.users_id, ends_at, created_at: now() })
      .returning()
    await tx.update(activity_order).set({ group_id: group!.id }).where(eq(activity_order.order_id, order_id))
    return
  }
  await lockGroup(shop, order.group_id)
  const paid = await tx
    .select({ id: mall_order.id })
    .from(activity_order)
    .innerJoin(mall_order, eq(mall_order.id, activity_order.order_id))
    .where(and(eq(activity_order.group_id, order.group_id), eq(mall_order.forming, 1)))
  if (paid.length < activity.people_number) return
  await tx.update(buying_group).set({ status: formed }).where(eq(buying_group.id, order.group_id))
  await releaseOrders(shop, idsOf(paid))
}

/** They wait until their group has formed. */
export const groupOrders = { type: MallOrderType.groupBuy, paid: countPayment }

/** Ends those that have not formed in time; answers the orders to be paid back. */
export async function failGroups({ tx, now }: Pick<Shop, 'tx' | 'now'>): Promise<{ id: Id; store: Id }[]> {
  await tx
    .update(buying_group)
    .set({ status: expired })
    .where(and(eq(buying_group.status, open), lte(buying_group.ends_at, now())))
  return tx
    .select({ id: mall_order.id, store: mall_order.store_id })
    .from(mall_order)
    .innerJoin(activity_order, eq(activity_order.order_id, mall_order.id))
    .innerJoin(buying_group, eq(buying_group.id, activity_order.group_id))
    .where(and(eq(mall_order.forming, 1), eq(buying_group.status, expired)))
}

export const endGroups: Job = {
  name: 'groups',
  every: 'minute',
  async run(service) {
    const { db, now } = service
    for (const { id, store } of await transact(db, tx => failGroups({ tx, now })))
      await inStore(service, store, 'groups', shop => returnOrder(shop, id)).catch(error => logError(`mall order ${id}`, error))
  },
}

export async function listGroups(
  shop: Shop,
  { status, search, ...page }: PageQuery & { status: GroupStatus; search?: string },
): Promise<PagedList<BuyingGroup>> {
  const rows = shop.tx
    .select({ id: buying_group.id, users: customerColumns, data: itemColumns, created_at: buying_group.created_at })
    .from(buying_group)
    .innerJoin(users, eq(users.id, buying_group.users_id))
    .innerJoin(goods_activity, eq(goods_activity.id, buying_group.activity_id))
    .innerJoin(product, eq(product.id, goods_activity.data_id))
  const condition = and(
    eq(buying_group.store_id, shop.store),
    eq(buying_group.status, status),
    search ? inArray(buying_group.users_id, membersFoundBy(shop, search)) : undefined,
  )
  const { list, ...paging } = await pageOf(shop, buying_group, condition, page, { rows })
  return {
    ...paging,
    list: list.map(({ id, users, data, created_at }) => ({
      id,
      users: shownCustomer(shop, users),
      collage: { data },
      created_at: timeText(created_at),
    })),
  }
}

/** Who has paid, the opener first. */
export async function membersOf(shop: Shop, sent: { id: Id }) {
  const logList = await shop.tx
    .select({ id: mall_order.id, users: customerColumns, joined: mall_order.pay_time })
    .from(activity_order)
    .innerJoin(mall_order, eq(mall_order.id, activity_order.order_id))
    .innerJoin(users, eq(users.id, activity_order.users_id))
    .where(and(eq(activity_order.group_id, sent.id), eq(mall_order.store_id, shop.store), isNotNull(mall_order.pay_time)))
    .orderBy(mall_order.pay_time, mall_order.id)
  return {
    info: { logList: logList.map(({ id, users, joined }) => ({ id, users: shownCustomer(shop, users), created_at: timeText(joined) })) },
  }
}
