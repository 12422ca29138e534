// What a coupon is worth, in words.
import { CouponType } from '@velmora/contract/codes'
import type { MemberCoupon } from '@velmora/contract/members/coupons'

export type Coupon = Pick<MemberCoupon['coupon'], 'full' | 'reduce' | 'discount' | 'bargain_price' | 'validity'> & {
  /** 1 full-minus, 2 gift, 3 discount, 4 special price. */
  type: number
  products: { product: { name: string } }[]
  /** 1: a discount on its products only. */
  product_use?: number
}

export const couponKind = (type: number) => ['', '满减', '礼品', '折扣', '特价'][type] || '满减'

/** The large words and the small ones after them. Where there is no room, a special price goes without its cents. */
export function couponWorth(
  { type, full, reduce, discount, bargain_price, products, product_use }: Coupon,
  whole = false,
): [string, string] {
  const names = products.map(({ product }) => product.name)
  if (type === CouponType.fullMinus) return [`￥${Number(reduce)}`, `满${Number(full)}可用`]
  if (type === CouponType.gift) return [names.join(' '), '']
  if (type === CouponType.discount) return [`${Math.trunc(Number(discount)) / 10}折`, product_use === 1 ? '部分商品' : '全部商品']
  if (type === CouponType.specialPrice) return [`${whole ? Math.trunc(Number(bargain_price)) : Number(bargain_price)}元购`, names[0] ?? '']
  return ['', '']
}
