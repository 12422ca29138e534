import type { CouponType } from '../codes'
import type { HeldCoupon } from '../members/coupons'
import type { Call, Flag, Id, JsonText, Money, PageQuery, PagedList } from '../wire'

/** What coupons are made from. `products` is the gift, what the special price is for, or what a discount is limited to. */
export interface CouponRecord extends HeldCoupon {
  /** Of a discount: 1 only for its products, 2 for everything. */
  product_use: 1 | 2
}

/** A coupon as it is made; each kind reads the fields that concern it. */
export interface CouponForm {
  type: CouponType
  /** Days that it can be used from receipt. */
  validity: number
  full?: Money
  reduce?: Money
  /** Times ten: 80 is 20 % off. */
  discount?: number
  product_use?: 1 | 2
  bargain_price?: Money
  products?: JsonText<Id[]> | Id[]
}

export interface CouponCalls {
  '/coupon': Call<PageQuery & { type?: CouponType }, PagedList<CouponRecord>>
  '/coupon/info': Call<{ id: Id }, { data: CouponRecord }>
  '/coupon/post': Call<CouponForm, { id: Id }>
  /** Members keep those that they have. */
  '/coupon/del': Call<{ id: Id }>
  /** Whether coupons lower bills that members' cards pay. */
  '/coupon/setCouponScope': Call<{ scope: Flag }>
}
