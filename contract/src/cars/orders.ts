// What is done to customers' cars, from their reception to their payment.
import type { CardKind, CouponType, ProductKind } from '../codes'
import type { CustomField, FieldValue } from '../members/fields'
import type { MemberRecord } from '../members/profile'
import type { PeriodQuery } from '../reports/report'
import type { FullMinusOffer } from '../sales/bill'
import type { ConsumptionRecord } from '../sales/records'
import type { Call, Flag, Id, JsonText, Money, PageQuery, PagedList } from '../wire'

/** Being worked on, waiting for its payment, paid. */
export const CarOrderStatus = { working: 0, toPay: 1, done: 2 } as const
export type CarOrderStatus = (typeof CarOrderStatus)[keyof typeof CarOrderStatus]

/** How many units an order can have: one line of its bill is for what was written by hand. */
export const mostUnits = 499

/** What was written by hand, beside the items of the catalogue. */
export interface HandWritten {
  name: string
  price: Money
}

/** As orders and bills carry it. */
export const readHandWritten = (custom = ''): HandWritten[] => JSON.parse(custom || '[]') as HandWritten[]

export interface CarStaff {
  /** 1: the customer asked for him. */
  is_zd: Flag
  staff: { id: Id; name: string; job_id: Id | null }
  /** His commission, once the order is paid. */
  money: Money
}

/** One unit. What a payment says of it is empty before. */
export interface CarOrderLine {
  id: Id
  number: 1
  /** `is_delete` 1: the store does not sell it any more. */
  product: { id: Id; type: ProductKind; name: string; attr_name: string; image: string; price: Money; is_delete: Flag }
  staffs: CarStaff[]
  price: Money
  /** What cards and coupons left of it. */
  pay_price: Money
  /** 0: none. */
  use_card_type: CardKind | 0
  /** Counts left on that card; 99999999: without limit. */
  card_surplus_number: number
  use_coupon_type: CouponType | 0
  coupon: { store_coupon: { name: string; bargain_price: Money } } | null
}

/** How an order was paid, as its receipt and its screen say. */
export interface CarPayment {
  total: Money
  discount: Money
  /** Paid in advance. Orders of before do not say it. */
  deposit?: Money
  real_collect: Money
  money_reward: Money
  /** The card that paid what was written by hand. */
  money_use_card_type: CardKind | 0
  money_use_card: { card: { name: string }; use_money: Money } | null
  use_card_money: Money
  /** Cards with a discount of their own: what was taken, and what is left. */
  zk_card_res: { name: string; use_money: Money; balance: Money }[]
  coupon_discount: { coupon: { name: string } } | null
  coupon_full_minus: { coupon: { name: string } } | null
  full_minius_info: Pick<FullMinusOffer, 'full' | 'minus'> | null
  pay_method: { payment_method: string } | null
  money_staffs: { id: Id; staff: { name: string }; price: Money }[]
  consume_remark: string
  autograph: string
  /** When it was paid. */
  created_at: string
}

export interface CarOrder extends Partial<CarPayment> {
  id: Id
  /** The bill that it became, once it is paid. */
  record?: ConsumptionRecord
  /** Grows with each change: a save of what somebody else has changed since is refused. */
  revision: number
  status: CarOrderStatus
  user_id: Id
  user: Pick<MemberRecord, 'id' | 'name' | 'avatar' | 'mobile' | 'integral' | 'money'>
  car_number: string
  /** Kilometres. */
  mileage: string
  received_at: string
  /** When it is to be fetched. */
  finished_at: string
  remark: string
  images: string[]
  field: CustomField[]
  /** Those to whom the car was given. */
  staffs: CarStaff[]
  products: CarOrderLine[]
  custom: JsonText<HandWritten[]>
  /** The next maintenance: a day, how far until then, and whether to remind of it. */
  send_upkeep_notify: Flag
  next_upkeep_time: string
  next_upkeep_mileage: string
}

interface SentStaff {
  id: Id
  is_zd?: Flag | null
  /** His commission, if it was `typed`. */
  money?: Money
  typed?: Flag
}

/** Without `id` a new one. What is left out stays as it is. */
export interface CarOrderForm {
  id?: Id | ''
  revision?: number
  user_id?: Id
  car_number?: string
  mileage?: string
  received_at?: string | null
  finished_at?: string | null
  remark?: string
  images?: JsonText<string[]>
  field?: JsonText<FieldValue[]>
  staffs?: JsonText<SentStaff[]>
  /** One element a unit: `id` is that of the item. Without `typed`, prices and commissions stay as they were agreed on. */
  products?: JsonText<{ id: Id; number?: number; price?: Money; typed?: Flag; staffs?: SentStaff[] }[]>
  custom?: JsonText<{ name: string; price: Money }[]>
  send_upkeep_notify?: Flag
  next_upkeep_time?: string | null
  next_upkeep_mileage?: string
}

export interface CarOrderRow {
  id: Id
  status: CarOrderStatus
  car_number: string
  user: { id: Id; avatar: string; name: string; mobile: string } | null
  received_at: string
}

/** Something that the customer did not know of. */
export interface CarIssue {
  id: Id
  issue: string
  images: string[]
  created_at: string
}

export interface CarOrderCalls {
  '/car/index': Call<PageQuery & PeriodQuery & { q?: string; status?: CarOrderStatus | ''; search?: Flag }, PagedList<CarOrderRow>>
  '/car/detail': Call<{ id: Id }, CarOrder>
  '/car/create': Call<CarOrderForm, { id: Id; revision: number }>
  '/car/complete': Call<{ id: Id }>
  /** `unpaid`: only if nobody has settled it meanwhile. */
  '/car/delete': Call<{ id: Id; unpaid?: Flag }>
}

export interface CarIssueCalls {
  '/car/issue/index': Call<{ order_id: Id }, { list: CarIssue[] }>
  /** The customer reads of it in his WeChat, where that is known: `told`. */
  '/car/issue/create': Call<{ order_id: Id; issue: string; images: JsonText<string[]> }, { told: Flag }>
}
