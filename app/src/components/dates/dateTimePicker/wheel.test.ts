import { expect, test } from 'vitest'
import { DateMode, nearestValid, readDate, wheelColumns, writeDate } from './wheel'

const min = readDate('2014-01-01 00:00:00')
const max = readDate('2034-12-31 00:00:00')

test.each([
  // selected, mode, first and last of the last column
  ['2024-02-10', DateMode.day, '1日', '29日'],
  ['2023-02-10', DateMode.day, '1日', '28日'],
  ['2024-02', DateMode.month, '1月', '12月'],
  ['2024', DateMode.year, '2014年', '2034年'],
  ['2023-02-10', DateMode.lunarDay, '1日', '30日'],
  ['2024-05-06 07:08:09', DateMode.second, '0秒', '59秒'],
  ['2024-05-06 07:08', DateMode.minute, '0分', '59分'],
  ['2024-05-06 07:00:00', DateMode.hour, '0时', '23时'],
  // The last moment is the first of its day.
  ['2034-12-31 00:00:00', DateMode.second, '0秒', '0秒'],
] as const)('%s in mode %i offers %s to %s', (selected, mode, first, last) => {
  const column = wheelColumns(readDate(selected), mode, min, max).at(-1)!
  expect([column[0]!.text, column.at(-1)!.text]).toEqual([first, last])
})

test.each([
  ['2023-02-31', DateMode.day, '2023-02-28'],
  ['2040-03-05', DateMode.day, '2034-03-05'],
  ['2034-12-31 09:30:00', DateMode.second, '2034-12-31 00:00:00'],
  ['2024-02', DateMode.month, '2024-02'],
  ['2024-01-31', DateMode.lunarDay, '2024-01-30'],
  ['2024-02-31 07:08:09', DateMode.minute, '2024-02-29 07:08'],
  ['2024-02-31 07:08:09', DateMode.hour, '2024-02-29 07:00:00'],
] as [string, DateMode, string][])('%s turns into a date that exists: %s', (selected, mode, date) => {
  expect(writeDate(nearestValid(readDate(selected), mode, min, max), mode)).toBe(date)
})
