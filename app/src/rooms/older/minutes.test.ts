import { expect, test } from 'vitest'
import { minutesLeft } from './minutes'

test.each([
  [-5, 0],
  [60, 0],
  [61, 1],
  [89, 1],
  [90, 2],
  [3600, 60],
])('%i seconds before its end an order has %i minutes left', (seconds, minutes) => {
  expect(minutesLeft(1_800_000_000 + seconds, 1_800_000_000_000)).toBe(minutes)
})
