import type { Call, Flag, Id, JsonText, Money } from '../wire'
import type { Choice, OfferChoice, SoldLine } from './bill'
import type { BillInfo, BillPayment, Booked, StaffArrRow, TakesDeposits } from './checkouts'

interface WalkInBill extends BillInfo, BillPayment, TakesDeposits {
  /** None: a bill of the typed amount `money`. */
  products?: JsonText<SoldLine[]>
  money?: Money
  staff_arr?: JsonText<StaffArrRow[]>
  staff_arr_all?: JsonText<StaffArrRow[]>
  discount?: Money
  /** The held bill that it finishes. */
  stash_id?: Id | null
  /** The phone prints a receipt. */
  is_print?: Flag
}

export interface WalkInCalls {
  /** A sale to nobody in particular. */
  '/users/record/consume/fast': Call<WalkInBill & { full_minus_id?: Choice }, Booked>
  /** A sale to a member whose cards do not pay. */
  '/users/record/consume/all': Call<
    WalkInBill & OfferChoice & { users_id: Id; coupon_gift_ids?: Choice; coupon_bargain_price_ids?: Choice },
    Booked
  >
}
