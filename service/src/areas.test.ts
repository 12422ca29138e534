import { expect, test } from 'vitest'
import { ZodObject } from 'zod'
import { handlers } from './areas'

const all = Object.entries(handlers)

test('whoever changes something needs a right, or the call says why not', () => {
  expect(
    all.flatMap(([path, { writes, right, admin, open, anybody }]) => (writes && !right && !admin && !open && !anybody ? path : [])),
  ).toEqual([])
})

test('what was paid by scan for a bill that had been booked before goes back', () => {
  const paying = all.filter(([, { input }]) => input instanceof ZodObject && 'payment_method' in input.shape)
  expect(paying.length).toBeGreaterThan(5)
  expect(paying.flatMap(([path, { wasted }]) => (wasted ? [] : path))).toEqual([])
})
