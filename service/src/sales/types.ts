// What a bill is, from the first quote to its settlement.
import type { Id, Money } from '@velmora/contract/wire'

/** The checkout that a bill comes from. */
export type From =
  | 'count' | 'batch' | 'stored' | 'card' | 'topup' | 'walkin' | 'room' | 'hand'
  | 'car' | 'laundry' | 'mall' | 'repay' | 'exchange'

/** A choice among coupons or offers. */
export type Want = 'best' | 'none' | Id[]

export interface Staff {
  staff_id: Id
  /** The customer asked for him. */
  is_zd: 0 | 1
  /** He worked alone. */
  self: 0 | 1
  money?: Money
  achievement?: Money
}

export interface Line {
  /** None: an amount that was typed. */
  product_id?: Id
  number: string
  addons: Id[]
  price?: Money
  /** The price was typed by a person and is kept in every quote. */
  typed: boolean
  /** The line of a stored order. */
  item_id?: Id
  staffs: Staff[]
}

export interface Bill {
  from: From
  users_id?: Id
  lines: Line[]
  /** Which of the member's cards pays. */
  card: 'none' | 'auto' | 'balance' | Id
  gift: Want
  special: Want
  coupon: Want
  full_minus: Want
  reward: boolean
  /** The typed discount. */
  discount: Money
}

export interface CardSale {
  card_id?: Id
  real_collect: Money
  money?: Money
  send_money?: Money
  valid_date?: Date
  items: { product_id: Id; number: number }[]
  gifts: { product_id: Id; number: number }[]
  coupons: { id: Id; number: number }[]
  level_id?: Id
  level_type?: 1 | 2
}

export interface RecordInfo {
  remark?: string
  images?: string
  autograph?: string
  car_number?: string
  extra?: string
}

export interface Pay {
  pay: { id: Id; money: Money }[]
  /** The member's balance pays what is left, and may go below zero. */
  use_balance: boolean
  /** The amount due that the screen shows. */
  due?: Money
  created_at: Date
  /** The orders and held bills that are settled by this. */
  sources: { source: string; id: Id }[]
  sell?: CardSale
  info: RecordInfo
}

export interface Offer {
  id: Id
  full: Money
  minus: Money
}

export interface UsableCoupon {
  /** The member's coupon. */
  id: Id
  coupon_id: Id
  name: string
  type: 1 | 2 | 3 | 4
  full: Money
  reduce: Money
  discount: number
  bargain_price: Money
  product_ids: Id[]
  start_time: Date
  expire_time: Date
  /** What it would take off this bill. */
  off: Money
}

export interface Quote {
  lines: (Line & { old_price: Money; use_card?: Id; coupon?: Id })[]
  /** The sum of the list prices. */
  list: Money
  /** After the grade or the card's discount. */
  level: Money
  /** Paid by stored value. */
  used: Money
  /** What stored value leaves. */
  rest: Money
  coupons: { id: Id; off: Money }[]
  offer?: Offer
  offers: Offer[]
  usable: UsableCoupon[]
  reward: Money
  /** Before the typed discount. */
  before: Money
  due: Money
}
