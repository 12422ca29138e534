import type { Call, Id, JsonText, Money } from '../wire'
import type { BillInfo, Booked, Counted, StaffArrRow } from './checkouts'

export interface CountCalls {
  /** Counts of one card; `id` of a line is the card's item, and staff are rewarded by its `price` where any item may be chosen; elsewhere it has no effect. */
  '/users/record/consume': Call<
    BillInfo & {
      users_id: Id
      users_card_id: Id
      users_product: JsonText<(Counted & { price?: Money })[]>
      staff_arr?: JsonText<StaffArrRow[]>
    },
    Booked
  >
  /** The same counts from a card of each member, or from none. */
  '/MultiConsume/timesCard': Call<
    BillInfo & {
      users: JsonText<{ id: Id; name: string }[]>
      products: JsonText<{ product_id: Id; number: number }[]>
      staff_arr?: JsonText<StaffArrRow[]>
    }
  >
  /** A box set without limit is used up. */
  '/users/card/close': Call<{ id: Id }>
}
