// What checkouts post once the customer pays. Lists travel as JSON text.
import type { BillLine, Choice, OfferChoice, PaymentMethodId } from './sales'
import type { Call, Flag, Id, JsonText, Money } from './wire'

export interface PaymentLine {
  id: PaymentMethodId
  money: Money
}

/** An employee of a bill or, with `product_id`, of one of its lines. */
export interface StaffArrRow {
  product_id?: Id
  staff_id: Id
  is_zd: Flag
  self?: Flag
  /** His commission, kept if the operator may change it; with `typed` 0 it is only what a preview said, and reckoned anew. */
  money?: Money
  typed?: Flag
}

export interface BillInfo {
  remark?: string
  order_no?: string
  /** Addresses joined by ",". */
  images?: string
  autograph?: string
  car_number?: string
  /** Empty: now. */
  created_at?: string | null
}

/** How a bill is paid. `due` is the amount that the screen shows: another one is refused. */
export interface BillPayment {
  payment_method?: JsonText<PaymentLine[]>
  due?: Money
}

interface WalkInBill extends BillInfo, BillPayment {
  /** None: a bill of the typed amount `money`. */
  products?: JsonText<BillLine[]>
  money?: Money
  staff_arr?: JsonText<StaffArrRow[]>
  staff_arr_all?: JsonText<StaffArrRow[]>
  discount?: Money
  /** The held bill that it finishes. */
  stash_id?: Id | null
}

export interface Counted {
  id: Id
  number: number
}

interface SoldBill extends Omit<BillInfo, 'created_at'>, BillPayment {
  users_id: Id
  /** What was agreed on, arrears included. */
  real_collect: Money
  /** The member's balance pays. */
  use_balance?: Flag
  open_time?: string | null
  /** Until when stored value is good; empty: for ever. */
  valid_date?: string | null
  /** Gifts. */
  additional?: JsonText<{ product: Counted[] }>
  coupons?: JsonText<Counted[]>
  staff_arr?: JsonText<StaffArrRow[]>
}

type Booked = { id: Id }

export interface CheckoutCalls {
  /** Counts of one card; `id` of a line is the card's item. */
  '/users/record/consume': Call<
    BillInfo & { users_id: Id; users_card_id: Id; users_product: JsonText<(Counted & { price?: Money })[]>; staff_arr?: JsonText<StaffArrRow[]> },
    Booked
  >
  /** The same counts from a card of each member, or from none. */
  '/MultiConsume/timesCard': Call<
    BillInfo & { users: JsonText<{ id: Id; name: string }[]>; products: JsonText<{ product_id: Id; number: number }[]>; staff_arr?: JsonText<StaffArrRow[]> }
  >
  /** Stored value: the balance, unless a card is named. */
  '/users/record/consume/money': Call<
    BillInfo &
      BillPayment &
      OfferChoice & {
        users_id: Id
        users_card_id?: Id | null
        products?: JsonText<BillLine[]>
        consumption_amount?: Money
        staff_arr?: JsonText<StaffArrRow[]>
        staff_arr_all?: JsonText<StaffArrRow[]>
        insufficient_discount?: Money
        /** What the card leaves to pay comes off the balance, even below zero. */
        use_balance?: Flag
      },
    Booked
  >
  /** A sale to nobody in particular. */
  '/users/record/consume/fast': Call<WalkInBill & { full_minus_id?: Choice }, Booked>
  /** A sale to a member whose cards do not pay. */
  '/users/record/consume/all': Call<WalkInBill & OfferChoice & { users_id: Id; coupon_gift_ids?: Choice; coupon_bargain_price_ids?: Choice }, Booked>
  '/users/card/post': Call<SoldBill & { card_id: Id; level_type?: number }, Booked>
  /** Tops up counts (`type` 2) or stored value (3). */
  '/users/card/post1': Call<SoldBill & { type: number; product?: JsonText<Counted[]>; money: Money; send_money?: Money; level_id?: Id | null }, Booked>
  /** A box set without limit is used up. */
  '/users/card/close': Call<{ id: Id }>
  '/users/repayment': Call<{ users_id: Id; money: Money; remark?: string; payment_method?: JsonText<PaymentLine[]> }, Booked>
  '/users/exchange': Call<{ users_id: Id; products: JsonText<Counted[]> }, Booked>
  '/log/refund': Call<{ id: Id }>
}
