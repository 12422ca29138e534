// What a bill earns whoever brought its member.
import type { Id, Money } from '@velmora/contract/wire'
import { asMoney, Decimal, sum } from '../../platform/money'
import type { referral_reward, referral_set } from '../schema'

/** What a member bought with money. What his cards pay was rewarded when they were sold. */
export interface Bought {
  /** What came in, and for items what is still owed, too. */
  income: Money
  /** He had never spent anything before. */
  first: boolean
  /** Items, or the card that was sold, with their prices. */
  lines: { product_id?: Id | null; card_id?: Id; number: Decimal.Value; price: Decimal.Value }[]
}

type Set = Pick<
  typeof referral_set.$inferSelect,
  | 'reward_config_type'
  | 'referee_commission_first'
  | 'referee_commission_other'
  | 'l2_referee_commission_first'
  | 'l2_referee_commission_other'
>
type Entry = Omit<typeof referral_reward.$inferSelect, 'id' | 'set_id'>

/** For the referrer (`level` 1), or for whoever brought him. */
export function shareOf(set: Set, entries: Entry[], { income, first, lines }: Bought, level: 1 | 2): Money {
  const share = (amount: Decimal.Value, percent: Money) => new Decimal(amount).times(percent).div(100)
  if (set.reward_config_type === 1) {
    const [ofFirst, ofOthers] =
      level === 1
        ? [set.referee_commission_first, set.referee_commission_other]
        : [set.l2_referee_commission_first, set.l2_referee_commission_other]
    return asMoney(share(income, first ? ofFirst : ofOthers))
  }
  // Reductions of the whole bill lower all lines alike.
  const whole = sum(lines.map(({ number, price }) => new Decimal(price).times(number)))
  const part = whole.gt(income) ? new Decimal(income).div(whole) : 1
  return asMoney(
    sum(
      lines.map(({ product_id, card_id, number, price }) => {
        const entry = entries.find(entry => (product_id ? entry.product_id === product_id : entry.card_id === card_id))
        // What a coupon gave was not bought.
        if (!entry || !Number(price)) return 0
        const [percent, money] = level === 1 ? [entry.ref_1_percent, entry.ref_1_money] : [entry.ref_2_percent, entry.ref_2_money]
        return entry.type === 1 ? share(new Decimal(price).times(number).times(part), percent) : new Decimal(money).times(number)
      }),
    ),
  )
}
