// The service prices the stored order of a car: phones send its units back with what was changed on them.
import type { MemberRecord } from '../members/profile'
import type { OfferChoice } from '../sales/bill'
import type { Booked } from '../sales/checkouts'
import type { OrderOffers, OrderPayment, PricedUnit, QuotedStaff, QuotedUnit, QuoteTerms, SettledStaff, SettledUnit } from '../sales/orders'
import type { Call, Id, JsonText, Money } from '../wire'
import type { HandWritten } from './orders'

/** A unit as it is priced: `id` is that of its line. */
export type CarCheckoutLine = PricedUnit & { id: Id }

/** The part that was written by hand. `price` is what is charged for it, to a card or in cash; empty where there is none. */
export interface CarCustomPart {
  price: Money | ''
  old_price: Money | ''
  staffs: PricedUnit['staffs']
  use_card: PricedUnit['use_card']
}

export interface CarCheckoutQuote extends OrderOffers {
  revision: number
  products: CarCheckoutLine[]
  money: CarCustomPart
  custom: JsonText<HandWritten[]>
  user: MemberRecord
  car_number: string
  total: Money
  real_collect: Money
}

export interface CarQuoteRequest extends OfferChoice, QuoteTerms {
  id: Id
  /** Empty in the first quote. */
  products?: JsonText<(QuotedUnit & { id: Id })[]>
  /** Staff of the part that was written by hand. */
  money?: JsonText<{ staffs?: QuotedStaff[] }>
}

export interface CarSettlement extends OfferChoice, OrderPayment {
  id: Id
  products: JsonText<(SettledUnit & { id: Id })[]>
  /** With the card that the phone showed for it, and what it came to. */
  money?: JsonText<{ staffs?: SettledStaff[]; use_card_id?: Id | ''; old_price?: Money }>
}

export interface CarCheckoutCalls {
  '/car/commission': Call<CarQuoteRequest, CarCheckoutQuote>
  '/car/payment': Call<CarSettlement, Booked>
}
