import type { Call, Flag, Id, JsonText, Maker, Money, PageQuery, PagedList } from '../wire'

/** What an item or a card type earns: `ref_1` the referrer, `ref_2` whoever brought him. */
export interface ReferralRewardEntry {
  /** The item or the card type. */
  data_id: Id
  /** Which counts: 1 the percentages, 2 the amounts. */
  type: 1 | 2
  ref_1_percent: Money | number
  ref_1_money: Money | number
  ref_2_percent: Money | number
  ref_2_money: Money | number
}

/** What members get for bringing others. Those who take part are the referrers: a chosen one is in one set, which goes before the one for all. */
export interface ReferralTier {
  id: Id
  name: string
  /** 1 enabled, 2 not. */
  status: 1 | 2
  /** 1 all members, those to come too, 0 the chosen ones. */
  is_default: Flag
  /** Once somebody has joined: points, a coupon and reward money. */
  referee_integral: number
  referee_coupon_id: Id | null
  referee_commission: Money
  /** When he spends: 1 a share of it, 2 by item and card type. */
  reward_config_type: 1 | 2
  /** Percent of what he spends first, and of all that follows. */
  referee_commission_first: Money
  referee_commission_other: Money
  /** What he is given himself: a coupon and stored value. */
  cover_coupon_id: Id | null
  cover_balance: Money
  /** Whether the same comes, as follows, to whoever brought the referrer. */
  l2_open: Flag
  l2_referee_integral: number
  l2_referee_coupon_id: Id | null
  l2_referee_commission: Money
  l2_referee_commission_first: Money
  l2_referee_commission_other: Money
  detail: string
}

type Chosen = { id: Id; name: string } | null

export interface ReferralTierDetail extends ReferralTier {
  users: { id: Id }[]
  referee_coupon: Chosen
  cover_coupon: Chosen
  l2_referee_coupon: Chosen
  product_sets: ReferralRewardEntry[]
  card_sets: ReferralRewardEntry[]
}

export type ReferralTierRow = Pick<ReferralTier, 'id' | 'name' | 'is_default' | 'status'> & {
  /** How many members it is for. */
  user_count: number
}

/** Nothing typed stands for 0, no id for a new set. */
export interface ReferralTierForm extends Partial<Omit<ReferralTier, 'id'>> {
  id?: Id | null
  /** The chosen members, joined by ",". */
  user_ids?: string
  /** Entries without a reward go, those that are not named stay. Empty text takes all away. */
  product_sets?: JsonText<ReferralRewardEntry[]>
  card_sets?: JsonText<ReferralRewardEntry[]>
  sms_send?: Flag
}

export const RewardWithdrawalStatus = { waiting: 0, paid: 1, refused: 2 } as const
export type RewardWithdrawalStatus = (typeof RewardWithdrawalStatus)[keyof typeof RewardWithdrawalStatus]

/** Reward money that a member asks to have paid out. */
export interface RewardWithdrawal {
  id: Id
  user: { name: string; avatar: string; mobile: string } | null
  money: Money
  status: RewardWithdrawalStatus
  /** Who decided it. */
  admin: Maker | null
  created_at: string
  account_type: 'ALIPAY' | 'WECHAT'
  account: string
  /** The picture of his payment code. */
  image: string
}

export interface ReferralCalls {
  '/recommend/index': Call<PageQuery, PagedList<ReferralTierRow>>
  '/recommend/get': Call<{ id: Id }, { data: ReferralTierDetail }>
  /** `status` 1: some of these members are in other sets, which they would leave. */
  '/recommend/check': Call<{ id?: Id | null; user_ids: string }, { status: Flag; msg: string }>
  '/recommend/set': Call<ReferralTierForm, { id: Id }>
  '/recommend/delete': Call<{ id: Id | null }>
  /** Says by hand who brought a member. */
  '/recommend/reward': Call<{ parent_id: Id; users_id: Id }>
  '/reword/list': Call<PageQuery & { name?: string }, PagedList<RewardWithdrawal>>
  /** 1 it was paid, 2 it is refused: then the member has it again. */
  '/reword/check': Call<{ id: Id; status: 1 | 2 }>
}
