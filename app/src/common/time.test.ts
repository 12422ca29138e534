import { expect, test } from 'vitest'
import { mobile } from './permission'
import { intervalTime, timestampToTime } from './time'

const now = 1_800_000_000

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
])('%i seconds ahead (flag %s): %s', (ahead, numeric, text) => expect(intervalTime(now + ahead, now, numeric)).toBe(text))

test('times in seconds and in milliseconds are the same moment; phone numbers lose their middle', () => {
  expect(timestampToTime(now, 'str')).toBe('2027-01-15 16:00:00')
  expect(timestampToTime(`${now}000`, 'ymdhm')).toBe('2027-01-15 16:00')
  expect(intervalTime('2027-01-15 17:00:00', now)).toBe('1小时')
  expect([mobile('13812345678'), mobile('0571-8765432'), mobile(null)]).toEqual(['138****5678', '0571-8765432', ''])
})
