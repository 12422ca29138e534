// Everything that the price of a bill depends on, as it stands when the bill is priced.
import type { CardKind, CountLimit, OwnPriceKind } from '@velmora/contract/codes'
import type { Id, Money } from '@velmora/contract/wire'
import type { Item, Label, MemberCoupon, Offer } from '../types'

export interface Facts {
  items: Map<Id, Item>
  labels: Map<Id, Label>
  member?: Member
  offers: Offer[]
  /** Coupons may be spent on a bill that a card pays in part. */
  coupon_scope: boolean
}

export interface Member {
  money_reward: Money
  grade?: Grade
  cards: Card[]
  coupons: MemberCoupon[]
}

/** Rates are times ten: 90 is 10 % off. */
export interface Grade {
  goods_radio: number
  service_radio: number
  zd_radio: number
  zk_switch: number
  items: Map<Id, OwnPrice>
}

/** What a grade or a card asks for one item. */
export interface OwnPrice {
  type: OwnPriceKind
  radio: number | null
  price: Money | null
}

/** A member's card that may pay now. The balance is the card of kind 2. */
export interface Card {
  id: Id
  card_type: CardKind
  end_time: Date | null
  /** Stored value, of kinds 2 and 4; only kind 4 has prices of its own. */
  use_money: Money
  discount: number
  prices: Map<Id, OwnPrice>
  /** The items that its discount is for, where it is not for all. */
  only?: Id[]
  /** Each item has its own counts, except that those of kind 7 share the card's. */
  surplus_number: number
  items: { product_id: Id; number: number; number_type: CountLimit }[]
}
