import { expect, test } from 'vitest'
import { addonChoices, newGarments, type IntakeLine } from './garments'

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

test('what was agreed on top of the washing can be kept at its price, though it is dearer now or gone', () => {
  const offered = [
    { id: 1, no: '01', name: '加急', price: '25.00' },
    { id: 2, no: '02', name: '熨烫', price: '10.00' },
  ]
  const agreed = [
    { id: 1, name: '加急', price: '15.00' },
    { id: 3, name: '去毛球', price: '8.00' },
  ]
  expect(addonChoices(offered, agreed).map(({ name, price }) => name + price)).toEqual(['加急15.00', '熨烫10.00', '去毛球8.00'])
})
