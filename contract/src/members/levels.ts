import type { Call, Flag, Id, Money, PageQuery } from '../wire'

/** A grade of members. Rates are times ten: 95 is 5 % off, 100 none. */
export interface MemberLevel {
  id: Id
  name: string
  goods_radio: number
  service_radio: number
  /** For amounts that are typed. */
  zd_radio: number
  /** 1: it does not count where the bill is paid without a card. */
  zk_switch: Flag
  /** Whether members rise to it once they have consumed so much. */
  self_advance: Flag
  money: Money
  /** Items with a price or a rate of their own. */
  total: number
}

export interface LevelCalls {
  '/levelSet/levelList': Call<PageQuery, MemberLevel[]>
}
