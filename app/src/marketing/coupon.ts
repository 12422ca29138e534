// What a coupon is worth, in words.
import type { MemberCoupon } from '@velmora/contract/members'

export type Coupon = Pick<MemberCoupon['coupon'], 'type' | 'full' | 'reduce' | 'discount' | 'bargain_price' | 'validity' | 'products'>

export const couponKind = (type: Coupon['type']) => ({ 1: '满减', 2: '礼品', 3: '折扣', 4: '特价' })[type] ?? '满减'

/** The large words and the small ones after them. Where there is no room, a special price goes without its cents. */
export function couponWorth({ type, full, reduce, discount, bargain_price, products }: Coupon, whole = false): [string, string] {
  const names = products.map(({ product }) => product.name)
  if (type === 1) return [`￥${Number(reduce)}`, `满${Number(full)}可用`]
  if (type === 2) return [names.join(' '), '']
  if (type === 3) return [`${Math.trunc(Number(discount)) / 10}折`, '全部商品']
  if (type === 4) return [`${whole ? Math.trunc(Number(bargain_price)) : Number(bargain_price)}元购`, names[0] ?? '']
  return ['', '']
}
