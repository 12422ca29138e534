import type { Call, Flag, Id, JsonText, Money } from '../wire'
import type { OfferChoice, SoldLine } from './bill'
import type { BillInfo, BillPayment, Booked, StaffArrRow, TakesDeposits } from './checkouts'

export interface StoredValueCalls {
  /** Stored value: the balance, unless a card is named. */
  '/users/record/consume/money': Call<
    BillInfo &
      BillPayment &
      TakesDeposits &
      OfferChoice & {
        users_id: Id
        users_card_id?: Id | null
        products?: JsonText<SoldLine[]>
        consumption_amount?: Money
        staff_arr?: JsonText<StaffArrRow[]>
        staff_arr_all?: JsonText<StaffArrRow[]>
        insufficient_discount?: Money
        /** What the card leaves to pay comes off the balance, even below zero. */
        use_balance?: Flag
      },
    Booked
  >
}
