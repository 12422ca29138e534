// Members of the demo shop who bring others, what they get for it, and what they have had paid out.
import { minute } from '@velmora/contract/time'
import { jsonText, type Id } from '@velmora/contract/wire'
import { and, asc, desc, eq, gt, isNull } from 'drizzle-orm'
import { payoutTo } from '../../marketing/referral'
import { rewardSpending } from '../../marketing/referral/rewards'
import { askForPayout } from '../../marketing/referral/withdrawals'
import { saveMember } from '../../members/profile/save'
import { member_log, users } from '../../members/schema'
import { follow } from '../../platform/followers'
import type { SignedIn } from '../../platform/shop'
import { records } from '../../sales/schema'
import { atTime, daysAgo } from '../calendar'
import type { DemoCall, DemoInside } from '../calls'

/** For how many days bills have been rewarded. */
const since = 30

export async function fillReferral(call: DemoCall, inside: DemoInside) {
  const { list: items } = await call('/product', { mergeAttrs: 1, limit: 1000 })
  const { list: coupons } = await call('/coupon', { type: 1 })
  const bills = await inside(async ({ tx, now }) => {
    // Whoever has had reward money before keeps a ledger in the order of its days.
    const had = new Set((await tx.select().from(member_log).where(eq(member_log.field, 'money_reward'))).map(({ users_id }) => users_id))
    const parents = new Map((await tx.select().from(users)).map(({ id, parent_id }) => [id, parent_id]))
    const above = (id: Id) => [parents.get(id), parents.get(parents.get(id) ?? 0)].flatMap(id => id ?? [])
    const found = await tx
      .select()
      .from(records)
      .where(and(gt(records.created_at, daysAgo(now(), since)), eq(records.refund, 0)))
      .orderBy(asc(records.created_at))
    return found.flatMap(bill => {
      const [parent, ...others] = above(bill.users_id ?? 0)
      return parent && ![parent, ...others].some(id => had.has(id)) ? { ...bill, parent } : []
    })
  })
  const referrers = [...new Set(bills.map(({ parent }) => parent))]

  const forAll = { is_default: 1, status: 1, reward_config_type: 1 }
  await call('/recommend/set', { ...forAll, status: 2, name: '开业老带新', referee_commission: '10', detail: '开业首月有效' })
  await call('/recommend/set', {
    ...forAll,
    name: '老带新有礼',
    detail: '好友到店消费即返奖励金，可抵扣消费，也可申请提现。',
    referee_integral: 100,
    referee_commission: '20',
    referee_commission_first: '10',
    referee_commission_other: '5',
    cover_coupon_id: coupons[0]!.id,
    cover_balance: '30',
    l2_open: 1,
    l2_referee_commission_first: '3',
    l2_referee_commission_other: '1',
  })
  const earns = (name: string, type: 1 | 2, reward: object) => ({ data_id: items.find(item => item.name === name)!.id, type, ...reward })
  await call('/recommend/set', {
    name: '共享股东',
    status: 1,
    is_default: 0,
    user_ids: referrers.slice(-3).join(),
    referee_commission: '50',
    reward_config_type: 2,
    product_sets: jsonText([
      earns('全身精油SPA', 1, { ref_1_percent: '12' }),
      earns('肩颈舒缓', 1, { ref_1_percent: '10' }),
      earns('基础清洁补水', 2, { ref_1_money: '15' }),
    ]),
  })

  /** So many minutes ago. */
  const ago = (shop: SignedIn, minutes: number) => atTime(shop, new Date(shop.now().getTime() - minutes * minute))
  await inside(async shop => {
    for (const bill of bills) await follow(atTime(shop, bill.created_at), [rewardSpending], bill)
    const newest = await shop.tx.select().from(users).where(isNull(users.parent_id)).orderBy(desc(users.id)).limit(4)
    for (const [place, { id }] of newest.entries()) await saveMember(ago(shop, 90 - 7 * place), { id, parent_id: referrers[place] })
  })

  const { list } = await call('/users', { is_parent: 1, limit: 1000 })
  const rich = list.filter(({ tg_money }) => Number(tg_money) >= 20).slice(0, 5)
  await inside(async shop => {
    for (const [place, { id, mobile, tg_money }] of rich.entries()) {
      const money = `${Math.floor(Number(tg_money) / 10) * 10}.00`
      await askForPayout(ago(shop, 50 - 9 * place), id, money, payoutTo(place % 2 ? 'WECHAT' : 'ALIPAY', mobile))
    }
  })
  const requests = await call('/reword/list')
  for (const [place, { id }] of requests.list.slice(-2).entries()) await call('/reword/check', { id, status: place ? 1 : 2 })
}
