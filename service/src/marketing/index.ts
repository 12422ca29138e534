import type { MarketingCalls } from '@velmora/contract/marketing/index'
import type { Area } from '../platform/http/calls'
import coupons from './coupons'
import grants, { claimCoupons, creditIssues } from './grants'
import luckyDraw from './lucky-draw'

export default {
  calls: {
    ...coupons,
    ...grants,
    ...luckyDraw,
  },
  jobs: [creditIssues],
  acts: [claimCoupons],
} satisfies Area<MarketingCalls>
