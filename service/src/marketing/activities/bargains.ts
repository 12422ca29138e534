// What customers do in a bargain, until they buy at the price that their friends have reached.
import { randomInt } from 'node:crypto'
import { MallOrderType } from '@velmora/contract/mall/orders'
import { BargainStatus, type BargainOrder } from '@velmora/contract/marketing/activities'
import type { Id, Money, PagedList, PageQuery } from '@velmora/contract/wire'
import { and, eq, exists, gt, inArray, lte, not, sql, type SQL } from 'drizzle-orm'
import { product } from '../../items/schema'
import { serveMember } from '../../members/ledger'
import { membersFoundBy } from '../../members/profile/list'
import { users } from '../../members/schema'
import { pageOf } from '../../platform/database/lists'
import { seconds, timeText } from '../../platform/dates'
import { asMoney, Decimal } from '../../platform/money'
import { notFound, refuse, type Shop } from '../../platform/shop'
import { activity_order, bargain_help, customer_bargain, goods_activity } from '../schema'
import { isNewCustomer, lockActivity, orderFrom, type Buyer } from './orders'
import { customerColumns, itemColumns, shownCustomer } from './shown'

const { open } = BargainStatus

/** One after another, unless the activity wants one only. */
export async function startBargain(shop: Shop, activity_id: Id, users_id: Id): Promise<Id> {
  const { tx, store, now } = shop
  await serveMember(shop, users_id)
  const { join_only, end_time } = await lockActivity(shop, MallOrderType.bargain, activity_id)
  const mine = and(eq(customer_bargain.activity_id, activity_id), eq(customer_bargain.users_id, users_id))
  if (await tx.$count(customer_bargain, and(mine, inState(shop, open)))) refuse('您正在砍价，请邀请好友帮砍')
  if (join_only === 1 && (await tx.$count(customer_bargain, mine))) refuse('该商品只可发起一次砍价')
  const [begun] = await tx
    .insert(customer_bargain)
    .values({ store_id: store, activity_id, users_id, ends_at: end_time, created_at: now() })
    .returning()
  return begun!.id
}

/** Whoever else helps with it, or wants to buy, waits. */
async function lockBargain(shop: Shop, id: Id) {
  const { tx, store } = shop
  const [found] = await tx
    .select({ bargain: customer_bargain, activity: goods_activity })
    .from(customer_bargain)
    .innerJoin(goods_activity, eq(goods_activity.id, customer_bargain.activity_id))
    .where(and(eq(customer_bargain.id, id), eq(customer_bargain.store_id, store)))
    .for('no key update', { of: customer_bargain })
  // Asked once it is ours: he may have bought meanwhile.
  const stillOpen = found && (await tx.$count(customer_bargain, and(eq(customer_bargain.id, id), inState(shop, open))))
  return stillOpen ? found : refuse('该砍价已结束')
}

/** Answers what the friend has cut off. */
export async function helpWith(shop: Shop, bargain_id: Id, users_id: Id): Promise<Money> {
  const { tx, now } = shop
  const { bargain, activity } = await lockBargain(shop, bargain_id)
  if (users_id === bargain.users_id) refuse('请邀请好友帮砍')
  if (activity.mode === 1 && !(await isNewCustomer(shop, users_id))) refuse('仅限新客户帮砍')
  if (await tx.$count(bargain_help, and(eq(bargain_help.bargain_id, bargain_id), eq(bargain_help.users_id, users_id))))
    refuse('您已帮过该好友')
  const left = new Decimal(activity.price).minus(activity.price_min).minus(bargain.price)
  if (left.isZero()) refuse('已砍至最低价')
  const [least, most] = [activity.help_min, activity.help_max].map(cut => new Decimal(cut).times(100).toNumber())
  const price = asMoney(Decimal.min(left, new Decimal(randomInt(least!, most! + 1)).div(100)))
  await tx.insert(bargain_help).values({ bargain_id, users_id, price, created_at: now() })
  await tx
    .update(customer_bargain)
    .set({ price: sql`${customer_bargain.price} + ${price}` })
    .where(eq(customer_bargain.id, bargain_id))
  return price
}

/** He need not wait until it has reached its lowest price. */
export async function buyAtPrice(shop: Shop, bargain_id: Id, consignee?: Buyer['consignee']) {
  const { bargain, activity } = await lockBargain(shop, bargain_id)
  const price = asMoney(new Decimal(activity.price).minus(bargain.price))
  return orderFrom(shop, activity, { users_id: bargain.users_id, number: 1, consignee }, price, { bargain_id })
}

/** It is over once he has ordered, or its time is. */
export function inState({ tx, now }: Shop, status: BargainStatus): SQL {
  const bought = exists(
    tx.select({ id: activity_order.order_id }).from(activity_order).where(eq(activity_order.bargain_id, customer_bargain.id)),
  )
  const { ends_at } = customer_bargain
  if (status === BargainStatus.bought) return bought
  return and(not(bought), status === open ? gt(ends_at, now()) : lte(ends_at, now()))!
}

export async function listBargains(
  shop: Shop,
  { status, search, ...page }: PageQuery & { status?: BargainStatus; search?: string },
): Promise<PagedList<BargainOrder>> {
  const { id, store_id, activity_id, users_id, price, ends_at, created_at } = customer_bargain
  const rows = shop.tx
    .select({ id, users: customerColumns, data: itemColumns, price, created_at, ends_at })
    .from(customer_bargain)
    .innerJoin(users, eq(users.id, users_id))
    .innerJoin(goods_activity, eq(goods_activity.id, activity_id))
    .innerJoin(product, eq(product.id, goods_activity.data_id))
  const { list, ...paging } = await pageOf(
    shop,
    customer_bargain,
    and(
      eq(store_id, shop.store),
      status === undefined ? undefined : inState(shop, status),
      search ? inArray(users_id, membersFoundBy(shop, search)) : undefined,
    ),
    page,
    { rows },
  )
  return {
    ...paging,
    list: list.map(({ data, ends_at, ...row }) => ({
      ...row,
      users: shownCustomer(shop, row.users),
      bargain: { data },
      created_at: timeText(row.created_at),
      express_time: seconds(ends_at),
    })),
  }
}

export async function helpersOf(shop: Shop, sent: { id: Id }) {
  const { tx, store } = shop
  if (!(await tx.$count(customer_bargain, and(eq(customer_bargain.id, sent.id), eq(customer_bargain.store_id, store))))) refuse(notFound)
  const { id, bargain_id, users_id, price, created_at } = bargain_help
  const logList = await tx
    .select({ id, users: customerColumns, price, created_at })
    .from(bargain_help)
    .innerJoin(users, eq(users.id, users_id))
    .where(eq(bargain_id, sent.id))
    .orderBy(id)
  return {
    info: { logList: logList.map(row => ({ ...row, users: shownCustomer(shop, row.users), created_at: timeText(row.created_at) })) },
  }
}
