import type { MallOrder, MallOrderLine } from '@velmora/contract/mall/orders'
import { expect, test } from 'vitest'
import { reductionsOf } from './orderTotals'

const products = (name: string) => ({ name, products: [{ product: { name } }] })
const line = (data_name: string, data_price: string, number: number) => ({ data_name, data_price, number }) as MallOrderLine

test('coupons take the price of what they name off an order, and a rate what is left of it', () => {
  const order: Partial<MallOrder> = {
    order_product: [line('面膜', '50.00', 2), line('精华', '100.00', 1)],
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
