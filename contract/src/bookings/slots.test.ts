import { expect, test } from 'vitest'
import { getTime, isPast } from './slots'

test.each([
  // opens, closes, minutes, how many, the first, the last
  ['9:00', '18:00', 20, 27, '9:00-9:20', '17:40-18:00'],
  ['09:00', '18:00', '25', 22, '9:00-9:25', '17:45-18:00'],
  ['9:00', '10:00', '', 3, '9:00-9:20', '9:40-10:00'],
  ['9:00', '9:00', 20, 0],
  ['9:00', '', 20, 0],
])('from %s to %s every %s minutes', (work_start, work_end, interval, count, first?: string, last?: string) => {
  const slots = getTime({ work_start, work_end, interval })
  expect([slots.length, slots[0], slots.at(-1)]).toEqual([count, first, last])
})

test('a slot can be booked up to the very moment', () => {
  const ten = Date.parse('2027-01-02T10:00')
  const halfPastNine = ten - 30 * 60_000
  expect([isPast(ten, halfPastNine, 30), isPast(ten, halfPastNine + 1, 30), isPast(ten, ten)]).toEqual([false, true, false])
})
