// Who joined, and what members got in points and reward money.
import type { Flag, Id, Money } from '../wire'
import type { Report } from './report'

/** Given and taken in the period, and what members hold now. */
export interface Given {
  total: Money
  /** Negative. */
  dec: Money
  surplus: Money
}

export interface GivenRow {
  id: Id
  type_name: string
  user: { name: string } | null
  value: Money
  refund: Flag
  created_at: string
  remark: string
}

export interface MemberReports {
  xzhy: Report<{ total: number }, { id: Id; name: string; mobile: string; created_at: string }>
  /** Points. */
  jfzs: Report<Given, GivenRow>
  /** Reward money. */
  jljzs: Report<Given, GivenRow>
}
