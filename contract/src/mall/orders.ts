// What customers bought in a store's online mall.
import type { Call, Id, Money, PageQuery, PagedList } from '../wire'

export const MallOrderType = { goods: 1, groupBuy: 2, seckill: 3, bargain: 4, points: 5, luckyDraw: 6, card: 7 } as const
export type MallOrderType = (typeof MallOrderType)[keyof typeof MallOrderType]

export const MallOrderStatus = { toShip: 1, shipped: 2, toWriteOff: 3, done: 4, afterSale: 9 } as const
export type MallOrderStatus = (typeof MallOrderStatus)[keyof typeof MallOrderStatus]

export interface MallOrderLine {
  data_image: string
  data_name: string
  data_price: Money
  number: number
}

/** Goods that the customer fetched in the store. */
export interface MallWriteOffEntry {
  product: { image: string; name: string; attr_name: string; price: Money }
  number: number
  created_at: string
  staff: { name: string; commission_money: Money }[]
}

interface CouponItem {
  product: { name: string }
}

export interface MallOrder {
  id: Id
  order_no: string
  type: MallOrderType
  order_status: MallOrderStatus
  /** 1: fetched in the store. */
  ziti: number
  /** The consignee. */
  name: string
  mobile: string
  address: string
  remark: string
  order_product: MallOrderLine[]
  order_log: MallWriteOffEntry[]
  /** How many things were ordered. */
  check_num: number
  total_price: Money
  freight_price: Money
  pay_price: Money
  coupon_gift_list: { coupon: { products: CouponItem[] } }[]
  coupon_bargain_list: { coupon: { bargain_price: Money; products: CouponItem[] } }[]
  /** Times ten: 80 is 20 % off. */
  coupon_discount: { discount: number } | null
  coupon_full_minus: { coupon: { full: Money; reduce: Money } } | null
  full_minus_info: { full: Money; minus: Money } | null
  express_company: string
  express_number: string
  created_at: string
  /** Unix seconds, 0 for none. */
  pay_time: number
}

export interface MallOrderCalls {
  /** `tongji`: 1 for reports and histories. */
  '/users/order': Call<PageQuery & { users_id?: Id | null; type?: MallOrderType; tongji?: number }, PagedList<MallOrder>>
  '/users/order/info': Call<{ id: Id }, MallOrder>
}
