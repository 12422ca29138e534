import type { CardType } from '../cards/types'
import type { Call, Id, JsonText, Money, PageQuery, PagedList } from '../wire'
import type { CouponRecord } from './coupons'

export interface AllianceStore {
  id: Id
  avatar: string
  nickname: string
  mobile: string
}

interface Named {
  id: Id
  name: string
}

/** Whoever spends `value` in the proposing store, or buys its `card`, gets presents from its partner. */
export interface AllianceActivity {
  id: Id
  store: AllianceStore
  union_store: AllianceStore
  /** Unix seconds. */
  start_time: number
  end_time: number
  /** 1 spends so much, 2 buys the card. */
  condition: { type: 1 | 2; value: Money; card?: Named }
  /** All of one kind: 1 coupons, 2 cards. */
  presents: { type: 1 | 2; number: number; coupon?: Named; card?: Named }[]
  /** When the partner answered, empty before; 1 agreed, 2 refused. */
  reply_at: string
  status: 0 | 1 | 2
  /** Grows with each change: an answer is to the terms that were read. */
  version: number
}

export interface AllianceForm {
  id?: Id | null
  union_store_id?: Id | null
  start_time?: number | string | null
  end_time?: number | string | null
  /** The amount, or the card's id. */
  condition: JsonText<{ type: 1 | 2; value: Money | Id }>
  presents: JsonText<{ type: 1 | 2; value: Id; number: number }[]>
}

export interface AllianceCalls {
  /** 1 those that this store proposed, 2 those that were proposed to it. `waitConfirm`: how many wait for its answer. */
  '/union_activity/index': Call<PageQuery & { type: 1 | 2 }, PagedList<AllianceActivity> & { waitConfirm: number }>
  '/union_activity/detail': Call<{ id: Id }, AllianceActivity>
  /** Whatever changes the terms needs the partner's answer again. */
  '/union_activity/form': Call<AllianceForm, { id: Id }>
  '/union_activity/reply': Call<{ id: Id; answer: 1 | 2; version?: number }>
  /** The store whose account has this number. */
  '/union_activity/chooseStore': Call<{ mobile: string }, AllianceStore>
  '/union_activity/chooseCoupon': Call<PageQuery & { store_id: Id }, PagedList<CouponRecord>>
  '/union_activity/chooseCard': Call<PageQuery & { store_id: Id; name?: string }, PagedList<CardType>>
}
