// What each position earns, as the editors of commission rules show it.
import { CommissionScope } from '@velmora/contract/codes'
import { rewardParts, type JobCommissionRule } from '@velmora/contract/staff/rules'
import type { Id } from '@velmora/contract/wire'

interface Job {
  id: Id
  name: string
  person_num: number
}

export type JobRow = JobCommissionRule & Job

/** How employees share: each earns all of it, or they divide it. */
export const sharingModes = { 独立提成: 1, 分摊提成: 2 } as const
export type Sharing = (typeof sharingModes)[keyof typeof sharingModes]

const blank = Object.assign(
  {},
  ...rewardParts.map(part => ({ [`${part}type`]: 1, [`${part}radio`]: '', [`${part}money`]: '' })),
) as JobCommissionRule

/** Each position with its saved rule, or a blank one. */
export const jobRows = (jobs: Job[], saved: JobCommissionRule[]): JobRow[] =>
  jobs.map(job => ({ ...blank, ...saved.find(rule => Number(rule.job_id) === Number(job.id)), ...job, job_id: job.id }))

interface Example {
  scope: CommissionScope
  sharing: Sharing
  /** In percent, or amounts. */
  ratio: boolean
}

/** What the help says of sharing, line by line. */
export function exampleOf({ scope, sharing, ratio }: Example): string[] {
  const { goods, service, typedAmount } = CommissionScope
  const [what, amount, price, master, helper] =
    scope === goods
      ? ['洗发水', 100, '商品价格', 20, 10]
      : scope === service
        ? ['理发', 100, '项目价格', 20, 10]
        : scope === typedAmount
          ? ['手动输入消费金额', 5000, '充值金额', 1000, 500]
          : ['储值办卡', 5000, scope === CommissionScope.card ? '卡项金额' : '充值金额', 1000, 500]
  const earned = (a: number, b: number) => `则技师提成${a}元，助理提成${b}元，提成共计${a + b}元。`
  const alone = sharing === 1
  const [a, b] = ratio ? [master, helper] : [50, 20]
  const formula = alone ? `（${price}×员工提成比例），` : ratio ? `（${price} ÷ 员工人数 × 员工提成比例），` : '（提成金额 ÷ 员工人数 ），'
  return [
    `如：${what}${amount}元，技师提成${ratio ? '20%' : '50元'}，助理提成${ratio ? '10%' : '20元'}`,
    alone ? '独立提成：' : '分摊提成：',
    `${alone ? '不以员工多少而分摊' : '以员工多少而分摊为多份'}${alone && !ratio ? ' ' : formula}${alone ? earned(a, b) : earned(a / 2, b / 2)}`,
  ]
}
