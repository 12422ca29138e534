import type { ActivityCalls } from './activities'
import type { AllianceCalls } from './alliances'
import type { AwakeningCalls } from './awakening'
import type { CouponCalls } from './coupons'
import type { GrantCalls } from './grants'
import type { LuckyDrawCalls } from './lucky-draw'
import type { OfferCalls } from './offers'
import type { ReferralCalls } from './referral'
import type { VideoLinkCalls } from './video-link'

export interface MarketingCalls
  extends
    ActivityCalls,
    AllianceCalls,
    AwakeningCalls,
    CouponCalls,
    GrantCalls,
    LuckyDrawCalls,
    OfferCalls,
    ReferralCalls,
    VideoLinkCalls {}
