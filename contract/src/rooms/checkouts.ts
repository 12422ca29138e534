// A room's checkout settles its order with the hand cards that go with it; hand cards can be settled by themselves.
// The service prices the stored orders: phones send their lines back with what was changed on them, in the order of the quote.
import type { MemberCard } from '../members/cards'
import type { OfferChoice } from '../sales/bill'
import type {
  OrderOffers,
  OrderPayment,
  PricedUnit,
  QuotedStaff,
  QuotedUnit,
  QuoteTerms,
  Settled,
  SettledStaff,
  SettledUnit,
  UnitStaff,
} from '../sales/orders'
import type { Call, Flag, Id, JsonText, Money } from '../wire'
import type { HandCard, HandCardOrder } from './hand-cards'

/** A unit of a line. `real_consume` names the moment up to which time is charged, and goes back as it came. */
export interface RoomUnit extends PricedUnit {
  product_id: Id
  paid: Flag
  real_consume: string
}

/** A service that a box set has to pay. */
export interface BoxCardSlot {
  /** 0 until a card is chosen. */
  card_id: Id
  staffs: UnitStaff[]
  real_consume: string
}

export type PricedHandCard = Omit<HandCard, 'order'> & { order: Omit<HandCardOrder, 'product'> & { product: RoomUnit[] } }

export interface HandCardQuote extends OrderOffers {
  hand_card: PricedHandCard[]
  total: Money
  real_collect: Money
  /** 0: the member has no card that could pay. */
  user_type: number
}

export interface RoomQuote extends HandCardQuote {
  products: RoomUnit[]
  taohe: BoxCardSlot[]
}

export interface QuotedCardUnit extends QuotedUnit {
  use_card?: { id: Id } | null
  use_coupon_id?: Id | ''
  real_consume?: string
}

/** A card as the last quote answered it, with its lines. */
export interface QuotedHandCard {
  id: Id
  current_order_id?: Id
  order?: { product?: QuotedCardUnit[] } | null
}

/** 0 while no card has been chosen. `is_used`: this service uses it up. */
export interface QuotedBox {
  card_id: Id
  is_used?: Flag
  staffs?: QuotedStaff[]
}

export interface RoomQuoteRequest extends OfferChoice, QuoteTerms {
  /** The room, and the order that the phone shows: once another runs there, it is refused. */
  consume_id: Id
  order_id?: Id
  users_id?: Id | ''
  /** Empty in the first quote. */
  products?: JsonText<QuotedUnit[]>
  taohe?: JsonText<QuotedBox[]>
  hand_card?: JsonText<QuotedHandCard[]>
}

export interface SettledBox {
  /** The member's card. */
  use_card_id: Id
  /** 1: it is used up by now. */
  close?: Flag
  staff_arr?: SettledStaff[]
}

export interface RoomCheckoutCalls {
  '/room/consume/dealOrder': Call<RoomQuoteRequest, RoomQuote>
  /** The member's box sets that can still pay. */
  '/room/consume/cardList': Call<{ users_id: Id }, MemberCard[]>
  '/room/consume/order': Call<
    OrderPayment &
      OfferChoice & {
        consume_id: Id
        order_id?: Id
        /** Refused when the bill has another by now. */
        users_id?: Id | ''
        products?: JsonText<SettledUnit[]>
        taohe?: JsonText<SettledBox[]>
        /** With the number of each line's card. */
        handCardProducts?: JsonText<(SettledUnit & { hand_card: string })[]>
        extra?: string
      },
    Settled
  >
  '/room/handcard/commission': Call<
    QuoteTerms & Pick<OfferChoice, 'money_reward_switch'> & { user_id?: Id | ''; hand_cards: JsonText<QuotedHandCard[]> },
    HandCardQuote
  >
  /** The best offers apply, as in the quote. */
  '/room/handcard/payment': Call<OrderPayment & { user_id?: Id | ''; hand_cards: JsonText<QuotedHandCard[]> }, Settled>
}
