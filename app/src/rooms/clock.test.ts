import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getRoomTime, gettimefinished } from './clock'

const now = 1_800_000_000
beforeEach(() => void vi.useFakeTimers({ now: now * 1000 + 400 }))
afterEach(() => void vi.useRealTimers())

const up = { duration: 0, duration_type: 0 } as const
const down = { duration: 1, duration_type: 1 } as const

// oxfmt-ignore
test.each([
  // place                                     since   until   paused  minutes   text
  ['counts up',                  up,             300,      0,       0,      0, '开台0小时5分钟'],
  ['counts up over an hour',     up,            3660,      0,       0,      0, '开台1小时1分钟'],
  ['has just been opened',       up,              59,      0,       0,      0, '开台0小时0分钟'],
  ['opens in a minute',          up,             -60,      0,       0,      0, '开台0分钟'],
  ['was paused for a while',     up,            3600,      0,       0,     30, '开台0小时30分钟'],
  ['stands still',               up,            7200,      0,    6600,      0, '开台0小时10分钟'],
  ['is not limited',             { ...down, duration: 0 as const }, 300, 900, 0, 0, '开台0小时5分钟'],
  ['counts down',                down,           300,   1500,       0,      0, '余25分钟'],
  ['counts down from hours',     down,           300,   3700,       0,      0, '余1小时1分钟'],
  ['has an hour left',           down,           300,   3600,       0,      0, '余1小时0分钟'],
  ['is nearly over',             down,           300,     59,       0,      0, '余0分钟'],
  ['is over',                    down,           300,     -1,       0,      0, '剩余0分钟'],
  ['ends nobody knows when',     down,           300,   -now,       0,      0, '开台0小时5分钟'],
  // Its end has moved by the pause twice: here once of that is taken off.
  ['has been paused before its end', down,      3600,   3600,       0,     30, '余30分钟'],
  ['stood before its end',       down,          3600,   -600,    1800,      0, '余20分钟'],
])('a room that %s', (_, place, since, until, paused, suspend_minute, text) => {
  const clock = { start_time: now - since, finished_time: now + until, suspend_time: paused && now - paused, suspend_minute }
  expect(getRoomTime(place, clock)).toBe(text)
})

test('a reminder is due once its moment has passed', () => {
  expect([0, now - 1, now, now + 1].map(notify_time => gettimefinished({ notify_time }))).toEqual([false, true, true, false])
})
