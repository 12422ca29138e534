// A set of referral rewards as its form and its pickers fill it in, and what is posted of it.
import type { ReferralRewardEntry, ReferralTier, ReferralTierDetail } from '@velmora/contract/marketing/referral'
import { jsonText, type Id } from '@velmora/contract/wire'
import { fillFields } from '@/components/forms/useRecordForm'

type Chosen = 'is_default' | 'reward_config_type'
type Fields = Omit<ReferralTier, 'id' | 'status' | 'l2_open' | Chosen>

/** What one item or card type earns, as it was typed. */
export type TypedReward = Pick<ReferralRewardEntry, 'data_id' | 'type'> & Partial<Record<RewardValue, string | number>>

export const rewardValues = ['ref_1_percent', 'ref_1_money', 'ref_2_percent', 'ref_2_money'] as const
export type RewardValue = (typeof rewardValues)[number]

export type ReferralSet = Pick<ReferralTier, Chosen> & { [Field in keyof Fields]: Fields[Field] | string } & {
  product_sets: TypedReward[]
  card_sets: TypedReward[]
}

export const newReferralSet = (): ReferralSet => ({
  name: '',
  referee_integral: '',
  referee_coupon_id: '',
  referee_commission: '',
  reward_config_type: 1,
  referee_commission_first: '',
  referee_commission_other: '',
  product_sets: [],
  card_sets: [],
  cover_coupon_id: '',
  cover_balance: '',
  is_default: 1,
  l2_referee_integral: '',
  l2_referee_coupon_id: '',
  l2_referee_commission: '',
  l2_referee_commission_first: '',
  l2_referee_commission_other: '',
  detail: '',
})

/** An empty field was typed in all the same. */
export const isTyped = (value?: string | number) => value !== undefined && !['0', '0.00'].includes(String(value))

/** How many earn something on this level. */
export const countRewards = (rewards: TypedReward[], level: 1 | 2) =>
  rewards.filter(reward => isTyped(reward[`ref_${level}_percent`]) || isTyped(reward[`ref_${level}_money`])).length

/** A set as its form shows it: nothing stands where there is no reward. */
export function shownSet(loaded: ReferralTierDetail): ReferralSet {
  const set = newReferralSet()
  fillFields(set, loaded)
  const valueOrEmpty = <Value extends string | number>(value: Value) => (isTyped(value) ? value : '')
  return {
    ...set,
    referee_integral: valueOrEmpty(loaded.referee_integral),
    referee_commission: valueOrEmpty(loaded.referee_commission),
    referee_commission_first: valueOrEmpty(loaded.referee_commission_first),
    referee_commission_other: valueOrEmpty(loaded.referee_commission_other),
    cover_balance: valueOrEmpty(loaded.cover_balance),
  }
}

/** Those that were taken out since the set was loaded go without any reward. */
function sentRewards(rewards: TypedReward[], before: TypedReward[]) {
  const removed = before.filter(({ data_id }) => !rewards.some(reward => reward.data_id === data_id))
  const sent = ({ data_id, type, ...values }: TypedReward): ReferralRewardEntry => ({
    data_id,
    type,
    ref_1_money: values.ref_1_money || 0,
    ref_1_percent: values.ref_1_percent || 0,
    ref_2_money: values.ref_2_money || 0,
    ref_2_percent: values.ref_2_percent || 0,
  })
  return jsonText([...rewards.map(sent), ...removed.map(({ data_id, type }) => sent({ data_id, type }))])
}

interface Beside {
  id: Id | ''
  enabled: boolean
  /** Whoever brought the referrer is rewarded too. */
  second: boolean
  members: Id[]
  /** As it was loaded. */
  before: Pick<ReferralSet, 'product_sets' | 'card_sets'>
}

export function referralBody(set: ReferralSet, { id, enabled, second, members, before }: Beside) {
  const share = set.reward_config_type === 1
  return {
    ...set,
    id,
    is_default: set.is_default || '',
    user_ids: set.is_default ? '' : members.join(),
    status: enabled ? (1 as const) : (2 as const),
    l2_open: second ? (1 as const) : ('' as const),
    sms_send: '' as const,
    product_sets: share ? ('' as const) : sentRewards(set.product_sets, before.product_sets),
    card_sets: share ? ('' as const) : sentRewards(set.card_sets, before.card_sets),
  }
}
