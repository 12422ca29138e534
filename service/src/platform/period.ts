import type { PeriodQuery, ReportPeriod } from '@velmora/contract/reports/report'
import { z } from 'zod'
import { readTime } from './dates'
import { day, maybe } from './input'

/** From a moment on, up to another one that no longer belongs to it. */
export interface Period {
  from: Date
  to: Date
}

export type PeriodName = Exclude<ReportPeriod, ''>

/** The days of a named period. Weeks begin on Monday. */
export function periodOf(name: PeriodName, now: Date): Period {
  const [year, month, day] = [now.getFullYear(), now.getMonth(), now.getDate()]
  const date = (months: number, days: number) => new Date(year, month + months, days)
  const monday = day - ((now.getDay() + 6) % 7)
  switch (name) {
    case 'tody':
      return { from: date(0, day), to: date(0, day + 1) }
    case 'yesterday':
      return { from: date(0, day - 1), to: date(0, day) }
    case 'week':
      return { from: date(0, monday), to: date(0, monday + 7) }
    case 'month':
      return { from: date(0, 1), to: date(1, 1) }
    case 'lastMonth':
      return { from: date(-1, 1), to: date(0, 1) }
  }
}

/** The periods by the numbers under which books ask for them; 5 is any time. */
export const bookPeriods = { 1: 'tody', 2: 'yesterday', 3: 'week', 4: 'month' } as const

/** What a report is asked for: a named period, else all days from one date to another. Without either it is today. */
export function periodAsked({ date_type, start_time, end_time }: PeriodQuery, now: Date): Period {
  const from = readTime(start_time || end_time)
  const last = readTime(end_time || start_time)
  if (date_type || !from || !last) return periodOf(date_type || 'tody', now)
  return { from, to: new Date(last.getFullYear(), last.getMonth(), last.getDate() + 1) }
}

export const periodInput = {
  date_type: maybe(z.enum(['tody', 'yesterday', 'week', 'month', 'lastMonth'])),
  start_time: day,
  end_time: day,
}
