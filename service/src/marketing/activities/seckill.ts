// What customers buy in a seckill.
import { MallOrderType } from '@velmora/contract/mall/orders'
import type { Id, PageQuery } from '@velmora/contract/wire'
import { and, eq, isNotNull } from 'drizzle-orm'
import { mall_order } from '../../mall/schema'
import { serveMember } from '../../members/ledger'
import { users } from '../../members/schema'
import { pageOf } from '../../platform/database/lists'
import { timeText } from '../../platform/dates'
import { refuse, type Shop } from '../../platform/shop'
import { activity_order } from '../schema'
import { checkQuota, countTaken, lockActivity, orderFrom, type Buyer } from './orders'
import { customerColumns, shownCustomer } from './shown'

export async function buyInSeckill(shop: Shop, activity_id: Id, buyer: Buyer) {
  await serveMember(shop, buyer.users_id)
  const activity = await lockActivity(shop, MallOrderType.seckill, activity_id)
  const { pieces } = await countTaken(shop, eq(activity_order.activity_id, activity_id))
  if (pieces + buyer.number > activity.stock) refuse('活动商品已抢完')
  await checkQuota(shop, activity, buyer)
  return orderFrom(shop, activity, buyer, activity.price_activity)
}

export async function listBuyers(shop: Shop, page: PageQuery) {
  const { id, store_id, type, users_id, pay_time } = mall_order
  const rows = shop.tx.select({ id, users: customerColumns, bought: pay_time }).from(mall_order).innerJoin(users, eq(users.id, users_id))
  const paid = and(eq(store_id, shop.store), eq(type, MallOrderType.seckill), isNotNull(pay_time))
  const { list, ...paging } = await pageOf(shop, mall_order, paid, page, { rows })
  return {
    ...paging,
    list: list.map(({ bought, ...row }) => ({ ...row, users: shownCustomer(shop, row.users), created_at: timeText(bought) })),
  }
}
