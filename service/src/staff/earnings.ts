// What those who served a line of a bill, or sold a card, earn with it.
import type { Id, Money } from '@velmora/contract/wire'
import { asMoney, cents, Decimal } from '../platform/money'
import type { CommissionSettings } from './settings'

/** Who did something, and what he earns with it. */
export interface Staff {
  staff_id: Id
  /** The customer asked for him. */
  is_zd: 0 | 1
  /** He worked alone. */
  self: 0 | 1
  /** Before it is reckoned: what was typed. */
  money?: Money
  typed?: 0 | 1
  achievement?: Money
}

type Part = '' | 'zd_' | 'self_' | 'fkk_' | 'fkk_zd_' | 'fkk_self_'

/** The rewards of one job: of `type` 1 a ratio in percent, else an amount. */
export type JobRewards = { [K in `${Part}type`]?: number } & { [K in `${Part}${'radio' | 'money'}`]?: Money }

export interface Rule {
  /** 1 each employee earns all of it, 2 they share it. */
  compute_mode: number
  /** 1: ratios apply to what is left after the cost: so many percent, or the item's own. */
  deduct_data: number
  cost_ratio: Money | null
  jobs: Map<Id, JobRewards>
}

export interface Served {
  /** What one unit counts for, and what it cost the shop. */
  base: Decimal
  cost: Money
  number: Decimal.Value
  /** No card paid. */
  cash: boolean
  /** `stage`: percent that his achievement of this month adds. */
  staffs: (Staff & { job_id: Id | null; stage: Money })[]
}

export function earnings({ base, cost, number, cash, staffs }: Served, rule: Rule | undefined, settings: CommissionSettings): Staff[] {
  const shares = rule?.compute_mode === 2 ? staffs.length : 1
  const less = !rule?.deduct_data ? 0 : rule.cost_ratio === null ? cost : base.times(rule.cost_ratio).div(100)
  const ratioBase = Decimal.max(0, base.minus(less))
  const percent = (radio: Money) => ratioBase.times(radio).div(100)
  const set = cash && settings.fkk_switch ? 'fkk_' : ''

  /** Their parts add up to the whole, to the cent. */
  const achieved = (people: number) => cents(base.times(number).times(people).div(shares))

  return staffs.map(({ job_id, stage, ...staff }, place) => {
    const job = job_id === null ? undefined : rule?.jobs.get(job_id)
    const reward = (part: '' | 'zd_' | 'self_') => {
      if (job?.[`${set}${part}type`] === 1) return percent(job[`${set}${part}radio`] ?? '0')
      return new Decimal(job?.[`${set}${part}money`] ?? 0)
    }
    const asked = staff.is_zd && settings.zd_commission_switch ? reward('zd_') : 0
    const alone = staff.self && settings.self_add_commission ? reward('self_') : 0
    const each = reward('').plus(percent(stage)).div(shares).plus(asked).plus(alone)
    return { ...staff, money: asMoney(each.times(number)), achievement: asMoney(achieved(place + 1).minus(achieved(place))) }
  })
}
