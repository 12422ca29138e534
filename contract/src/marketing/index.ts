import type { ActivityCalls } from './activities'
import type { AllianceCalls } from './alliances'
import type { AwakeningCalls } from './awakening'
import type { CouponCalls } from './coupons'
import type { GrantCalls } from './grants'
import type { LuckyDrawCalls } from './lucky-draw'
import type { ReferralCalls } from './referral'

export interface MarketingCalls
  extends ActivityCalls, AllianceCalls, AwakeningCalls, CouponCalls, GrantCalls, LuckyDrawCalls, ReferralCalls {}
