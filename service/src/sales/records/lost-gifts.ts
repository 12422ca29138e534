import { RewardWithdrawalStatus } from '@velmora/contract/marketing/referral'
import type { LostGifts } from '@velmora/contract/sales/records'
import type { Id } from '@velmora/contract/wire'
import { and, eq, inArray, isNotNull, sql } from 'drizzle-orm'
import { reward_withdrawal } from '../../marketing/schema'
import { unused } from '../../members/lots'
import { lots, member_log, users, users_coupon } from '../../members/schema'
import { sumOf } from '../../platform/database/sums'
import type { Shop } from '../../platform/shop'

/** What a bill gave and has been spent, so that its refund could not take back now: from the customer, or from those who brought him. */
export async function lostGifts({ tx }: Shop, bill: Id): Promise<LostGifts> {
  const given = tx
    .select({ users_id: member_log.users_id, field: member_log.field, value: sumOf(sql`${member_log.value} - ${unused}`).as('given') })
    .from(member_log)
    .leftJoin(lots, eq(lots.member_log_id, member_log.id))
    .where(and(eq(member_log.record_id, bill), inArray(member_log.field, ['money_reward', 'integral']), eq(member_log.refund, 0)))
    .groupBy(member_log.users_id, member_log.field)
    .as('gifts')
  // What they have only asked to have paid out is still there.
  const asked = tx
    .select({ money: sumOf(reward_withdrawal.money) })
    .from(reward_withdrawal)
    .where(and(eq(reward_withdrawal.users_id, users.id), eq(reward_withdrawal.status, RewardWithdrawalStatus.waiting)))
  const [row] = await tx
    .select({
      lost_reward: sumOf(sql`greatest(${given.value} - ${users.money_reward} - ${asked}, 0)`, eq(given.field, 'money_reward')),
      lost_points: sumOf(sql`greatest(${given.value} - ${users.integral}, 0)`, eq(given.field, 'integral')).mapWith(Number),
    })
    .from(given)
    .innerJoin(users, eq(users.id, given.users_id))
  const { source, source_id, used_at, discount } = users_coupon
  const [coupons] = await tx
    .select({ lost_coupons: sumOf(discount) })
    .from(users_coupon)
    .where(and(eq(source, 'record'), eq(source_id, bill), isNotNull(used_at)))
  return { ...row!, ...coupons! }
}
