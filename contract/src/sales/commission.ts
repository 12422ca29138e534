import type { CardKind, CardSaleKind, CardThatPays } from '../codes'
import type { Call, Id, JsonText, Money } from '../wire'
import type { LineStaff, SentStaff } from './bill'

/** Something that was served or sold, with who did it. `price`: what one unit counts for. */
export interface ServedLine {
  product_id: Id
  number: number | Money
  price?: Money
  /** What is charged for one, where the list price counts: stored value may have cost less than it pays. */
  charged?: Money
  addons: Id[]
  staff: SentStaff[]
}

/** A whole bill, a card that is sold, or a service of a box set. */
export interface ServedSale {
  product_id?: Id
  card_id?: Id
  price: Money
  charged?: Money
  number: number | Money
  staff: SentStaff[]
}

export interface CommissionCalls {
  /** What staff would earn; answers one element for each line, in order. */
  '/productSet/goodsInfo': Call<
    {
      /** `consume`: a card pays; `fkk`, `fast`: none does; `zd`: a typed amount; `open`: a card is sold or topped up; `check`: mall goods are handed out. */
      type: 'consume' | 'fkk' | 'fast' | 'zd' | 'open' | 'check'
      /** Of `check`: what was paid for its goods counts. */
      order_id?: Id
      /** Of `consume`, and of `open`. */
      event?: CardThatPays | CardSaleKind
      users_id: Id | null
      products?: JsonText<ServedLine[]>
      card?: JsonText<ServedSale | null>
      money?: JsonText<ServedSale | null>
      /** The member's card, or its type; the card type that is sold. */
      card_id: Id | null
      card_type?: CardKind
    },
    { staff: LineStaff[]; product: { id: Id | null } }[]
  >
}
