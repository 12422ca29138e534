import { CouponType } from '@velmora/contract/codes'
import type { MallOrder } from '@velmora/contract/mall/orders'
import { expect, test } from 'vitest'
import { reductionsOf } from './orderTotals'

const coupon = (name: string) => ({ name, products: [{ product: { name } }] })

test('an order names what lowered it, with what each kind took off', () => {
  const order: Partial<MallOrder> = {
    coupon_gift_list: [{ coupon: coupon('面膜') }, { coupon: coupon('精华') }],
    coupon_bargain_list: [{ coupon: { bargain_price: '9.90', ...coupon('精华') } }],
    coupon_discount: { discount: 85 },
    coupon_full_minus: null,
    full_minus_info: { full: '100.00', minus: '20.50' },
    coupons: [
      { type: CouponType.gift, discount: '50.00' },
      { type: CouponType.gift, discount: '100.00' },
      { type: CouponType.specialPrice, discount: '90.10' },
      { type: CouponType.discount, discount: '5.00' },
    ],
    full_minus_discount: '18.00',
  }
  expect(reductionsOf(order as MallOrder).map(({ note, off }) => `${note} ${off}`)).toEqual([
    '面膜x1、精华x1 150.00',
    '精华9.9元特价券 90.10',
    '8.5折券 5.00',
    '满100减20.5 18.00',
  ])
})
