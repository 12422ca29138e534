// What a member wants of the coupons and offers that could lower his bill, as bill and pickers tell each other.
import type { Choice, OfferChoice } from '@velmora/contract/sales/bill'
import type { DiscountQuote } from '@velmora/contract/sales/quotes'
import type { Id, Money } from '@velmora/contract/wire'

/** `check`: the bill uses it. */
export type Marked<Offer> = Offer & { check: boolean }

export const withCheck = <Offer extends { id: Id }>(offers: Offer[], inUse: unknown[]): Marked<Offer>[] =>
  offers.map(offer => ({ ...offer, check: inUse.includes(offer.id) }))

/** Says that the customer wants none; nothing at all leaves the choice to the service. */
export const noneWanted = 'xxxx'

export const idsOf = (chosen: { id: Id }[]): string => chosen.map(({ id }) => id).join(',') || noneWanted

/** Goes with every question for the price of a bill. */
export interface OfferIds extends OfferChoice {
  users_id: Id
  /** Before anything is taken off. */
  money: Money
  coupon_gift_ids: Choice
  coupon_bargain_price_ids: Choice
}

/** What pickers call on the bill of a member. */
export interface MemberBill {
  /** 1 gift coupons, 2 special-price coupons, 3 the store's offer: takes their ids, joined by ",", or "xxxx". */
  coupup: (kind: 1 | 2 | 3, ids: string) => void
  /** Takes over a price that the picker has asked for. */
  getselt: (quote: DiscountQuote) => void
}
