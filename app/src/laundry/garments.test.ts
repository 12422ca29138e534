import { expect, test } from 'vitest'
import { newGarments, type IntakeLine } from './garments'

const line = (product_id: number, number: number, labels?: number[]) =>
  ({ product_id, number, labels, price: `${product_id}0.00` }) as unknown as IntakeLine

test('what was noted of a garment, and a price that was typed, stay while it is in the cart', () => {
  const [shirt, second, coat, starched] = newGarments([line(1, 2), line(2, 1), line(1, 1, [7])])
  Object.assign(shirt!, { stand_name: 'A-1', price: '0.00' })
  Object.assign(second!, { stand_name: 'A-2', price: '8.00', typed: 1 })
  Object.assign(coat!, { stand_name: 'A-3' })
  Object.assign(starched!, { stand_name: 'A-4' })
  const now = newGarments([line(1, 3), line(1, 1, [7]), line(3, 1)], [shirt!, second!, coat!, starched!])
  expect(now.map(({ stand_name, price }) => `${stand_name} ${price}`)).toEqual(['A-1 10.00', 'A-2 8.00', ' 10.00', 'A-4 10.00', ' 30.00'])
})
