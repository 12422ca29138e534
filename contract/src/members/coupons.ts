import type { CouponType } from '../codes'
import type { Call, Flag, Id, Money, PageQuery, PagedList } from '../wire'

/** A coupon that a member holds, or held. */
export interface MemberCoupon {
  id: Id
  /** When he got it. */
  start_time: number
  expire_time: number
  /** Written off by hand. */
  admin_use: Flag
  is_expired: Flag
  /** When it was used, or ended. */
  updated_at: string
  coupon: {
    id: Id
    name: string
    type: CouponType
    full: Money
    reduce: Money
    discount: number
    bargain_price: Money
    validity: number
    products: { product: { id: Id; name: string } }[]
  }
}

export interface HeldCouponCalls {
  '/users/coupon': Call<PageQuery & { users_id: Id; status?: Flag; type?: CouponType }, PagedList<MemberCoupon>>
  '/users/coupon/used': Call<{ id: Id }>
}
