import { expect, test } from 'vitest'
import type { CartLine } from '@/items/choose/useCart'
import { cartOf, mergeCarts } from './picked'

const line = (id: number, number: number, addon_id?: string) => ({ id, number, addon_id }) as CartLine
const counts = (cart: CartLine[]) => cart.map(({ id, number, addon_id }) => [id, number, addon_id ?? ''])

test('lines of one item make one line, unless their add-ons differ', () => {
  expect(counts(cartOf([line(1, 2), line(2, 1), line(1, 3), line(1, 1, '7')]))).toEqual([
    [1, 5, ''],
    [2, 1, ''],
    [1, 1, '7'],
  ])
})

test('what was picked here is done to what another phone has made of the order', () => {
  const from = [line(1, 2), line(2, 1), line(3, 1)]
  const cart = [line(1, 3), line(3, 1), line(4, 2)]
  const to = [line(1, 2), line(2, 1), line(5, 1)]
  expect(counts(mergeCarts(cart, from, to))).toEqual([
    [1, 3, ''],
    [2, 0, ''],
    [5, 1, ''],
    [3, 0, ''],
    [4, 2, ''],
  ])
})
