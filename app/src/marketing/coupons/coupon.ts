// What a coupon is worth, in words.
import { CouponType } from '@velmora/contract/codes'
import type { HeldCoupon } from '@velmora/contract/members/coupons'
import type { Id } from '@velmora/contract/wire'

export type Coupon = Pick<HeldCoupon, 'full' | 'reduce' | 'discount' | 'bargain_price' | 'validity'> & {
  /** 1 full-minus, 2 gift, 3 discount, 4 special price. */
  type: number
  products: { product: { name: string } }[]
  /** 1: a discount on its products only. */
  product_use?: number
}

/** One that was chosen, and how many of it. */
export interface CountedCoupon {
  id: Id
  name: string
  number: number | string
}

/** What an issue is to consist of: one of each to claim, or so many to have at once. */
export type ChosenCoupons = (Id | CountedCoupon)[]

/** As their form calls them. */
export const couponKinds: Record<CouponType, string> = { 1: '满减券（代金券）', 2: '礼品券', 3: '折扣券', 4: '特价券' }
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
