// What coupons and offers took off an order of the online mall.
import { CouponType } from '@velmora/contract/codes'
import type { MallOrder } from '@velmora/contract/mall/orders'
import { asMoney, sum } from '@velmora/contract/money'
import type { Money } from '@velmora/contract/wire'

type Reduction = { label: string; note: string; off: Money }

export function reductionsOf(order: MallOrder): Reduction[] {
  const { coupon_gift_list: gifts, coupon_bargain_list: bargains, coupon_discount, coupon_full_minus, full_minus_info } = order
  const off = (wanted: CouponType) => asMoney(sum(order.coupons.filter(({ type }) => type === wanted).map(({ discount }) => discount)))
  const reductions: Reduction[] = []
  if (gifts.length) {
    const note = gifts.map(({ coupon }) => `${coupon.name}x1`).join('、')
    reductions.push({ label: '礼品券', note, off: off(CouponType.gift) })
  }
  if (bargains[0]) {
    const { products, bargain_price } = bargains[0].coupon
    const note = `${products[0]?.product.name ?? ''}${Number(bargain_price)}元特价券`
    reductions.push({ label: '特价券', note, off: off(CouponType.specialPrice) })
  }
  if (coupon_discount) reductions.push({ label: '折扣券', note: `${coupon_discount.discount / 10}折券`, off: off(CouponType.discount) })
  if (coupon_full_minus) {
    const { full, reduce } = coupon_full_minus.coupon
    reductions.push({ label: '满减券', note: `满${full}减${reduce}`, off: off(CouponType.fullMinus) })
  }
  if (full_minus_info) {
    const { full, minus } = full_minus_info
    reductions.push({ label: '店铺满减', note: `满${Number(full)}减${Number(minus)}`, off: order.full_minus_discount })
  }
  return reductions
}
