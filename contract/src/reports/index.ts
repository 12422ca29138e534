import type { ImportedCalls } from './imported'
import type { StatisticsCalls } from './statistics'

export interface ReportsCalls extends ImportedCalls, StatisticsCalls {}
