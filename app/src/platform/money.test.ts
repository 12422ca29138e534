import { expect, test } from 'vitest'
import { amountWithin } from '../platform/money'

test.each([
  // typed     there is   stands
  ['1001', '1000.00', '100'],
  ['99999', '50.00', '9'],
  ['1000.00', '1000.00', '1000.00'],
  ['5', '-20.00', ''],
])('%s of %s leaves %s', (text, most, stands) => expect(amountWithin(text, most)).toBe(stands))
