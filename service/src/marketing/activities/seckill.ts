// What customers buy in a seckill.
import { MallOrderType } from '@velmora/contract/mall/orders'
import type { PageQuery } from '@velmora/contract/wire'
import { and, eq, isNotNull } from 'drizzle-orm'
import { mall_order } from '../../mall/schema'
import { users } from '../../members/schema'
import { pageOf } from '../../platform/database/lists'
import { timeText } from '../../platform/dates'
import type { Shop } from '../../platform/shop'
import { customer, shownCustomer } from './shown'

export async function listBuyers(shop: Shop, page: PageQuery) {
  const { id, store_id, type, users_id, pay_time } = mall_order
  const rows = shop.tx.select({ id, users: customer, bought: pay_time }).from(mall_order).innerJoin(users, eq(users.id, users_id))
  const paid = and(eq(store_id, shop.store), eq(type, MallOrderType.seckill), isNotNull(pay_time))
  const { list, ...found } = await pageOf(shop, mall_order, paid, page, { rows })
  return {
    ...found,
    list: list.map(({ bought, ...row }) => ({ ...row, users: shownCustomer(shop, row.users), created_at: timeText(bought) })),
  }
}
