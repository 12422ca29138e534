// What the details of an order offer, and the lists that they are opened from.
import { fullName } from '@velmora/contract/items/products'
import { MallOrderStatus, MallOrderType, type MallOrder, type MallRefundState } from '@velmora/contract/mall/orders'
import type { Id } from '@velmora/contract/wire'
import { screenBeneath } from '@/platform/screen'

declare module '@/platform/screen' {
  interface Pickers {
    /** The rows of a list of orders: one that has gone on leaves it. */
    '/pages/tabbar/home/MicroMall/orderDetails': { list: OrderRows }
  }
}

export interface OrderRows {
  rows: MallOrder[]
  drop(row: MallOrder): void
}

/** The `type` with which the details are opened. */
export const MallOrderViewMode = { toShip: 0, shipped: 666, writeOff: 222, done: 3, afterSale: 4, toReceive: 1, received: 2 } as const

const { toShip, shipped, toWriteOff, done, afterSale } = MallOrderStatus
const views = {
  [toShip]: MallOrderViewMode.toShip,
  [shipped]: MallOrderViewMode.shipped,
  [toWriteOff]: MallOrderViewMode.writeOff,
  [done]: MallOrderViewMode.done,
  [afterSale]: MallOrderViewMode.afterSale,
}

export const orderKindNames: Record<MallOrderType, string> = {
  1: '普通商品',
  2: '拼团订单',
  3: '秒杀订单',
  4: '砍价订单',
  5: '积分订单',
  6: '抽奖订单',
  7: '办卡订单',
}

/** Whose it is: nobody is named to receive what is fetched. */
export const customerOf = ({ name, user }: Pick<MallOrder, 'name' | 'user'>) => (name ? `收货人：${name}` : `会员名：${user.name}`)

/** What was ordered, for a list that holds all kinds. */
export function contentsOf({ type, order_card, order_product }: Pick<MallOrder, 'type' | 'order_card' | 'order_product'>) {
  const items = order_product.map(({ data_name, product }) => fullName({ ...product, name: data_name }))
  return `${orderKindNames[type]}：${order_card?.name ?? items.join('、')}`
}

export const refundNames: Record<MallRefundState, string> = { 0: '', 1: '待处理', 2: '已完成', 3: '已拒绝' }

/** How an order opens from a list of orders in this status. A prize can only be fetched. */
export const viewOf = ({ type }: MallOrder, status: MallOrderStatus) =>
  type === MallOrderType.luckyDraw ? MallOrderViewMode.writeOff : views[status]

/** For a screen that was opened from a list of orders. */
export function useOrderBeneath() {
  const host = screenBeneath<'/pages/tabbar/home/MicroMall/orderDetails'>()
  return {
    /** The order has gone on: it is no longer what the list shows. */
    drop(id: Id) {
      const row = host.list?.rows.find(order => order.id === id)
      if (row) host.list!.drop(row)
    },
  }
}
