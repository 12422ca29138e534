// The parts of a bill, from its first price to its settlement.
import type { CouponType, ProductKind } from '../codes'
import type { Flag, Id, Money } from '../wire'

/** An employee on a line or on a whole bill, with what he earns by it and what it counts for. */
export interface LineStaff {
  id: Id
  name: string
  avatar: string
  job_id: Id | null
  job: { name: string }
  /** The customer asked for him; he worked alone. */
  is_zd: Flag
  self: Flag
  money: Money
  achievement: Money
}

/** An offer of the store: so much off a bill that reaches so much. Its times are Unix seconds, 0 for none. */
export interface FullMinusOffer {
  id: Id
  full: Money
  minus: Money
  start_time: number
  end_time: number
}

/** A coupon that a member could spend on a bill. */
export interface BillCoupon {
  id: Id
  type: CouponType
  store_coupon_name: string
  full: Money
  reduce: Money
  /** Times ten: 85 is 15 % off. */
  discount: number
  bargain_price: Money
  /** Days from its receipt. */
  validity: number
  coupon_product: { product: { id?: Id; name: string } }
}

/** A line of a bill as a phone sends it. `typed`: somebody changed its price by hand, so that it is kept. */
export interface BillLine {
  id: Id
  number: number | Money
  price?: Money
  /** Ids of its labels. */
  addons: Id[]
  typed?: Flag
}

/** A line that is sold: `staff` served it, and `staff_arr` says more of them. Older phones leave it empty for goods. */
export interface SoldLine extends BillLine {
  staff?: Id[]
}

export interface SentLine extends BillLine {
  staff: SentStaff[]
}

export interface SentStaff {
  id: Id
  is_zd: Flag
  self: Flag
}

export interface PricedLine {
  id: Id
  name: string
  attr_name: string
  addon_name: string
  addons: { id: Id; name: string; price: Money }[]
  addon_price: Money
  image: string
  type: ProductKind
  number: number
  /** Of one unit: what it costs here, and by list. */
  price: Money
  old_price: Money
  typed: Flag
  staff: SentStaff[]
}

/** What the customer wants of coupons or offers: ids, as a list or joined by ","; "xxxx" for none. Left empty, a quote takes the best. */
export type Choice = Id | string | (Id | string)[] | null

/** What a quote has chosen: "xxxx" where the customer wanted none. */
export type Chosen = Id | '' | 'xxxx'

export interface OfferChoice {
  coupon_discount_id?: Choice
  coupon_full_minus_id?: Choice
  full_minus_id?: Choice
  money_reward_switch?: Flag
}

/** Says which coupons and offers lower a bill, and which others could. */
export interface BillOffers {
  coupon_discount_canuse: BillCoupon[]
  coupon_full_minus_canuse: BillCoupon[]
  coupon_full_minus_use_id: Chosen
  full_minus_use_id: Chosen
  money_reward: Money
  total_money_reward: Money
}
