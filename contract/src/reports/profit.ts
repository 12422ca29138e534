import type { Call, Money } from '../wire'
import type { PeriodQuery } from './report'

export interface ProfitCalls {
  /** `value`: the store's income, the mall's, expenses, commissions, costs of services and of goods, named in `xAxis`. */
  '/stats/profit': Call<PeriodQuery, { profit: Money; value: Money[]; xAxis: string[] }>
}
