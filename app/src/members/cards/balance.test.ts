import { expect, test } from 'vitest'
import { balanceAfter } from './balance'

test.each([
  // balance  add   reduce  after    too much
  ['100.00', '', '150', '100.00', true],
  ['100.00', '20', '20', '100.00', false],
  ['10.50', '2', '0.25', '12.25', false],
  ['10.50', '5', '15.5', '0.00', false],
  ['0.10', '0.2', '', '0.30', false],
  [30, '20', '50', '0.00', false],
  [undefined, '', '.', '0.00', false],
  ['-20.00', '5', '', '-15.00', false],
  ['-20.00', '5', '1', '-15.00', true],
])('%s + %s - %s is %s', (balance, add, reduce, after, short) => {
  const result = balanceAfter(balance, { add, reduce })
  expect([result.after.toFixed(2), result.short]).toEqual([after, short])
})
