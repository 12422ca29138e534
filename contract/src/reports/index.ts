import type { StatisticsCalls } from './statistics'

export interface ReportsCalls extends StatisticsCalls {}
