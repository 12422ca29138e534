import type { Call, Flag, Id, JsonText, Money, PageQuery, PagedList } from '../wire'
import type { CustomField, FieldValue } from './fields'
import type { VehicleForm } from './vehicles'

/** A switch that travels as 1 for off and 2 for on. */
export type OnOff = 1 | 2

/** A phone number with its middle hidden; anything else as it is. */
export function hideMobile(number: string): string {
  return number.replace(/(\d{3})\d{4}(\d{4})/, '$1****$2')
}

/** Nothing is chosen while it is empty. */
export interface Named {
  id?: Id
  name?: string
}

/** One member. Times are Unix seconds, 0 for none, unless they are named a date: those are text, empty for none. */
export interface MemberRecord {
  id: Id
  store_id: Id
  /** The store that he belongs to: it may be another one of the chain. */
  store: { id: Id; number: string }
  name: string
  avatar: string
  /** With its middle hidden for those who may not see it. */
  mobile: string
  card_number: string
  /** "1" male, "2" female. */
  gender: '' | '1' | '2'
  /** 0 solar, 1 lunar. */
  birthday_type: Flag
  /** YYYY-MM-DD, in the calendar of `birthday_type`. */
  birthday_date: string
  /** The same as MM/DD/YYYY, of lunar birthdays only. */
  lunar_birthday: string
  remark: string
  /** Set once he has bound himself to the store's service account. */
  openid: string
  /** Whether his cards ask for a password, and whether he signs. */
  password_open: OnOff
  is_autograph: OnOff
  level_id: Id | null
  level: Named
  level_finishtime: number
  /** 2 while a grade counts for him. */
  level_data: 1 | 2
  /** Who brought him. */
  parent_id: Id | null
  parent: Named
  /** Stored value, and all that he ever got. */
  money: Money
  total: Money
  valid_date: string
  is_expire: Flag
  expire_text: string
  money_reward: Money
  total_reward: Money
  integral: number
  total_integral: number
  arrears: Money
  consume: Money
  /** When he last consumed, as a date and in seconds. */
  dissipate_date: string
  dissipate: number
  /** How often counts were bought. */
  users_card_number: number
  coupon_number: number
  /** Whether he holds a card. */
  type: Flag
  /** His main plate, and all of them joined by ",". */
  car_number: string
  car_numbers: string
  insure_expire: number
  /** Days before that date on which to remind. */
  insure_remind: number
  created_at: string
  /** In the list of those who brought others: how many, and what is left of the reward money that he got for them. */
  son_number?: number
  tg_money?: Money
  /** In the list of those whom one member brought: the reward money that he got through this one. */
  send_tg_money?: Money
}

/** A group of filters: `value` names each choice by what is sent for it in the field `key`. */
export interface MemberFilterColumn {
  key: 'card_type' | 'user_level' | 'birthday' | 'money' | 'consume' | 'unconsume' | 'is_delete'
  name: string
  value: Record<string, string>
}

export interface MemberQuery extends PageQuery {
  /** A part of his name, phone, card number or plate. */
  name?: string
  /** `name` is a whole plate: others that contain it are not meant. */
  is_plate?: Flag
  /** Long not seen; owing; the ten who spent most; never bought. */
  is_sleep?: Flag
  is_arrears?: Flag
  consume_ten?: Flag
  is_zero?: Flag
  is_delete?: Flag
  /** Asked for by checkouts. It leaves nobody out: who has no card may buy one. */
  for_consume?: Flag
  /** Those who were brought by somebody; those who brought somebody; those whom this member brought. */
  is_son?: Flag
  is_parent?: Flag
  parent_id?: Id
  /** Kinds of cards, joined by ",". */
  card_type?: string
  user_level?: string
  birthday?: string
  money?: string
  consume?: string
  unconsume?: string
}

export interface MemberList extends PagedList<MemberRecord> {
  last_page: number
  /** All members of the store, those with a card, and those without. */
  all_number: number
  card_number: number
  fit_number: number
  search: MemberFilterColumn[]
  /** With `is_sleep`: after how many days without a purchase a member is on it. */
  sleep_days?: number
}

/** What is absent stays as it is. */
export interface MemberForm {
  /** Empty: a new member. */
  id?: Id | null
  name?: string
  mobile?: string
  avatar?: string
  card_number?: string
  gender?: string
  birthday_type?: Flag
  birthday?: string
  remark?: string
  password_open?: OnOff
  /** Six digits; empty keeps the old one. */
  password?: string
  is_autograph?: OnOff
  level_id?: Id | null
  level_finishtime?: string | null
  parent_id?: Id | null
  car_number?: string
  /** Further plates, joined by ",". */
  car_numbers?: string
  insure_expire?: string | null
  insure_remind?: number
  field?: JsonText<FieldValue[]>
  cars?: JsonText<VehicleForm[]>
}

export interface ProfileCalls {
  '/users': Call<MemberQuery, MemberList>
  /** All whom that list finds. */
  '/users/all/id': Call<Omit<MemberQuery, keyof PageQuery> | undefined, { ids: Id[] }>
  '/users/info': Call<{ id: Id }, { user: MemberRecord; field: CustomField[] }>
  '/users/exist': Call<{ mobile: string }, { is_exist: Flag; user_id?: Id; user?: MemberRecord }>
  '/users/post': Call<MemberForm, { users_id: Id }>
  /** `password` is that of whoever signed in. */
  '/users/del': Call<{ id: Id; password: string }>
  /** Whether his cards ask for a password, and which; an empty one keeps the one that he has. */
  '/users/password': Call<{ users_id: Id; password: string; password_open: OnOff }>
  /** He has typed the password: his cards may pay his next bill. */
  '/users/checkPassword': Call<{ users_id: Id; password: string }>
  '/users/restore': Call<{ ids: Id }>
  '/users/qrcode': Call<{ id: Id }, { url: string }>
}
