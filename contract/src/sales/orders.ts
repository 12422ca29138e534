// Stored orders of rooms, hand cards, cars and laundry, as they are priced.
import type { CardKind, CouponType, ProductKind } from '../codes'
import type { Flag, Id, Money } from '../wire'
import type { BillOffers, Chosen, FullMinusOffer } from './bill'
import type { BillPayment, Booked, TakesDeposits } from './checkouts'

/** What the quotes of stored orders say of offers. */
export interface OrderOffers extends BillOffers {
  coupon_discount_money_use_id: Chosen
  full_minus: FullMinusOffer[]
  /** The offer in use. */
  full_minus_info: FullMinusOffer | null
  /** What the member's stored value pays. */
  used_money: Money
}

/** How the price of a stored order is asked for. */
export interface QuoteTerms {
  /** Whether the member's cards may pay. */
  use_card?: Flag
  /** 1 begins anew, 2 keeps what was typed. */
  secend?: 1 | 2
}

/** What settles a stored order, whatever it holds. */
export interface OrderPayment extends BillPayment, TakesDeposits {
  remark?: string
  /** Empty: now. */
  created_at?: string
  /** What the operator takes off at the end. */
  discount?: Money
  autograph?: string
}

/** One line of a stored order: rooms, hand cards, cars and laundry price unit by unit. */
export interface PricedUnit {
  /** None: an amount that was written by hand. */
  product_id: Id | null
  product: { id: Id; type: ProductKind; name: string; attr_name: string; image: string } | null
  number: number
  /** With whatever lowers this line; and by list. */
  price: Money
  old_price: Money
  typed: Flag
  addons: { id: Id; name: string; price: Money }[]
  addon_price: Money
  /** The member's card that pays it; the item whose counts it uses comes first. */
  use_card: { id: Id; card_type: CardKind; card: { name: string }; products: { id: Id; product_id: Id }[] } | null
  use_coupon_id: Id | ''
  use_coupon_type: CouponType | ''
  use_coupon_name: string
  staffs: UnitStaff[]
}

export interface UnitStaff {
  id: Id
  staff_id: Id
  name: string
  is_zd: Flag
  self: Flag
  money: Money
  /** 1: it was typed, and stays when the price changes. */
  typed: Flag
  commission: { name: string; money: Money; achievement: Money }
}

/** Staff of a quoted line. What was typed is kept, any other amount is reckoned. Older phones do not say it: theirs is kept if it comes with `commission` and is not 0. */
export interface QuotedStaff {
  staff_id: Id
  is_zd?: Flag
  money?: Money
  typed?: Flag
  commission?: unknown
}

export interface QuotedUnit {
  product_id: Id
  /** As it was shown: a part of one may have been weighed again. */
  number?: number
  price?: Money
  typed?: Flag
  addons?: { id: Id }[]
  staffs?: QuotedStaff[]
}

export interface SettledStaff {
  staff_id: Id
  is_zd?: Flag
  money?: Money
  typed?: Flag
}

export interface SettledUnit {
  product_id: Id
  number?: number
  addons?: QuotedUnit['addons']
  /** What one unit costs. */
  users_product?: { product_price?: Money }
  typed?: Flag
  use_card_id?: Id | ''
  use_coupon_id?: Id | ''
  real_consume?: string
  staff_arr?: SettledStaff[]
}

/** What the receipt says of the cards that paid. */
export interface Settled extends Booked {
  use_card: { card_id: Id; card_type: CardKind; product_id: Id; card_surplus_number: number; card: { card: { name: string } } }[]
  used_card: {
    yue: { use_money: Money; balance: Money }
    zhekou: { name: string; use_money: Money; balance: Money }[]
  }
}
