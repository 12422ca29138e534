import type { CouponType } from '../codes'
import type { Call, Flag, Id, Maker, Money, PageQuery, PagedList } from '../wire'

/** What a coupon is good for. */
export interface HeldCoupon {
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

/** A coupon that a member holds, or held. */
export interface MemberCoupon {
  id: Id
  user: { id: Id; name: string; avatar: string; mobile: string }
  /** When he got it: in Unix seconds, and as text. */
  start_time: number
  created_at: string
  expire_time: number
  /** Written off by hand. */
  admin_use: Flag
  /** Who did that. */
  admin: Maker | null
  is_expired: Flag
  /** When it was used, or ended. */
  updated_at: string
  coupon: HeldCoupon
}

export interface HeldCouponCalls {
  /** Those of a member: with `status` 1 what he used or let pass, else what he can use. Or all that came from one issue. */
  '/users/coupon': Call<
    PageQuery & { users_id?: Id | null; status?: Flag; type?: CouponType; coupon_grant_id?: Id | null },
    PagedList<MemberCoupon>
  >
  '/users/coupon/used': Call<{ id: Id }>
}
