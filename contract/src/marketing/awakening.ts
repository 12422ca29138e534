// Members who have not come for long get coupons to bring them back.
import type { CouponType } from '../codes'
import type { Announced } from '../messaging/credit'
import type { Call, Flag, Id, JsonText, PageQuery, PagedList } from '../wire'

export interface WakeRecord {
  id: Id
  /** 0 he has not come back, 1 he has. */
  status: Flag
  /** None: he is no member any more. */
  user?: { id: Id; avatar: string; name: string; mobile: string; dissipate: number }
  /** When he got coupons last. */
  created_at: string
}

export interface WakeCouponRow {
  coupon: { name: string }
  /** 0 not used yet, 1 used, 2 expired. */
  status: number
  status_name: string
}

export interface AwakeningCalls {
  '/awaken/post': Call<
    {
      users_ids: JsonText<(Id | string)[]>
      coupon_ids: JsonText<{ type: CouponType; coupon_id: Id | string }[]>
      send_wechat?: Flag
      send_sms?: Flag
    },
    Announced
  >
  '/awaken/user': Call<PageQuery, PagedList<WakeRecord>>
  '/awaken/user/info': Call<{ id: Id }, { info: WakeRecord; user_coupon: WakeCouponRow[] }>
}
