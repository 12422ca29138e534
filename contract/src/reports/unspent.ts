// What members hold and have not consumed yet.
import type { CardKind } from '../codes'
import type { Call, Id, Money, PageQuery } from '../wire'

interface Holder {
  id: Id
  avatar: string
  name: string
  mobile: string
}

interface Left {
  name: string
  num: number
}

export interface UnspentCalls {
  '/users/balanceTotal': Call<
    {},
    {
      count: number
      total_money: Money
      /** On cards with a discount of their own, all together and by kind of card. */
      total_zk_money: Money
      zk: { name: string; total_zk: Money }[]
    }
  >
  '/users/balanceList': Call<PageQuery, { data: (Holder & { money: Money; total_zk: Money })[]; total: number }>
  '/users/frequencyTotal': Call<
    {},
    {
      count: number
      total_num: number
      /** Counts left, by kind of card. */
      card1: Left[]
      /** How many members hold cards without limit: for a time, and box sets. */
      card2: Left[]
      card3: Left[]
    }
  >
  /** `cc`: how many items; `num`: how many counts. */
  '/users/frequencyList': Call<PageQuery, { data: (Holder & { cc: number; num: number })[]; total: number }>
  '/users/frequencyTc': Call<{ users_id: Id }, { name: string; number: number; number_type: number; card_type: CardKind }[]>
}
