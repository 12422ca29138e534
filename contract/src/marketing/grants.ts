import type { Announced } from '../messaging/credit'
import type { Call, Flag, Id, JsonText, Maker, PageQuery, PagedList } from '../wire'
import type { CouponRecord } from './coupons'

/** Members claim it while it lasts, or have it at once. */
export const ReceiveType = { claimed: 1, credited: 2 } as const
export type ReceiveType = (typeof ReceiveType)[keyof typeof ReceiveType]
/** Those who were chosen, all others, or whoever joins while it lasts. */
export const ReceiveRange = { chosen: 1, others: 2, newcomers: 3 } as const
export type ReceiveRange = (typeof ReceiveRange)[keyof typeof ReceiveRange]

/** One coupon that was issued to members. */
export interface CouponGrant {
  id: Id
  coupon: CouponRecord
  /** The item of a gift or a special price. */
  product?: { name: string }
  receive_type: ReceiveType
  receive_range: ReceiveRange
  /** How many members have got, and used. */
  recive_num: number
  used_num: number
  /** 1: it was withdrawn. */
  status: Flag
  /** While it can be claimed, in Unix seconds; 0: it need not be. */
  start_time: number
  end_time: number
  admin: Maker | null
  created_at: string
}

export interface GrantForm {
  /** Which, and how many of each for a member. */
  coupon: JsonText<{ id: Id; num: number }[]>
  remark?: string
  receive_type: ReceiveType
  receive_range: ReceiveRange
  /** Those who were chosen, each followed by ",". */
  users?: string
  start_time?: string | null
  end_time?: string | null
  sms_send?: Flag
}

/** Of the coupons in one issue: `all_number` is `has_number` and `not_claimed`. */
export interface GrantFigures {
  all_number: number
  has_number: number
  has_used: number
  not_claimed: number
}

export interface GrantCalls {
  '/coupon/grant': Call<PageQuery, PagedList<CouponGrant>>
  '/coupon/grant/info': Call<{ id: Id }, GrantFigures>
  '/coupon/grant/post': Call<GrantForm, Announced>
  /** Ends it, and takes back what nobody has used. */
  '/coupon/grant/rollback': Call<{ id: Id }>
}
