// The periods that tabs offer, with the codes by which screens and service know them.
import type { ReportPeriod } from '@velmora/contract/reports/report'
import { momentOf } from '@/platform/time'

/** Of the expense book and the stock statistics. The service counts them from 1. */
export const bookPeriods = { 今天: 0, 昨天: 1, 本周: 2, 本月: 3, 全部: 4 }

/** Of reports; "更多" stands for a range of dates. */
export const reportPeriods = { 今天: 'tody', 昨天: 'yesterday', 本周: 'week', 本月: 'month', 上月: 'lastMonth' } satisfies Record<
  string,
  ReportPeriod
>

/** Of sales and profit. */
export const shortPeriods = { 今天: 'tody', 昨天: 'yesterday', 本周: 'week', 本月: 'month' } satisfies Record<string, ReportPeriod>

/** Of what the staff achieved. */
export const staffPeriods = { 今日: 'tody', 昨日: 'yesterday', 本周: 'week', 本月: 'month', 上月: 'lastMonth' } satisfies Record<
  string,
  ReportPeriod
>

/** Of an employee's records; "更多" stands for another month. */
export function monthPeriods() {
  const [year, month] = momentOf() as [number, number]
  return { 本月: `${year}-${month}`, 上月: month > 1 ? `${year}-${month - 1}` : `${year - 1}-12` }
}
