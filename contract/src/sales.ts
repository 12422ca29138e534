import type { Call, Flag, Id, JsonText, Money } from './wire'

/** 1 WeChat, 2 Alipay, 3 card terminal, 4 cash, 5 arrears, 6 other, 7 Douyin, 8 Meituan, 10 the code on the customer's phone. */
export type PaymentMethodId = 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 10

export interface PaymentMethodEntry {
  id: PaymentMethodId
  name: string
  img: string
}

export interface PaymentCalls {
  /** In the order that screens rely on: arrears fifth, the code on the customer's phone last. */
  '/payment/method': Call<undefined, { payment: PaymentMethodEntry[] }>
  '/payment/scanPay': Call<{ authCode: string; tradeAmt: Money }, { id: Id }>
  /** Refused once the charge has failed. */
  '/payment/status': Call<{ id: Id }, { payment_status: Flag }>
}

/** An employee on a line or on a whole bill, with what he earns by it and what it counts for. */
export interface LineStaff {
  id: Id
  name: string
  avatar: string
  job_id: Id | null
  job: { name: string }
  /** The customer asked for him; he worked alone. */
  is_zd: Flag
  self: Flag
  money: Money
  achievement: Money
}

/** An offer of the store: so much off a bill that reaches so much. Its times are Unix seconds, 0 for none. */
export interface FullMinusOffer {
  id: Id
  full: Money
  minus: Money
  start_time: number
  end_time: number
}

/** A coupon that a member could spend on a bill. */
export interface BillCoupon {
  id: Id
  /** 1 full-minus, 2 gift, 3 discount, 4 special price. */
  type: number
  store_coupon_name: string
  full: Money
  reduce: Money
  /** Times ten: 85 is 15 % off. */
  discount: number
  bargain_price: Money
  /** Days from its receipt. */
  validity: number
  coupon_product: { product: { id?: Id; name: string } }
}

/** A line of a bill as a phone sends it. `typed`: somebody changed its price by hand, so that it is kept. */
export interface BillLine {
  id: Id
  number: number | Money
  price?: Money
  /** Ids of its labels. */
  addons: Id[]
  typed?: Flag
}

export interface SentLine extends BillLine {
  staff: SentStaff[]
}

export interface SentStaff {
  id: Id
  is_zd: Flag
  self: Flag
}

export interface PricedLine {
  id: Id
  name: string
  attr_name: string
  addon_name: string
  addons: { id: Id; name: string; price: Money }[]
  addon_price: Money
  image: string
  /** 1 goods, 2 service. */
  type: number
  number: number
  /** Of one unit: what it costs here, and by list. */
  price: Money
  old_price: Money
  typed: Flag
  staff: SentStaff[]
}

/** What the customer wants of coupons or offers: ids, as a list or joined by ","; "xxxx" for none. Left empty, a quote takes the best. */
export type Choice = Id | string | (Id | string)[] | null
/** What a quote has chosen: "xxxx" where the customer wanted none. */
export type Chosen = Id | '' | 'xxxx'

export interface OfferChoice {
  coupon_discount_id?: Choice
  coupon_full_minus_id?: Choice
  full_minus_id?: Choice
  money_reward_switch?: Flag
}

/** Says which coupons and offers lower a bill, and which others could. */
export interface BillOffers {
  coupon_discount_canuse: BillCoupon[]
  coupon_full_minus_canuse: BillCoupon[]
  coupon_full_minus_use_id: Chosen
  full_minus_use_id: Chosen
  money_reward: Money
  total_money_reward: Money
}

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
    OfferChoice & { users_id: Id; products?: JsonText<SentLine[]>; money?: Money; calculate?: Flag; coupon_gift_ids?: Choice; coupon_bargain_price_ids?: Choice },
    { data: DiscountQuote }
  >
  /** Without a card, the balance pays. */
  '/users/record/enough': Call<
    OfferChoice & { users_id: Id; users_card_id: Id | null; products?: JsonText<SentLine[]>; consumption_amount?: Money; calculate?: Flag },
    { data: StoredValueQuote }
  >
}

/** Something that was served or sold, with who did it. `price`: what one unit counts for. */
export interface ServedLine {
  product_id: Id
  number: number | Money
  price?: Money
  addons: Id[]
  staff: SentStaff[]
}

export interface CommissionCalls {
  /** What staff would earn; answers one element for each line, in order. */
  '/productSet/goodsInfo': Call<
    {
      /** `consume`: a card pays; `fkk`, `fast`: none does; `zd`: a typed amount; `open`: a card is sold or topped up; `check`: mall goods are handed out. */
      type: 'consume' | 'fkk' | 'fast' | 'zd' | 'open' | 'check'
      /** Of `consume`: 1 counts, 2 the balance, 3 a box set, 4 a card with its own discount. Of `open`: 1 a card, 2 counts, 3 stored value. */
      event?: number
      users_id: Id | null
      products?: JsonText<ServedLine[]>
      card?: JsonText<ServedSale | null>
      money?: JsonText<ServedSale | null>
      /** The member's card, or its type; the card type that is sold. */
      card_id: Id | null
      card_type?: number
    },
    { staff: LineStaff[]; product: { id: Id | null } }[]
  >
}

/** A whole bill, a card that is sold, or a service of a box set. */
export interface ServedSale {
  product_id?: Id
  card_id?: Id
  price: Money
  number: number | Money
  staff: SentStaff[]
}

/** What the quotes of stored orders say of offers. */
export interface OrderOffers extends BillOffers {
  coupon_discount_money_use_id: Chosen
  full_minus: FullMinusOffer[]
  /** The offer in use. */
  full_minus_info: FullMinusOffer | null
}

/** One line of a stored order: rooms, hand cards, cars and laundry price unit by unit. */
export interface PricedUnit {
  /** None: an amount that was written by hand. */
  product_id: Id | null
  product: { id: Id; name: string; attr_name: string; image: string } | null
  number: number
  /** With whatever lowers this line; and by list. */
  price: Money
  old_price: Money
  typed: Flag
  addons: { id: Id; name: string; price: Money }[]
  addon_price: Money
  /** The member's card that pays it; the item whose counts it uses comes first. */
  use_card: { id: Id; card_type: number; card: { name: string }; products: { id: Id; product_id: Id }[] } | null
  use_coupon_id: Id | ''
  use_coupon_type: number | ''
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
  commission: { name: string; money: Money; achievement: Money }
}
