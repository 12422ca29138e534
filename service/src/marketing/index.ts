import type { MarketingCalls } from '@velmora/contract/marketing/index'
import type { Area } from '../platform/http/calls'
import activities from './activities'
import { customerActs, entrance } from './activities/customers'
import { endGroups, groupOrders } from './activities/groups'
import alliances from './alliances'
import awakening from './awakening'
import coupons from './coupons'
import grants, { claimCoupons, creditIssues } from './grants'
import luckyDraw from './lucky-draw'
import { drawPrize, returnDraws } from './lucky-draw/draws'
import offers from './offers'
import { givePresents, takeBackPresents } from './presents'
import { giveRebate } from './rebates'
import referral, { referralActs } from './referral'
import { rewardJoining, rewardSpending } from './referral/rewards'
import { refuseWithdrawals } from './referral/withdrawals'
import videoLink from './video-link'

export default {
  calls: {
    ...activities,
    ...alliances,
    ...awakening,
    ...coupons,
    ...grants,
    ...luckyDraw,
    ...offers,
    ...referral,
    ...videoLink,
  },
  jobs: [creditIssues, endGroups],
  acts: [claimCoupons, drawPrize, ...customerActs, ...referralActs],
  routes: entrance,
  afterSale: [givePresents, giveRebate, rewardSpending],
  beforeRefund: [refuseWithdrawals],
  afterRefund: [returnDraws, takeBackPresents],
  afterReferral: [rewardJoining],
  heldOrders: [groupOrders],
} satisfies Area<MarketingCalls>
