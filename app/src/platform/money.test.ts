import { expect, test } from 'vitest'
import { amountWithin } from '../platform/money'

test.each([
  // typed     there is   stands
  ['12.345', '100.00', '12.34'],
  ['1001', '1000.00', '100'],
  ['99999', '50.00', '9'],
  ['1000.00', '1000.00', '1000.00'],
  ['12元', '100.00', '12'],
  ['5', '-20.00', ''],
])('%s of %s leaves %s', (text, most, stands) => expect(amountWithin(text, most)).toBe(stands))
