// What customers bought in a store's online mall.
import type { CouponType, ProductKind } from '../codes'
import type { StaffArrRow } from '../sales/checkouts'
import type { LostGifts } from '../sales/records'
import type { Call, Flag, Id, JsonText, Maker, Money, PageQuery, PagedList } from '../wire'

export const MallOrderType = { goods: 1, groupBuy: 2, seckill: 3, bargain: 4, points: 5, luckyDraw: 6, card: 7 } as const
export type MallOrderType = (typeof MallOrderType)[keyof typeof MallOrderType]

export const MallOrderStatus = { toShip: 1, shipped: 2, toWriteOff: 3, done: 4, afterSale: 9 } as const
export type MallOrderStatus = (typeof MallOrderStatus)[keyof typeof MallOrderStatus]

export const MallRefundState = { none: 0, asked: 1, agreed: 2, refused: 3 } as const
export type MallRefundState = (typeof MallRefundState)[keyof typeof MallRefundState]

export interface MallOrderLine {
  id: Id
  product: { id: Id; type: ProductKind; name: string; image: string; price: Money; attr_name: string }
  data_image: string
  data_name: string
  data_price: Money
  number: number
  /** How many of them the customer has fetched. */
  checked_num: number
}

/** Goods that the customer fetched in the store. */
export interface MallWriteOffEntry {
  product: { type: ProductKind; image: string; name: string; attr_name: string; price: Money }
  number: number
  created_at: string
  staff: { name: string; commission_money: Money }[]
}

interface CouponItem {
  product: { name: string }
}

/** The coupons and offers that lowered an order. */
export interface MallReductions {
  coupon_gift_list: { coupon: { name: string; products: CouponItem[] } }[]
  coupon_bargain_list: { coupon: { bargain_price: Money; products: CouponItem[] } }[]
  /** Times ten: 80 is 20 % off. */
  coupon_discount: { discount: number } | null
  coupon_full_minus: { coupon: { full: Money; reduce: Money } } | null
  full_minus_info: { full: Money; minus: Money } | null
}

/** Only one that is read alone says which of its gifts have been spent. */
export interface MallOrder extends MallReductions, Partial<LostGifts> {
  id: Id
  order_no: string
  type: MallOrderType
  order_status: MallOrderStatus
  refund: MallRefundState
  /** 1: fetched in the store. */
  ziti: Flag
  /** Proves who fetches it. Only the order's own record says it. */
  code: string
  /** The member who ordered. */
  user: { name: string; mobile: string }
  /** The consignee. */
  name: string
  mobile: string
  address: string
  remark: string
  order_product: MallOrderLine[]
  order_log: MallWriteOffEntry[]
  /** Of a card that was bought. */
  order_card: { type_name: string; name: string } | null
  /** What each coupon took off, and the store's offer. */
  coupons: { type: CouponType; discount: Money }[]
  full_minus_discount: Money
  /** How many things were ordered, and how many of them were fetched. */
  check_num: number
  checked_num: number
  total_price: Money
  /** That it cost, beside money. */
  points: number
  freight_price: Money
  pay_price: Money
  money_reward: Money
  /** 1: the balance paid. */
  use_card: Flag
  express_company: string
  express_number: string
  created_at: string
  /** Unix seconds, 0 for none. */
  pay_time: number
  /** Who set the prices of the activity that it is from. */
  offered_by: Maker | null
}

export interface MallOrderQuery extends PageQuery {
  users_id?: Id | null
  type?: MallOrderType | ''
  status?: MallOrderStatus
  /** "all": whatever was asked back, and what became of that. */
  refund?: MallRefundState | 'all'
  /** An order number, a waybill, a name, a phone, a write-off code or goods. */
  search?: string
  /** 1 for reports and histories. */
  tongji?: number
}

/** What was fetched of a line, and who served it. */
export interface MallHandOver {
  product_id: Id
  number: number
  staff: Id[]
}

/** `price` stands where other bills say `product_price`. */
export type MallStaffRow = StaffArrRow & { product_id: Id }

export interface MallOrderCalls {
  /** `total_data` counts what waits for the shop among orders of this `type`. */
  '/users/order': Call<MallOrderQuery, PagedList<MallOrder> & { total_data: { total1: number; total9: number } }>
  /** Orders that wait for the shop, by their type; 9 counts those that customers want to give back. */
  '/users/order/index1': Call<undefined, Record<`total_data${1 | 2 | 3 | 4 | 5 | 9}`, number>>
  '/users/order/info': Call<{ id: Id }, MallOrder>
  '/users/order/express': Call<{ id: Id; express_number: string; express_company: string }>
  '/users/order/check': Call<{
    id: Id
    code: string
    status?: 1
    products: JsonText<MallHandOver[]>
    staff_arr: JsonText<MallStaffRow[]>
  }>
  '/users/order/receiving': Call<{ id: Id }>
  /** `cash_back`: what the customer gets from the store itself. */
  '/users/order/refund': Call<{ id: Id; refund: 2 | 3 }, { cash_back: Money }>
}
