import type { Call, Flag, Id, Maker, Money, PageQuery, PagedList } from '../wire'

/** What the ledger calls reward money that a member had paid out to him. */
export const rewardWithdrawal = '奖励金提现'

/** A change of a member's points. */
export interface PointsLogEntry {
  id: Id
  source_text: string
  value: number
  after: number
  refund: Flag
  store_admin: Maker | null
  created_at: string
  expire_time: number
  remark: string
}

/** A change of a member's balance, of his reward money or of what he owes. */
export interface MemberMoneyLogRow {
  id: Id
  type_name: string
  value: Money
  after: Money
  refund: Flag
  store_admin: Maker | null
  created_at: string
  remark: string
  /** How the bill behind it was paid. */
  payment_method: { payment_method: string }[]
  /** Through whom a referrer got it. */
  from_user: { name: string; avatar: string } | null
}

export interface LogCalls {
  '/users/integral/log': Call<PageQuery & { user_id: Id }, PagedList<PointsLogEntry>>
  /** With `tg` 1: the reward money that he got for bringing others. */
  '/users/log': Call<PageQuery & { users_id: Id; field?: 'money' | 'money_reward' | 'arrears'; tg?: Flag }, PagedList<MemberMoneyLogRow>>
}
