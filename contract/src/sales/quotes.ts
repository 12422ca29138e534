import type { Call, Flag, Id, JsonText, Money } from '../wire'
import type { BillCoupon, BillOffers, Choice, Chosen, FullMinusOffer, OfferChoice, PricedLine, SentLine } from './bill'

/** The price of a sale to nobody in particular. */
export interface WalkInQuote {
  full_minus: FullMinusOffer[]
  max_id: Id | ''
  max_discount: Money
  total_price: Money
}

/** The price of what a member pays without a card. */
export interface DiscountQuote extends BillOffers {
  product: PricedLine[]
  old_total: Money
  total: Money
  level_price: Money
  total_real: Money
  /** What the store's offer takes off. */
  max_discount: Money
  coupon_gift_canuse: BillCoupon[]
  coupon_gift_use_ids: (Id | 'xxxx')[]
  /** One list for each item. */
  coupon_bargain_price_canuse: BillCoupon[][]
  coupon_bargain_price_use_ids: (Id | 'xxxx')[]
  coupon_discount_price_use_id: Chosen
  full_minus: FullMinusOffer[]
}

/** The price of what stored value pays, as far as it goes. */
export interface StoredValueQuote extends BillOffers {
  all_product: PricedLine[]
  total_old_price: Money
  total_money: Money
  level_price: Money
  /** Paid by the card, and what that leaves to pay. */
  use_money: Money
  dk_money: Money
  insufficient_money: Money
  real_money: Money
  /** Left on the card afterwards. */
  balance: Money
  coupon_discount_use_id: Chosen
  full_minus_canuse: FullMinusOffer[]
}

export interface QuoteCalls {
  '/users/record/consume/fast/discount': Call<{ money: Money }, WalkInQuote>
  /** `calculate`: the first quote of a bill, with prices as they came from the catalogue. */
  '/users/record/consume/all/discount': Call<
    OfferChoice & {
      users_id: Id
      products?: JsonText<SentLine[]>
      money?: Money
      calculate?: Flag
      coupon_gift_ids?: Choice
      coupon_bargain_price_ids?: Choice
    },
    { data: DiscountQuote }
  >
  /** Without a card, the balance pays. */
  '/users/record/enough': Call<
    OfferChoice & { users_id: Id; users_card_id: Id | null; products?: JsonText<SentLine[]>; consumption_amount?: Money; calculate?: Flag },
    { data: StoredValueQuote }
  >
}
