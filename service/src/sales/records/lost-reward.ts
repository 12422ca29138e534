import { RewardWithdrawalStatus } from '@velmora/contract/marketing/referral'
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, isNotNull, sql } from 'drizzle-orm'
import { reward_withdrawal } from '../../marketing/schema'
import { member_log, users, users_coupon } from '../../members/schema'
import { sumOf } from '../../platform/database/sums'
import { asMoney, sum } from '../../platform/money'
import type { Shop } from '../../platform/shop'

/** Reward money and coupons that a bill gave, and that its refund could not take back now: from the customer, or from those who brought him. */
export async function lostReward({ tx }: Shop, bill: Id): Promise<Money> {
  const given = tx
    .select({ users_id: member_log.users_id, value: sumOf(member_log.value).as('given') })
    .from(member_log)
    .where(and(eq(member_log.record_id, bill), eq(member_log.field, 'money_reward'), eq(member_log.refund, 0)))
    .groupBy(member_log.users_id)
    .as('rewards')
  // What they have only asked to have paid out is still there.
  const asked = tx
    .select({ money: sumOf(reward_withdrawal.money) })
    .from(reward_withdrawal)
    .where(and(eq(reward_withdrawal.users_id, users.id), eq(reward_withdrawal.status, RewardWithdrawalStatus.waiting)))
  const [row] = await tx
    .select({ lost: sumOf(sql`greatest(${given.value} - ${users.money_reward} - ${asked}, 0)`) })
    .from(given)
    .innerJoin(users, eq(users.id, given.users_id))
  const { source, source_id, used_at, discount } = users_coupon
  const [coupons] = await tx
    .select({ off: sumOf(discount) })
    .from(users_coupon)
    .where(and(eq(source, 'record'), eq(source_id, bill), isNotNull(used_at)))
  return asMoney(sum([row!.lost, coupons!.off]))
}
