import type { MarketingCalls } from '@velmora/contract/marketing/index'
import type { Area } from '../platform/http/calls'
import luckyDraw from './lucky-draw'
import { users_coupon } from './schema'

export default {
  calls: {
    ...luckyDraw,
  },
  purses: [users_coupon],
} satisfies Area<MarketingCalls>
