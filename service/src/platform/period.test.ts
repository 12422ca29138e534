import { expect, test } from 'vitest'
import { periodAsked, periodOf } from './period'

const day = (date: Date) => `${date.getFullYear()}-${date.getMonth() + 1}-${date.getDate()} ${date.getHours()}`

test.each([
  ['tody', '2026-03-01T00:00', '2026-3-1 0', '2026-3-2 0'],
  ['yesterday', '2026-03-01T23:59', '2026-2-28 0', '2026-3-1 0'],
  // A Sunday ends its week, a Monday begins one.
  ['week', '2026-03-01T12:00', '2026-2-23 0', '2026-3-2 0'],
  ['week', '2026-03-02T00:00', '2026-3-2 0', '2026-3-9 0'],
  ['month', '2026-12-31T12:00', '2026-12-1 0', '2027-1-1 0'],
  ['lastMonth', '2026-01-31T12:00', '2025-12-1 0', '2026-1-1 0'],
] as const)('%s, seen at %s', (name, now, from, to) => {
  const period = periodOf(name, new Date(now))
  expect([day(period.from), day(period.to)]).toEqual([from, to])
})

test.each([
  ['two dates, the last one whole', { start_time: '2026-02-27', end_time: '2026-02-28' }, '2026-2-27 0', '2026-3-1 0'],
  ['one day', { start_time: '2026-02-28', end_time: '2026-02-28' }, '2026-2-28 0', '2026-3-1 0'],
  ['a name beside old dates', { date_type: 'yesterday', start_time: '2026-01-01', end_time: '2026-01-02' }, '2026-3-3 0', '2026-3-4 0'],
  ['nothing', { start_time: null, end_time: null }, '2026-3-4 0', '2026-3-5 0'],
] as const)('a report is asked for %s', (_, query, from, to) => {
  const period = periodAsked(query, new Date('2026-03-04T12:00'))
  expect([day(period.from), day(period.to)]).toEqual([from, to])
})
