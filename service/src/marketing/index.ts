import type { MarketingCalls } from '@velmora/contract/marketing/index'
import type { Area } from '../platform/http/calls'
import alliances from './alliances'
import awakening from './awakening'
import coupons from './coupons'
import grants, { claimCoupons, creditIssues } from './grants'
import luckyDraw from './lucky-draw'
import { givePresents, takeBackPresents } from './presents'

export default {
  calls: {
    ...alliances,
    ...awakening,
    ...coupons,
    ...grants,
    ...luckyDraw,
  },
  jobs: [creditIssues],
  acts: [claimCoupons],
  afterSale: [givePresents],
  afterRefund: [takeBackPresents],
} satisfies Area<MarketingCalls>
