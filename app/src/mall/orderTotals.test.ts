import type { MallOrder } from '@velmora/contract/mall/orders'
import { expect, test } from 'vitest'
import { reductionsOf } from './orderTotals'

const products = (name: string) => ({ products: [{ product: { name } }] })

test('coupons take the price of what they name off an order, and a rate what is left of it', () => {
  const order: Partial<MallOrder> = {
    order_product: [
      { data_name: '面膜', data_price: '50.00', data_image: '', number: 2 },
      { data_name: '精华', data_price: '100.00', data_image: '', number: 1 },
    ],
    coupon_gift_list: [{ coupon: products('面膜') }],
    coupon_bargain_list: [{ coupon: { bargain_price: '9.90', ...products('精华') } }],
    coupon_discount: { discount: 90 },
    coupon_full_minus: { coupon: { full: '100', reduce: '5' } },
    full_minus_info: { full: '100.00', minus: '20.50' },
  }
  expect(reductionsOf(order as MallOrder).map(({ note, off }) => `${note} ${off}`)).toEqual([
    ...['面膜礼品券 x1 50.00', '精华9元特价券 90.10', '9折券 5.00', '满100减5 5.00', '满100减20 20.50'],
  ])
})
