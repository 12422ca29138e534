import type { LuckyDrawCalls } from './lucky-draw'

export interface MarketingCalls extends LuckyDrawCalls {}
