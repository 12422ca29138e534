// What employees achieved, and what they earned with it.
import type { AchievementType, CommissionScene, ConsumptionRecordType } from '../codes'
import type { Flag, Id, Money } from '../wire'

type Kind = 'card' | 'services' | 'goods' | 'zd'
/** Of cards sold, services, goods and typed amounts: the commission, and what was achieved. */
type ByKind = Record<Kind | `${Kind}_achievement`, Money>

export interface StaffPerformanceTotals extends ByKind {
  total: Money
  achievement: Money
  by_money: Money
  by_money_achievement: Money
  by_card: Money
  by_card_achievement: Money
}

export interface StaffPerformanceRow extends ByKind {
  id: Id
  avatar: string
  name: string
  mobile: string
  total: Money
  achievement: Money
}

export interface PerformanceEntry {
  id: Id
  record_id: Id
  record: { id: Id; type: ConsumptionRecordType }
  scene: CommissionScene
  achievement_type: AchievementType
  /** The customer asked for him. */
  is_zd: Flag
  achievement: Money
  money: Money
  user: { name: string } | null
  staff_log: { content: string; money: Money }
  number: number
  created_at: string
}

export interface PerformanceCount {
  user_count: number
  by_card_achievement: Money
  by_money_achievement: Money
  zd_count: number
  zd_achievement: Money
  zd_money: Money
}

export interface PerformanceQuery {
  order?: 'achievement asc' | 'achievement desc'
  staff_id?: Id | null
}

export interface PerformanceReports {
  staff_commission1: { data: StaffPerformanceRow[]; total: number }
  staff_commission_total: StaffPerformanceTotals
  staff_commission2: { results: { data: PerformanceEntry[]; total: number }; count: PerformanceCount }
}
