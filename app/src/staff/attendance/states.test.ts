import { expect, test } from 'vitest'
import { corrections, leaveDays, shownState, stateName } from './states'

test.each([
  ['2027-03-01', 1, '2027-03-01', 2, 1],
  ['2027-03-01', 2, '2027-03-01', 2, 0.5],
  ['2027-03-01', 1, '2027-03-01', 1, 0.5],
  ['2027-03-01', 2, '2027-03-03', 1, 2],
  ['2027-03-01', 1, '2027-03-03', 2, 3],
  ['2027-03-01', 1, '', 2, undefined],
] as const)('a leave from %s (%i) to %s (%i) takes %s days', (date_start, type_start, date_end, type_end, days) =>
  expect(leaveDays({ date_start, type_start, date_end, type_end })).toBe(days),
)

test('who was absent all day shows so, and is corrected from what each side was', () => {
  const day = {
    id: 1,
    day: 1,
    work_start: 0,
    work_end: 0,
    clock_in_start: [],
    clock_in_end: [],
    remark: '',
    admin: null,
    status_start: 1,
    status_end: 2,
  } as const
  expect([stateName(day.status_end, 'end'), stateName(day.status_end, 'start')]).toEqual(['早退', '迟到'])
  expect(stateName(shownState({ ...day, clock_in_start: [], clock_in_end: [], kg: 1 }, 'start'), 'start')).toBe('旷工')
  expect(corrections[day.status_start]).toEqual([])
})
