// What coupons and offers took off an order of the online mall.
import type { MallOrder } from '@velmora/contract/mall/orders'
import { asMoney, Decimal, sum } from '@velmora/contract/money'
import type { Money } from '@velmora/contract/wire'
import { whole } from '@/sales/records/shown'

type Reduction = { label: string; note: string; off: Money }

export function reductionsOf(order: MallOrder): Reduction[] {
  const { order_product: lines, coupon_gift_list: gifts, coupon_bargain_list: bargains } = order
  const { coupon_discount, coupon_full_minus, full_minus_info } = order
  /** Of the item that a coupon names. */
  const priceOf = (name: string) => (lines.find(line => line.data_name === name) ?? lines[0])?.data_price ?? '0'
  const nameOf = (of: { coupon: { products: { product: { name: string } }[] } } | undefined) => of?.coupon.products[0]?.product.name ?? ''

  const gift = nameOf(gifts[0])
  const given = gifts.length ? new Decimal(priceOf(gift)).times(gifts.length) : new Decimal(0)
  const bargain = nameOf(bargains[0])
  const found: Reduction[] = []
  if (gifts.length) found.push({ label: '礼品券', note: `${gift}礼品券 x${gifts.length}`, off: asMoney(given) })
  if (bargains[0]) {
    const price = bargains[0].coupon.bargain_price
    const off = Decimal.max(0, new Decimal(priceOf(bargain)).minus(price))
    found.push({ label: '特价券', note: `${bargain}${whole(price)}元特价券`, off: asMoney(off) })
  }
  if (coupon_discount) {
    const { discount } = coupon_discount
    const list = sum(lines.map(({ data_price, number }) => new Decimal(data_price).times(number)))
    const base = Decimal.max(0, list.minus(given).minus(bargains.length ? whole(priceOf(bargain)) : 0))
    found.push({ label: '折扣券', note: `${whole(discount / 10)}折券`, off: asMoney(base.times(100 - discount).div(100)) })
  }
  if (coupon_full_minus) {
    const { full, reduce } = coupon_full_minus.coupon
    found.push({ label: '满减券', note: `满${full}减${reduce}`, off: asMoney(reduce) })
  }
  if (full_minus_info) {
    const { full, minus } = full_minus_info
    found.push({ label: '店铺满减', note: `满${whole(full)}减${whole(minus)}`, off: minus })
  }
  return found
}
