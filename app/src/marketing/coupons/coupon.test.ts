import { expect, test } from 'vitest'
import { couponWorth, type Coupon } from './coupon'

const coupon = (overrides: Partial<Coupon>): Coupon => ({
  type: 1,
  full: '100.00',
  reduce: '20.50',
  discount: 85,
  bargain_price: '9.90',
  validity: 7,
  products: [],
  ...overrides,
})
const products = [{ product: { id: 1, name: '洗发水' } }, { product: { id: 2, name: '护发素' } }]

test.each<[Partial<Coupon>, [string, string]]>([
  [{ type: 1 }, ['￥20.5', '满100可用']],
  [{ type: 2, products }, ['洗发水 护发素', '']],
  [{ type: 3 }, ['8.5折', '全部商品']],
  [{ type: 3, discount: 90 }, ['9折', '全部商品']],
  [{ type: 4, products }, ['9元购', '洗发水']],
  [{ type: 4 }, ['9元购', '']],
])('%j is worth %j', (more, worth) => expect(couponWorth(coupon(more), true)).toEqual(worth))

test('with room for them, cents show', () => expect(couponWorth(coupon({ type: 4 }))[0]).toBe('9.9元购'))
