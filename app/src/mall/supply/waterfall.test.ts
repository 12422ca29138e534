import { expect, test } from 'vitest'
import { columnsFor } from './waterfall'

test.each([
  // how much higher the left column stands, where the next goods go
  [0, 'LRLRLRLRLR'],
  [10, 'RLRLRLRLRL'],
  [-10, 'LRLRLRLRLR'],
  [400, 'RRRLRLRLRL'],
  [-400, 'LLRLRLRLRL'],
  [700, 'RRRRLRLRLR'],
  [-700, 'LLLLRLRLRL'],
  [600, 'RRRRLRLRLR'],
])('with the left column %d px higher', (difference, columns) => {
  expect(
    columnsFor(10, difference)
      .map(column => 'LR'[column])
      .join(''),
  ).toBe(columns)
})
