import type { ImportedCalls } from './imported'
import type { ItemSalesCalls } from './item-sales'
import type { ProfitCalls } from './profit'
import type { StatisticsCalls } from './statistics'
import type { UnspentCalls } from './unspent'

export interface ReportsCalls extends StatisticsCalls, ImportedCalls, ItemSalesCalls, ProfitCalls, UnspentCalls {}
