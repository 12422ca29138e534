import { expect, test } from 'vitest'
import { clockOf, minutesOf, pauseColumns, secondsUsed } from './clock'
import type { StoredLine } from './schema'

const timeAt = (time: string) => new Date(`2027-01-31T${time}+08:00`)
const start = timeAt('09:00:00').getTime() / 1000
const countsDown = { duration: 1, duration_type: 1, hour: 0, minute: 10 }
const countsUp = { ...countsDown, duration_type: 0 }

/** What phones show of a countdown. */
const left = ({ finished_time, suspend_time, suspend_minute }: ReturnType<typeof clockOf>, now: Date) =>
  (finished_time - (suspend_time || now.getTime() / 1000) - suspend_minute * 60) / 60

test('a pause neither shortens a countdown nor costs anything', () => {
  const clock = { start_time: timeAt('09:00:00'), suspend_time: null, suspended: 0 }
  expect(left(clockOf(clock, countsDown, 60, timeAt('09:20:00')), timeAt('09:20:00'))).toBe(40)

  const stopped = { ...clock, suspend_time: timeAt('09:20:00') }
  expect(left(clockOf(stopped, countsDown, 60, timeAt('09:50:00')), timeAt('09:50:00'))).toBe(40)
  expect(secondsUsed(stopped, timeAt('09:50:00'))).toBe(20 * 60)
  // Its end, and with that the reminder, moves on while it stands still.
  expect(clockOf(stopped, countsDown, 60, timeAt('09:50:00'))).toMatchObject({ end_time: start + 90 * 60, notify_time: start + 80 * 60 })

  const again = { ...clock, suspended: 30 * 60 }
  expect(left(clockOf(again, countsDown, 60, timeAt('10:00:00')), timeAt('10:00:00'))).toBe(30)
  expect(secondsUsed(again, timeAt('10:00:00'))).toBe(30 * 60)
  expect(pauseColumns({ ...stopped, suspended: 60 }, false, timeAt('09:50:00')).suspended).toBe(31 * 60)
})

test('the reminder comes before the end of a countdown, or after so long', () => {
  const clock = { start_time: timeAt('09:00:00'), suspend_time: null, suspended: 0 }
  const reminded = (rules: typeof countsDown, minutes: number) => clockOf(clock, rules, minutes, timeAt('09:00:00')).notify_time
  expect(reminded(countsDown, 60)).toBe(start + 50 * 60)
  expect(reminded(countsUp, 60)).toBe(start + 10 * 60)
  expect(reminded(countsDown, 0)).toBe(0)
  expect(reminded({ ...countsDown, duration: 0 }, 60)).toBe(0)
  expect(reminded({ ...countsDown, minute: 0 }, 60)).toBe(0)
})

test('staff work side by side, each on one thing after the other', () => {
  const line = (product_id: number, number: number, ...staffs: number[]): StoredLine => ({
    product_id,
    number,
    addons: [],
    staffs: staffs.map(staff_id => ({ staff_id, is_zd: 0 })),
  })
  const durations = new Map([
    [1, 60],
    [2, 45],
  ])
  expect(minutesOf([line(1, 1, 7), line(2, 2, 8)], durations)).toBe(90)
  expect(minutesOf([line(1, 1, 7), line(2, 1, 7, 8)], durations)).toBe(105)
  expect(minutesOf([line(1, 1), line(2, 1), line(3, 1)], durations)).toBe(105)
  expect(minutesOf([], durations)).toBe(0)
})
