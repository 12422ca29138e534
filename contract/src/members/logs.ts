import type { Call, Flag, Id, Money, PageQuery, PagedList } from '../wire'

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

export interface LogCalls {
  '/users/integral/log': Call<PageQuery & { user_id: Id }, PagedList<PointsLogEntry>>
  '/users/log': Call<PageQuery & { users_id: Id; field: 'money' | 'money_reward' }, PagedList<RewardLogEntry>>
}
