// What customers do in a bargain, until they buy at the price that their friends have reached.
import { BargainStatus, type BargainOrder } from '@velmora/contract/marketing/activities'
import type { Id, PageQuery } from '@velmora/contract/wire'
import { and, eq, exists, gt, inArray, lte, not, type SQL } from 'drizzle-orm'
import { product } from '../../items/schema'
import { knownBy } from '../../members/profile/list'
import { users } from '../../members/schema'
import { pageOf } from '../../platform/database/lists'
import { seconds, timeText } from '../../platform/dates'
import { refuse, unknown, type Shop } from '../../platform/shop'
import { activity_order, bargain_help, customer_bargain, goods_activity } from '../schema'
import { customer, item, shownCustomer } from './shown'

export function inState({ tx, now }: Shop, status: BargainStatus): SQL {
  const bought = exists(
    tx.select({ id: activity_order.order_id }).from(activity_order).where(eq(activity_order.bargain_id, customer_bargain.id)),
  )
  const { ends_at } = customer_bargain
  if (status === BargainStatus.bought) return bought
  return and(not(bought), status === BargainStatus.open ? gt(ends_at, now()) : lte(ends_at, now()))!
}

export async function listBargains(
  shop: Shop,
  { status, search, ...page }: PageQuery & { status?: BargainStatus; search?: string },
): Promise<{ list: BargainOrder[]; total: number; current_page: number }> {
  const { id, store_id, activity_id, users_id, price, ends_at, created_at } = customer_bargain
  const rows = shop.tx
    .select({ id, users: customer, data: item, price, created_at, ends_at })
    .from(customer_bargain)
    .innerJoin(users, eq(users.id, users_id))
    .innerJoin(goods_activity, eq(goods_activity.id, activity_id))
    .innerJoin(product, eq(product.id, goods_activity.data_id))
  const { list, ...found } = await pageOf(
    shop,
    customer_bargain,
    and(
      eq(store_id, shop.store),
      status === undefined ? undefined : inState(shop, status),
      search ? inArray(users_id, knownBy(shop, search)) : undefined,
    ),
    page,
    { rows },
  )
  return {
    ...found,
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
  if (!(await tx.$count(customer_bargain, and(eq(customer_bargain.id, sent.id), eq(customer_bargain.store_id, store))))) refuse(unknown)
  const { id, bargain_id, users_id, price, created_at } = bargain_help
  const logList = await tx
    .select({ id, users: customer, price, created_at })
    .from(bargain_help)
    .innerJoin(users, eq(users.id, users_id))
    .where(eq(bargain_id, sent.id))
    .orderBy(id)
  return {
    info: { logList: logList.map(row => ({ ...row, users: shownCustomer(shop, row.users), created_at: timeText(row.created_at) })) },
  }
}
