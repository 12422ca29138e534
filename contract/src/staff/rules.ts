// How commissions are settled: the store's switches, what each position earns with what, and the ladders of achievement.
import type { CardKind, CommissionScope, LadderKind, ProductKind } from '../codes'
import type { Call, Flag, Id, JsonText, Money, PageQuery } from '../wire'

export interface CommissionSettings {
  /** Carts send a line of several as several lines. */
  goods_number_switch: Flag
  /** 1 by list prices, 2 by what is collected or deducted. */
  royalty_method: 1 | 2
  /** Cash has rewards of its own. */
  fkk_switch: Flag
  /** Extra for an employee whom the customer asked for, and for one who worked alone. */
  zd_commission_switch: Flag
  self_add_commission: Flag
  /** A bill must name its staff. */
  staff_switch: Flag
  /** What cards pay counts for what the customer once paid for it. */
  royalty_method_cck: Flag
}

/** The rewards of a rule: the main one, more for who was asked for, more for who worked alone, and the same three for cash. */
export const rewardParts = ['', 'zd_', 'self_', 'fkk_', 'fkk_zd_', 'fkk_self_'] as const
export type RewardPart = (typeof rewardParts)[number]

/** What one position earns. Of `type` 1: `radio` percent, of 2: `money`. Empty where nothing was typed. */
export type JobCommissionRule = { job_id: Id } & { [Part in RewardPart as `${Part}type`]: 1 | 2 } & {
  [Part in RewardPart as `${Part}${'radio' | 'money'}`]: Money | ''
}

/** What holds for all positions. */
export interface SharedRule {
  /** 1 each employee earns all of it, 2 they share it. */
  compute_mode: 1 | 2
  /** 1: ratios apply to what is left after the cost. */
  deduct_data: Flag
  /** The cost in percent of the price, empty for the item's own cost. */
  cost_ratio: string
}

export interface RuledItem {
  id: Id
  image: string
  name: string
  attr_name: string
  price: Money
  /** There is a rule for it. */
  set: boolean
}

export interface RuledCard {
  id: Id
  type: CardKind
  name: string
  price: Money
  products: { product: { name: string }; number: number; number_type: number }[]
  number_type: number
  number: number
  usable: Money
  level: { name: string } | null
  set: boolean
}

/** The ids of everything that can have a rule, and of what has one, with the first page of a list that was not searched. */
export interface AllIds {
  all_ids?: Id[]
  set_ids?: Id[]
}

export interface RuleCalls {
  '/commissionSet/info': Call<undefined, { info: CommissionSettings }>
  '/commissionSet/save': Call<Partial<CommissionSettings>>
  '/productSet/list': Call<
    PageQuery & { type: ProductKind; type_data: ProductKind; name: string },
    { list: { data: RuledItem[]; total: number; current_page: number } } & AllIds
  >
  '/productSet/list1': Call<{ name?: string }, { list: RuledCard[] } & AllIds>
  '/productSet/getInfo': Call<{ id?: Id; type_data: CommissionScope }, (JobCommissionRule & SharedRule)[]>
  /** Ids are joined by ",". */
  '/productSet/save': Call<
    {
      type_data: CommissionScope
      product_ids?: string
      card_ids?: string
      sets: JsonText<JobCommissionRule[]>
    } & Partial<SharedRule>
  >
}

/** While somebody's achievement lies between `start` and `end`, he earns `radio` percent more. */
export interface LadderStage {
  start: string
  end: string
  radio: string
}

export interface LadderCalls {
  /** `ladder_type` 1: all achievement counts together, 2: each kind for itself. */
  '/commissionLadder/get': Call<undefined, { ladder_type: 1 | 2; ladder: (LadderStage & { type: LadderKind })[] }>
  '/commissionLadder/set': Call<{ ladder_type: 1 | 2 } & { [Kind in LadderKind as `ladder_data${Kind}`]: JsonText<LadderStage[]> }>
}
