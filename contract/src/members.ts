import type { Call, Flag, Id, JsonText, Money, PagedList, PageQuery } from './wire'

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
}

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

/** A group of filters: `value` names each choice by what is sent for it in the field `key`. */
export interface MemberFilterColumn {
  key: 'card_type' | 'user_level' | 'birthday' | 'money' | 'consume' | 'unconsume' | 'is_delete'
  name: string
  value: Record<string, string>
}

export interface MemberQuery extends PageQuery {
  /** A part of his name, phone, card number or plate. */
  name?: string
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
}

/** A field that the store added to its members (1), car orders (2) or vehicles (3). */
export interface CustomField {
  id: Id
  name: string
  type: 1 | 2 | 3
  value?: string
}

export interface VehicleRecord {
  id: Id
  user_id: Id
  license: string
  model: string
  vin: string
  vin_image: string
  engine_no: string
  /** Ends of the compulsory and the commercial insurance, and the next inspection: dates as text. */
  jiaoqiangxian: string
  shangyexian: string
  nianjian: string
  images: string[]
  field: CustomField[]
}

export type FieldValue = Pick<CustomField, 'id' | 'value'>

export type VehicleForm = Partial<Omit<VehicleRecord, 'user_id' | 'field' | 'jiaoqiangxian' | 'shangyexian' | 'nianjian'>> & {
  jiaoqiangxian?: string | null
  shangyexian?: string | null
  nianjian?: string | null
  field?: FieldValue[]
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

/** 1 counts, 2 stored value, 3 duration, 4 stored value with its own discount, 5 box set, 6 grade, 7 counts for any of its items. */
export type CardKind = 1 | 2 | 3 | 4 | 5 | 6 | 7

/** An item on a member's card. */
export interface MemberCardItem {
  id: Id
  product_id: Id
  product: { id: Id; name: string; attr_name: string; price: Money; image: string }
  /** What is left, unless `number_type` is 2: then there is no limit. */
  number: number
  number_type: 1 | 2
  card_id: Id
  card_type: CardKind
  user_card_id: Id
}

/** A card that a member holds. Times are Unix seconds, 0 for none. */
export interface MemberCard {
  id: Id
  card_id: Id
  card_type: CardKind
  /** What it was sold as; the grade is the one that it gives now. */
  card: { id: Id; name: string; duration_type: 1 | 2; level_id: Id | null; level: Named }
  surplus_number: number
  use_money: Money
  price: Money
  /** 1 for ever, 2 until its end. */
  duration_type: 1 | 2
  end_time: number
  is_expire: Flag
  expire_text: string
  /** Since when its days do not run. */
  suspend_time: number
  products: MemberCardItem[]
}

/** An item for which a card has a price (`type` 1) or a discount rate of its own; 85 is 15 % off. */
export interface CardPrice {
  image: string
  name: string
  product_price: Money
  type: Flag
  price: Money
  radio: number
}

/** A change by hand: both amounts may be typed. */
interface Adjustment {
  add?: Money
  reduce?: Money
  remark?: string
}

/** A coupon that a member holds, or held. */
export interface MemberCoupon {
  id: Id
  /** When he got it. */
  start_time: number
  expire_time: number
  /** Written off by hand. */
  admin_use: Flag
  is_expired: Flag
  /** When it was used, or ended. */
  updated_at: string
  coupon: {
    id: Id
    name: string
    /** 1 full-minus, 2 gift, 3 discount, 4 special price. */
    type: 1 | 2 | 3 | 4
    full: Money
    reduce: Money
    discount: number
    bargain_price: Money
    validity: number
    products: { product: { id: Id; name: string } }[]
  }
}

/** A change of a member's points. */
export interface PointsLogEntry {
  id: Id
  source_text: string
  value: number
  after: number
  refund: Flag
  store_admin: { name: string; is_admin: Flag } | null
  created_at: string
  expire_time: number
  remark: string
}

/** A change of a member's balance or reward money. */
export interface RewardLogEntry {
  id: Id
  type_name: string
  value: Money
  after: Money
  refund: Flag
  created_at: string
  remark: string
}

/** 1 return visit, 2 next service, 3 birthday, 4 insurance, 6 maintenance, 8 compulsory and 9 commercial insurance of a vehicle, 10 its inspection. */
export type ReminderKind = 1 | 2 | 3 | 4 | 6 | 8 | 9 | 10

/** What there is to remind of one member, by kind. */
export interface MemberReminderRow {
  users: Pick<MemberRecord, 'id' | 'avatar' | 'name' | 'mobile'>
  type: ReminderKind
  count: number
  dissipate_date: string
  remark: string
}

export interface MemberReminder {
  id: Id
  type: ReminderKind
  product: { name: string } | null
  /** In Unix seconds. */
  users: { birthday: number; insure_expire: number }
  card: { card_type: number } | null
  card_name: string
  warning_time: number
}

/** What the staff noted about a member. */
export interface FollowUpRecord {
  id: Id
  content: string
  images_arr: string[]
  created_at: string
}

/** Goods that a member has in the store's keeping. */
export interface DepositBalance {
  number: number
  product: DepositedProduct & { id: Id; image: string; price: Money }
}

export interface DepositedProduct {
  name: string
  attr_name: string
}

export interface DepositHistoryEntry {
  /** 1 left, 2 taken out. */
  type: 1 | 2
  product: DepositedProduct
  number: number
  remark: string
  created_at: string
}

export interface MemberCalls {
  '/users': Call<MemberQuery, MemberList>
  '/users/info': Call<{ id: Id }, { user: MemberRecord; field: CustomField[] }>
  '/users/exist': Call<{ mobile: string }, { is_exist: Flag; user_id?: Id; user?: MemberRecord }>
  '/users/post': Call<MemberForm, { users_id: Id }>
  /** `password` is that of whoever signed in. */
  '/users/del': Call<{ id: Id; password: string }>
  '/users/restore': Call<{ ids: Id }>
  '/users/qrcode': Call<{ id: Id }, { url: string }>
  '/levelSet/levelList': Call<PageQuery, MemberLevel[]>
  '/users/field': Call<{ type?: number }, { list: CustomField[] }>
  '/users/field/post/one': Call<{ id?: Id | null; name: string; type?: number }, CustomField>
  '/users/field/del': Call<{ id: Id }>
  '/users/cars': Call<{ user_id: Id }, VehicleRecord[]>

  '/users/warning/count': Call<undefined, { count: number }>
  /** `status` 0 to be done, 1 done. */
  '/users/warning/list1': Call<PageQuery & { status?: Flag }, PagedList<MemberReminderRow>>
  '/users/warning/list2': Call<PageQuery & { users_id: Id }, PagedList<MemberReminder>>
  '/users/warning/clear': Call<{ id: Id; remark?: string; type?: number }>
  '/users/warning/clearAll': Call

  '/users/track/all': Call<{ users_id: Id }, { all: FollowUpRecord[] }>
  '/users/track/info': Call<{ id: Id }, FollowUpRecord>
  '/users/track/post': Call<{ users_id: Id; id?: Id | null; content?: string; images?: string }>
  '/users/track/del': Call<{ id: Id }>

  '/stash/index': Call<{ user_id: Id }, DepositBalance[]>
  '/stash/form': Call<{ user_id: Id; type: 1 | 2; products: JsonText<{ id: Id; number: string }[]>; remark?: string }>
  '/stash/history': Call<PageQuery & { user_id: Id }, PagedList<DepositHistoryEntry>>
}

/** What members own, and its changes by hand. */
export interface HoldingCalls {
  /** `data.user` is the member himself. */
  '/users/card': Call<PageQuery & { users_id: Id }, PagedList<MemberCard> & { user: MemberRecord }>
  '/users/card/info': Call<{ id: Id }, { info: MemberCard & { sets: CardPrice[] } }>
  /** `valid_date` is the day on which the balance ends, empty for never. */
  '/users/adjust': Call<Adjustment & { users_id: Id; field: 'money' | 'money_reward'; valid_date?: string | null }>
  '/users/adjustZkMoney': Call<Adjustment & { users_id: Id; users_card_id: Id }>
  /** `number` is what shall be left of the item. */
  '/users/product/adjust': Call<{ id: Id; number: number; remark?: string }>
  '/users/product/del': Call<{ id: Id }>
  /** `number` is what shall be left on a card whose items share one count. */
  '/users/card/adjust/number': Call<{ id: Id; number: number; remark?: string }>
  /** `days` is the change. */
  '/users/card/adjust/duration': Call<{ id: Id; days: number; remark?: string }>
  /** Stops the days of a card, or lets them run again. */
  '/users/card/suspend': Call<{ id: Id }>
  /** `days` are those left from now on. */
  '/users/card/adjust/level': Call<{ id: Id; level_id?: Id | null; duration_type: 1 | 2; days?: number }>
  '/users/card/del': Call<{ id: Id }>
  '/users/integral/modify': Call<{ user_id: Id; add?: number; reduce?: number; remark?: string }>
  '/users/integral/log': Call<PageQuery & { user_id: Id }, PagedList<PointsLogEntry>>
  '/users/log': Call<PageQuery & { users_id: Id; field: 'money' | 'money_reward' }, PagedList<RewardLogEntry>>
  '/users/coupon': Call<PageQuery & { users_id: Id; status?: Flag; type?: number }, PagedList<MemberCoupon>>
  '/users/coupon/used': Call<{ id: Id }>
}
