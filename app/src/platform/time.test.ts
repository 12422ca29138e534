import { afterEach, expect, test, vi } from 'vitest'
import { DateMode, today } from '@/components/dates/dateTimePicker/wheel'
import { mobile } from '../platform/permission'
import { geDAtaymTime, intervalTime, now, setClock, timestampToTime } from '../platform/time'

const at = 1_800_000_000

test.each([
  [-1, undefined, 0],
  [179, undefined, undefined],
  [180, undefined, '3分钟'],
  [3599, undefined, '59分钟'],
  [3600, undefined, '1小时'],
  [86_399, undefined, '23小时'],
  [86_400, undefined, '1天'],
  [2 * 86_400 + 5 * 3600, 1, 2],
  [5 * 3600, 1, 0],
])('%i seconds ahead (flag %s): %s', (ahead, numeric, text) => expect(intervalTime(at + ahead, at, numeric)).toBe(text))

test('times in seconds and in milliseconds are the same moment; phone numbers lose their middle', () => {
  expect(timestampToTime(at, 'str')).toBe('2027-01-15 16:00:00')
  expect(timestampToTime(`${at}000`, 'ymdhm')).toBe('2027-01-15 16:00')
  expect(intervalTime('2027-01-15 17:00:00', at)).toBe('1小时')
  expect([mobile('13812345678'), mobile('0571-8765432'), mobile(null)]).toEqual(['138****5678', '0571-8765432', ''])
})

const clock = Date.now()
afterEach(() => {
  vi.useRealTimers()
  setClock(clock, 'Asia/Shanghai', clock)
})

test('a phone from elsewhere whose clock is wrong shows and reckons the time of the shop', () => {
  // Four in the morning in New York, where the phone believes that it is three days later.
  const phone = (at + 3 * 86_400) * 1000
  vi.useFakeTimers({ now: phone, toFake: ['Date'] })
  setClock((at + 17 * 3600) * 1000, 'America/New_York', phone)
  expect([today(DateMode.second), geDAtaymTime(), timestampToTime(at, 'str')]).toEqual([
    '2027-01-15 20:00:00',
    ['01', '15'],
    '2027-01-15 03:00:00',
  ])
  expect(intervalTime('2027/01/15 22:00')).toBe('2小时')
  // The night in which summer begins is an hour shorter.
  expect(intervalTime('2027-03-14 12:00', Date.parse('2027-03-14T00:00-05:00') / 1000)).toBe('11小时')

  // A reply that lay about while the phone slept says nothing of its clock.
  const before = now()
  vi.setSystemTime(phone + 3_600_000)
  setClock(before + 1000, 'America/New_York', phone)
  expect(now() - before).toBe(3_600_000)
})
