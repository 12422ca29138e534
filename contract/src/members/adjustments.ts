// What is changed by hand of what members own.
import type { GradeTerm } from '../codes'
import type { Call, Id, Money } from '../wire'

/** A change by hand: both amounts may be typed. */
interface Adjustment {
  add?: Money
  reduce?: Money
  remark?: string
}

export interface AdjustmentCalls {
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
  '/users/card/adjust/level': Call<{ id: Id; level_id?: Id | null; duration_type: GradeTerm; days?: number }>
  '/users/integral/modify': Call<{ user_id: Id; add?: number; reduce?: number; remark?: string }>
}
