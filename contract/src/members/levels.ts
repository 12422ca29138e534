import type { OwnPriceKind, ProductKind } from '../codes'
import type { Call, Flag, Id, JsonText, Money, PageQuery } from '../wire'
import type { MemberRecord } from './profile'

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

/** What an item costs the members of a grade. */
export interface LevelItemOverride {
  product_id: Id
  type: OwnPriceKind
  price: Money | null
  /** Times ten, as all rates. */
  radio: number | null
}

/** Of a grade that exists, what is not sent stays as it is. */
export interface LevelForm extends Partial<Omit<MemberLevel, 'id' | 'total'>> {
  /** Empty: a new grade. */
  level_id?: Id
  /** All overrides that the grade keeps. */
  product_ids?: JsonText<LevelItemOverride[]>
  /** Or those that change; one without a value ends. */
  changed_products?: JsonText<LevelItemOverride[]>
  /** Members who get the grade, joined by ",": nobody loses it by being left out. */
  users_ids?: string
}

/** An item, with what the grade has for it. */
export interface LevelItem {
  id: Id
  type: ProductKind
  name: string
  attr_name: string
  image: string
  price: Money
  level_set: { type: OwnPriceKind | null; radio: number | null; price: Money | null }
}

interface Page<Row> {
  list: { data: Row[]; total: number; current_page: number }
}

export interface LevelCalls {
  /** Those reached first in front. */
  '/levelSet/levelList': Call<PageQuery, MemberLevel[]>
  '/levelSet/info': Call<{ id: Id }, MemberLevel & { products: LevelItemOverride[] }>
  '/levelSet/save': Call<LevelForm>
  '/levelSet/del': Call<{ id: Id }>
  '/levelSet/list': Call<PageQuery & { type: ProductKind; name?: string; level_id?: Id }, Page<LevelItem>>
  '/levelSet/usersList': Call<PageQuery & { class_id?: Id; name?: string }, Page<MemberRecord>>
}
