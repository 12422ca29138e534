import type { CouponCalls } from './coupons'
import type { GrantCalls } from './grants'
import type { LuckyDrawCalls } from './lucky-draw'

export interface MarketingCalls extends CouponCalls, GrantCalls, LuckyDrawCalls {}
