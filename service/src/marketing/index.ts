import type { MarketingCalls } from '@velmora/contract/marketing/index'
import type { Area } from '../platform/http/calls'
import activities from './activities'
import { customerActs, entrance } from './activities/customers'
import { endGroups } from './activities/groups'
import alliances from './alliances'
import awakening from './awakening'
import coupons from './coupons'
import grants, { claimCoupons, creditIssues } from './grants'
import luckyDraw from './lucky-draw'
import { givePresents, takeBackPresents } from './presents'

export default {
  calls: {
    ...activities,
    ...alliances,
    ...awakening,
    ...coupons,
    ...grants,
    ...luckyDraw,
  },
  jobs: [creditIssues, endGroups],
  acts: [claimCoupons, ...customerActs],
  routes: entrance,
  afterSale: [givePresents],
  afterRefund: [takeBackPresents],
} satisfies Area<MarketingCalls>
