// What all reports have in common: the days that they are asked for, and the form of what they answer.
import type { PageQuery } from '../wire'

/** A named period, or none: then two dates give it. */
export type ReportPeriod = 'tody' | 'yesterday' | 'week' | 'month' | 'lastMonth' | ''

export interface PeriodQuery {
  date_type?: ReportPeriod
  /** Days such as "2027-01-31"; the last one counts whole. */
  start_time?: string | null
  end_time?: string | null
}

export interface ReportQuery extends PeriodQuery, PageQuery {}

/** One page of a report's rows. */
export interface ReportRows<Row> {
  data: Row[]
  total: number
  current_page: number
}

/** Figures of the whole period, with one page of the rows behind them. */
export type Report<Figures, Row> = Figures & { result: ReportRows<Row> }
