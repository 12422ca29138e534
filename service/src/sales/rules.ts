// What each checkout may do: one row for each.
import { ConsumptionRecordType } from '@velmora/contract/codes'

export interface Rules {
  /** The record that it leaves. */
  recordType: ConsumptionRecordType
  /** Counts of the member's cards and nothing else; one card for as much of the whole bill as it holds; or each line by whichever card has it. Money pays the rest. */
  cards: 'counts' | 'whole' | 'lines'
  /** A member's cards may ask for his password. */
  password: boolean
  /** The store may want to know who served. */
  staff: boolean
  /** Whoever makes out the bill may set its prices. */
  freePrices: boolean
  /** It is dated as one likes: it tells when the customer came. */
  freelyDated: boolean
  /** A line shows in its price what its coupon took off. */
  showsCoupons: boolean
  /** No coupon lowers a price that was typed: the phone sends back what is left of it, which would be lowered once more. */
  finalPrices: boolean
  /** No card pays, so that grades which want one do not count. */
  withoutCard: boolean
  /** The store's offers are for members, and a choice that the bill no longer reaches is dropped, not replaced. */
  strictOffers: boolean
  /** Its customer has come: what he had paid for his booking is taken off, or goes to his balance. */
  takesDeposits: boolean
  /** What it bills was ordered before: that is good, whether or not the store has the item by now. */
  ordered: boolean
  /** The online mall: goods leave, and staff earn, when the goods are handed out. */
  online: boolean
}

const usualRules: Rules = {
  recordType: ConsumptionRecordType.paid,
  cards: 'lines',
  password: true,
  staff: true,
  freePrices: false,
  freelyDated: false,
  showsCoupons: false,
  finalPrices: false,
  withoutCard: false,
  strictOffers: false,
  takesDeposits: true,
  ordered: false,
  online: false,
}
const orderRules: Rules = { ...usualRules, staff: false, freelyDated: true, showsCoupons: true, finalPrices: true, ordered: true }

const checkouts = {
  count: { ...usualRules, recordType: ConsumptionRecordType.counts, cards: 'counts', freePrices: true },
  /** Of a whole class at once: nobody types his password there. */
  batch: { ...usualRules, recordType: ConsumptionRecordType.batch, cards: 'counts', freePrices: true, password: false },
  stored: { ...usualRules, recordType: ConsumptionRecordType.storedValue, cards: 'whole' },
  walkin: { ...usualRules, withoutCard: true },
  room: orderRules,
  hand: orderRules,
  car: { ...orderRules, freePrices: true },
  laundry: { ...usualRules, staff: false, freePrices: true, showsCoupons: true, strictOffers: true, ordered: true },
  /** Paid online, with nobody at the counter. */
  prepaid: { ...usualRules, password: false, staff: false, takesDeposits: false },
  mall: { ...usualRules, password: false, staff: false, freePrices: true, takesDeposits: false, ordered: true, online: true },
} satisfies Record<string, Rules>

/** The checkout that a bill comes from. */
export type Checkout = keyof typeof checkouts

export const rulesOf = ({ from }: { from: Checkout }): Rules => checkouts[from]
