import type { PaymentMethodId } from '../codes'
import type { Call, Id, Money } from '../wire'
import type { DeductionQuery, DeductionReports } from './deductions'
import type { IncomeReports } from './income'
import type { MemberReports } from './members'
import type { PaymentReports } from './payments'
import type { PerformanceQuery, PerformanceReports } from './performance'
import type { ReportQuery } from './report'

interface Income {
  total: Money
}

/** What statistics answer, by their `type`. */
export interface Statistics extends IncomeReports, PaymentReports, DeductionReports, MemberReports, PerformanceReports {
  /** The home tab. */
  index1_2: {
    today: Income
    yesterday: Income
    week: Income
    month: Income
    lastMonth: Income
    /** Mall orders that wait to be shipped. */
    status1: number
  }
  /** The online mall: orders that wait to be shipped, and to be fetched. */
  index2: { status1: number; status2: number }
  /** The statistics tab. */
  new_app: {
    total: Money
    /** Sold cards and top-ups, bills that cards pay in part, other bills, the online mall. */
    sk_price: Money
    kk_price: Money
    fkk_price: Money
    wsc_price: Money
    total_profit: Money
    total_integral: number
    total_money_reward: Money
    new_users: number
    /** What the staff achieved. */
    total_prize: Money
    /** What members have not consumed: stored value and counts. */
    total_money: Money
    total_num: number
    /** By method; 0 for bills that name none. */
    pay: { id: Id; name: string; icon: string; value: Money }[]
  }
}

export interface StatisticsQuery extends ReportQuery, DeductionQuery, PerformanceQuery {
  type: keyof Statistics
  search?: string
  payment_id?: PaymentMethodId
}

export interface StatisticsCalls {
  '/tongji': Call<StatisticsQuery, Statistics[keyof Statistics]>
  /** Reports read what the bills wrote: nothing is left to be reckoned. */
  '/stats/refresh': Call<StatisticsQuery>
}
