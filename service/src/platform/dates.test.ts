import { expect, test } from 'vitest'
import { readTime, timeText } from './dates'

test.each([
  ['2024-03-5 ', '2024-03-05 00:00:00'],
  ['2024/3/5 8:05', '2024-03-05 08:05:00'],
  ['2024-12-31 23:59:59', '2024-12-31 23:59:59'],
  [1709568000, '2024-03-05 00:00:00'],
  ['', null],
  [0, null],
  ['2024-02-30', undefined],
  ['2024-03-05 24:00', undefined],
  ['明天', undefined],
])('%j means %s', (written, meaning) => {
  const time = readTime(written)
  expect(time && timeText(time)).toBe(meaning)
})
