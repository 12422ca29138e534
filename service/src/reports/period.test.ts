import { expect, test } from 'vitest'
import { periodOf } from './period'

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
