import type { MembersCalls } from '@velmora/contract/members/index'
import type { Area } from '../platform/http/calls'
import adjustments from './cards/adjustments'
import cards from './cards/cards'
import coupons from './cards/coupons'
import { expirePoints } from './cards/expiry'
import logs from './cards/logs'
import deposits from './care/deposits'
import feedback, { writeFeedback } from './care/feedback'
import followUps from './care/follow-ups'
import reminders, { dropOutdated, remind } from './care/reminders'
import fields from './profile/fields'
import levels from './profile/levels'
import profile from './profile/save'
import vehicles from './profile/vehicles'
import { followStore } from './profile/wechat'
import { deposit, deposit_log, lots, member_log, users_card, users_card_product, users_cars, users_coupon } from './schema'

export default {
  calls: {
    ...adjustments,
    ...cards,
    ...coupons,
    ...deposits,
    ...feedback,
    ...fields,
    ...followUps,
    ...levels,
    ...logs,
    ...profile,
    ...reminders,
    ...vehicles,
  },
  jobs: [expirePoints, remind],
  acts: [followStore, writeFeedback],
  afterSale: [dropOutdated],
  afterRefund: [dropOutdated],
  memberOwned: [users_card, users_card_product, lots, member_log, deposit, deposit_log, users_cars, users_coupon],
} satisfies Area<MembersCalls>
