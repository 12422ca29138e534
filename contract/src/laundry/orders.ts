// Clothes that a laundry has taken in, and what washing them costs.
import type { CouponType, ProductKind } from '../codes'
import type { MemberRecord } from '../members/profile'
import type { OfferChoice } from '../sales/bill'
import type { BillPayment, TakesDeposits } from '../sales/checkouts'
import type { OrderOffers, PricedUnit, QuoteTerms } from '../sales/orders'
import type { Call, Flag, Id, Money, PagedList, PageQuery } from '../wire'

/** 1 while garments wait to be picked up, 2 once all have been handed back. */
export type LaundryOrderStatus = 1 | 2

/** What is said of a garment. */
export interface GarmentNotes {
  brand?: string
  color?: string
  size?: string
  /** Its flaws, and pictures of them joined by ",". */
  damage?: string
  damageimage?: string
  result?: string
  demand?: string
  attach?: string
  remark?: string
}

export interface GarmentAddon {
  id: Id
  name: string
  price: Money
}

/** One garment as the checkout posts it. */
export interface SentGarment extends GarmentNotes {
  /** Of a stored garment, whose order is paid when it is picked up. */
  id?: Id
  product_id: Id
  /** The labels of the catalogue that were chosen with it. */
  labels?: Id[]
  price: Money | number
  /** Somebody typed the price. */
  typed?: Flag
  addons?: GarmentAddon[]
  /** The hanger on which it goes. */
  stand_number?: Id | ''
  /** Set by the first quote: until then the price of a stored garment holds its add-ons. Only counts without `typed`. */
  users_product?: object
}

/** A stored garment. Its `price` holds its add-ons. */
export interface LaundryGarment extends Required<GarmentNotes> {
  id: Id
  product_id: Id
  product_name: string
  type: ProductKind
  attr_name: string
  images: string
  number: 1
  old_price: Money
  addons: GarmentAddon[]
  addon_price: Money
  price: Money
  stand_number: Id | ''
  stand_number_text: string
  /** 2: handed back. */
  status: 0 | 2
}

export interface LaundryOrder {
  id: Id
  user: Pick<MemberRecord, 'id' | 'name' | 'mobile'> | null
  clothes_count: number
  took_number: number
  /** When they were taken in. */
  created_at: string
  old_price: Money
  /** As agreed on, before cards and coupons. */
  total: Money
  /** What was paid. */
  real_price: Money
  payment_status: Flag
  status: LaundryOrderStatus
}

export interface QuotedGarment {
  product_id: Id
  price: Money
  old_price: Money
  addon_price: Money
  addons: GarmentAddon[]
  coupon_gift: { id: Id } | ''
  coupon_bargain_price: { id: Id } | ''
  use_coupon_name: string
  use_coupon_type: CouponType | ''
  use_card: PricedUnit['use_card'] | ''
}

export interface LaundryQuote extends OrderOffers {
  /** None: somebody who is no member. */
  user: MemberRecord | null
  /** In the order of the garments. */
  products: QuotedGarment[]
  /** Before cards, coupons and reward money. */
  total: Money
  real_collect: Money
  current_balance: Money
  used_balance: Money
  surplus_balance: Money
}

export interface LaundryChoices extends OfferChoice, QuoteTerms {
  /** Of the order that is paid when it is picked up. */
  id?: Id | ''
  users_id?: Id
  products: SentGarment[]
}

export interface LaundryBill extends LaundryChoices, BillPayment, TakesDeposits {
  /** 0: washed first, paid later. */
  payment: Flag
  autograph?: string
}

/** The hangers that somebody else had taken by then: their garments have none. */
export interface TakenHangers {
  id: Id
  taken: string[]
}

export interface LaundryCheckoutCalls {
  '/clothes/preview': Call<LaundryChoices, LaundryQuote>
  '/clothes/order': Call<LaundryBill, TakenHangers>
  '/clothes/payment': Call<LaundryBill, TakenHangers>
}

export interface LaundryOrderCalls {
  '/clothes/list': Call<PageQuery & { status: LaundryOrderStatus; search?: string }, PagedList<LaundryOrder>>
  '/clothes/detail': Call<{ id: Id }, LaundryOrder & { products: LaundryGarment[] }>
  /** Ids joined by ",". */
  '/clothes/takeClothes': Call<{ products_id: string; order_id: Id }>
}
