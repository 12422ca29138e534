import type { PaymentMethodEntry } from '@velmora/contract/sales/payment'
import { expect, test } from 'vitest'
import { methodsToPayBy } from './methods'

test.each([
  // methods, settles a debt, which remain
  [1, false, []],
  [7, false, [1, 2, 3, 4, 5, 6]],
  [7, true, [1, 2, 3, 4, 6]],
  [5, true, [1, 2, 3, 4]],
])('of %d methods, %s, remain %j', (count, settles, left) => {
  const methods = Array.from({ length: count }, (_, place) => ({ id: place + 1 }) as PaymentMethodEntry)
  expect(methodsToPayBy(methods, settles).map(({ id }) => id)).toEqual(left)
})
