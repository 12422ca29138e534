// What a bill is, from the first quote to its settlement.
import type { HandWritten } from '@velmora/contract/cars/orders'
import type { CardKind, CouponType, ProductKind } from '@velmora/contract/codes'
import type { PaymentLine } from '@velmora/contract/sales/payment'
import type { Id, Money } from '@velmora/contract/wire'
import type { Staff } from '../staff/earnings'
import type { Checkout } from './rules'

/** A choice among coupons or offers. */
export type Want = 'best' | 'none' | Id[]

export interface Line {
  /** None: an amount that was typed. */
  product_id?: Id
  /** What such an amount is for, where its bill says so. */
  name?: string
  number: string
  /** The labels chosen with it. */
  addons: Id[]
  /** Of one unit, labels included, as the phone shows it; the amount itself where one was typed. */
  price?: Money
  /** Somebody typed the price, so it is kept. Left out by phones that do not say: then a price that is none of ours was typed. */
  typed?: boolean
  /** The list price of the time charge, which no catalogue knows. */
  charge?: Money
  /** What the catalogue asked when it was ordered, where that still holds. */
  asked?: Pick<Item, 'price' | 'vip_price'>
  /** What the member was to pay when he ordered: only a card with prices of its own lowers it. */
  agreed?: Money
  /** How long that was: it stands beside the name, on the receipt, too. */
  spent?: string
  /** Paid before: shown, but neither charged nor booked again. */
  paid?: boolean
  /** The box set that was chosen to pay it, and whether that is used up by now. */
  box?: Id
  close?: boolean
  /** The line of a stored order. */
  item_id?: Id
  staffs: Staff[]
}

export interface Bill {
  from: Checkout
  users_id?: Id
  lines: Line[]
  /** Which of the member's cards pays. */
  card: 'none' | 'auto' | 'balance' | Id
  /** Those that the phone showed: where somebody has used one up since, no other pays in its place. */
  shown?: Id[]
  gift: Want
  special: Want
  coupon: Want
  full_minus: Want
  /** Reward money pays as much as it can, or at most as much as this. */
  reward: boolean | Money
  /** The typed discount. */
  discount: Money
  /** The member pays what anybody pays: the calculator does not price for him. */
  guest?: boolean
  /** When the bill was opened: offers of that moment still hold. */
  created_at?: Date
  /** When guests came who pay as they leave: what was good then still is. */
  came_at?: Date
  /** When the customer ordered, where he pays later: they hold, too. */
  ordered_at?: Date
  /** The store's offer that lowered his order, as it stood then. */
  ordered_offers?: Offer[]
  /** A quote puts the best in the place of choices that the bill no longer reaches; a settlement does without. */
  instead?: 'best'
}

/** A new card (`card_id`), counts (`items`) or stored value for `money`. */
export interface CardSale {
  card_id?: Id
  /** What was agreed on, arrears included. */
  real_collect: Money
  money?: Money
  /** Stored value on top. */
  send_money?: Money
  /** Until when stored value is good; none: for ever. */
  valid_date?: Date
  items: Counted[]
  gifts: Counted[]
  coupons: Counted[]
  level_id?: Id
  /** 2: the member takes the card's grade in place of his own. */
  level_type?: 1 | 2
}

export interface Counted {
  id: Id
  number: number
}

interface RecordInfo {
  remark?: string
  images?: string
  autograph?: string
  order_no?: string
  car_number?: string
  extra?: string
  car_order_id?: Id
  custom?: HandWritten[]
}

export interface Pay {
  pay: PaymentLine[]
  /** The member's balance pays what is left, and may go below zero. */
  use_balance: boolean
  /** The amount due that the screen shows, and what it is told if that has changed. */
  due?: Money
  prices?: Money[]
  /** The bills of what was paid in advance: that comes off this one. */
  deposits?: Id[]
  /** Added last, since neither grade nor coupon lowers it. */
  freight?: Money
  created_at: Date
  /** The orders and held bills that are settled by this. */
  sources: { source: string; id: Id }[]
  sell?: CardSale
  /** A prize: its member has neither come nor bought anything. */
  won?: boolean
  info: RecordInfo
}

/** An offer of the store: so much off a bill that reaches so much. */
export interface Offer {
  id: Id
  full: Money
  minus: Money
  start_time: Date | null
  end_time: Date | null
}

export interface MemberCoupon {
  /** The member's own coupon, not what it was made from. */
  id: Id
  coupon_id: Id
  name: string
  type: CouponType
  full: Money
  reduce: Money
  discount: number
  bargain_price: Money
  validity: number
  /** What it is good for; nothing named: everything. */
  products: { id: Id; name: string }[]
  start_time: Date
  expire_time: Date
}

export interface Item {
  id: Id
  type: ProductKind
  name: string
  attr_name: string
  image: string
  price: Money
  vip_price: Money | null
  cost: Money
}

export interface Label {
  id: Id
  name: string
  price: Money
}

/** A member's card that pays: with stored value (kind 2, which is the balance, and 4), else with counts, of one item unless all share them. */
export interface Payer {
  id: Id
  card_type: CardKind
  item?: Id
}

/** A line with one payer: where a card pays only some of its units, a line becomes two. */
export interface QuoteLine extends Line {
  /** Its place in the bill. */
  index: number
  item?: Item
  labels: Label[]
  /** One unit at the list price, at that of the grade or card, and as shown: with its coupon, where a checkout shows that. */
  old_price: Money
  level_price: Money
  price: Money
  typed: boolean
  use_card?: Payer
  /** The coupon that lowered it. */
  coupon?: Id
}

export interface Quote {
  lines: QuoteLine[]
  /** The sum of the list prices. */
  list: Money
  /** After the grade or the card's discount, without what counts pay. */
  level: Money
  /** What the grade took off, and the items' own prices for members. */
  graded: Money
  vip: Money
  /** Paid by stored value, and by which cards: the one of kind 2 is the balance. A card that was chosen is named even if it holds nothing. */
  used: Money
  stored: { card: Id; money: Money; left: Money }[]
  /** What stored value leaves. */
  rest: Money
  /** The coupons spent. */
  coupons: { id: Id; off: Money }[]
  /** The store's offer that is applied, and those that the bill reaches. */
  offer?: Offer & { off: Money }
  offers: Offer[]
  /** The member's coupons that could lower this bill. */
  usable: MemberCoupon[]
  reward: Money
  /** What the member had before: reward money, and the balance. */
  memberHad: { reward: Money; balance: Money }
  /** Before the typed discount. */
  beforeDiscount: Money
  due: Money
}
