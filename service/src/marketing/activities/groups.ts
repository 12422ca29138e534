// Groups of customers who buy together: theirs is the price once enough have paid.
import type { BuyingGroup, GroupStatus } from '@velmora/contract/marketing/activities'
import type { Id, PagedList, PageQuery } from '@velmora/contract/wire'
import { and, eq, inArray, isNotNull } from 'drizzle-orm'
import { product } from '../../items/schema'
import { mall_order } from '../../mall/schema'
import { knownBy } from '../../members/profile/list'
import { users } from '../../members/schema'
import { pageOf } from '../../platform/database/lists'
import { timeText } from '../../platform/dates'
import type { Shop } from '../../platform/shop'
import { activity_order, buying_group, goods_activity } from '../schema'
import { customer, item, shownCustomer } from './shown'

export async function listGroups(
  shop: Shop,
  { status, search, ...page }: PageQuery & { status: GroupStatus; search?: string },
): Promise<PagedList<BuyingGroup>> {
  const rows = shop.tx
    .select({ id: buying_group.id, users: customer, data: item, created_at: buying_group.created_at })
    .from(buying_group)
    .innerJoin(users, eq(users.id, buying_group.users_id))
    .innerJoin(goods_activity, eq(goods_activity.id, buying_group.activity_id))
    .innerJoin(product, eq(product.id, goods_activity.data_id))
  const which = and(
    eq(buying_group.store_id, shop.store),
    eq(buying_group.status, status),
    search ? inArray(buying_group.users_id, knownBy(shop, search)) : undefined,
  )
  const { list, ...found } = await pageOf(shop, buying_group, which, page, { rows })
  return {
    ...found,
    list: list.map(({ id, users, data, created_at }) => ({
      ...{ id, users: shownCustomer(shop, users), collage: { data } },
      created_at: timeText(created_at),
    })),
  }
}

/** Who has paid, the opener first. */
export async function membersOf(shop: Shop, sent: { id: Id }) {
  const logList = await shop.tx
    .select({ id: mall_order.id, users: customer, joined: mall_order.pay_time })
    .from(activity_order)
    .innerJoin(mall_order, eq(mall_order.id, activity_order.order_id))
    .innerJoin(users, eq(users.id, activity_order.users_id))
    .where(and(eq(activity_order.group_id, sent.id), eq(mall_order.store_id, shop.store), isNotNull(mall_order.pay_time)))
    .orderBy(mall_order.pay_time, mall_order.id)
  return {
    info: { logList: logList.map(({ id, users, joined }) => ({ id, users: shownCustomer(shop, users), created_at: timeText(joined) })) },
  }
}
