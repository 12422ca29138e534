import type { MarketingCalls } from '@velmora/contract/marketing/index'
import type { Area } from '../platform/http/calls'
import luckyDraw from './lucky-draw'

export default {
  calls: {
    ...luckyDraw,
  },
} satisfies Area<MarketingCalls>
