import { expect, test } from 'vitest'
import { money } from './input'

test.each([
  // what is typed   what it is
  ['', '0.00'],
  ['.5', '0.50'],
  ['12.', '12.00'],
  ['.', undefined],
  ['-5', undefined],
  ['1e9', undefined],
])('"%s" is the amount %s', (typed, amount) => expect(money.safeParse(typed).data).toBe(amount))
