import type { AdjustmentCalls } from './adjustments'
import type { HeldCardCalls } from './cards'
import type { HeldCouponCalls } from './coupons'
import type { DepositCalls } from './deposits'
import type { MemberFeedbackCalls } from './feedback'
import type { FieldCalls } from './fields'
import type { FollowUpCalls } from './follow-ups'
import type { LevelCalls } from './levels'
import type { LogCalls } from './logs'
import type { ProfileCalls } from './profile'
import type { ReminderCalls } from './reminders'
import type { VehicleCalls } from './vehicles'

export interface MembersCalls
  extends
    AdjustmentCalls,
    HeldCardCalls,
    HeldCouponCalls,
    DepositCalls,
    FieldCalls,
    FollowUpCalls,
    LevelCalls,
    LogCalls,
    MemberFeedbackCalls,
    ProfileCalls,
    ReminderCalls,
    VehicleCalls {}
