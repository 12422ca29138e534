import type { AllianceCalls } from './alliances'
import type { CouponCalls } from './coupons'
import type { GrantCalls } from './grants'
import type { LuckyDrawCalls } from './lucky-draw'

export interface MarketingCalls extends AllianceCalls, CouponCalls, GrantCalls, LuckyDrawCalls {}
