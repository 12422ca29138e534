import type { CardSaleKind } from '../codes'
import type { Call, Id, JsonText, Money } from '../wire'
import type { Booked, Counted, SoldBill } from './checkouts'

export interface CardSaleCalls {
  '/users/card/post': Call<SoldBill & { card_id: Id; level_type?: number }, Booked>
  /** Tops up counts (`type` 2) or stored value (3). */
  '/users/card/post1': Call<
    SoldBill & { type: CardSaleKind; product?: JsonText<Counted[]>; money: Money; send_money?: Money; level_id?: Id | null },
    Booked
  >
}
