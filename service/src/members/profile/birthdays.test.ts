import { expect, test } from 'vitest'
import { celebrated } from './birthdays'

test.each([
  ['2024-02-10', ['02-10'], ['01-01']],
  ['2025-01-28', ['01-28'], ['12-29', '12-30']],
  ['2025-02-28', ['02-28', '02-29'], ['02-01']],
  ['2024-02-28', ['02-28'], ['01-19']],
  ['2025-07-24', ['07-24'], ['06-30']],
  ['2025-07-25', ['07-25'], []],
])('on %s the birthdays %j and the lunar birthdays %j are celebrated', (date, solar, lunar) => {
  expect(celebrated(new Date(`${date}T12:00:00+08:00`))).toEqual({ solar, lunar })
})
