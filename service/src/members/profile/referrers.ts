// Who brought whom, and what he got for it.
import type { MemberQuery, MemberRecord } from '@velmora/contract/members/profile'
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, gt, inArray, isNotNull, isNull, sql } from 'drizzle-orm'
import { lockChain } from '../../platform/chain'
import { idsOf } from '../../platform/database/rows'
import { sumOf } from '../../platform/database/sums'
import { refuse, type Shop } from '../../platform/shop'
import { forReferrals } from '../lots'
import { lots, member_log, users } from '../schema'
import { readMember } from './record'

/** Refuses a referrer whom the member himself has brought, be it through others. */
export async function checkReferrer(shop: Shop, parent_id: Id, member?: Id) {
  if (parent_id === member) refuse('推荐人和会员不能为同一人')
  await readMember(shop, parent_id)
  if (!member) return
  // Of two who are made each other's referrers at the same time, the second sees the first.
  await lockChain(shop)
  const { rows } = await shop.tx.execute(sql`
    with recursive above as (
      select id, parent_id from users where id = ${parent_id}
      union select users.id, users.parent_id from users join above on users.id = above.parent_id
    )
    select id from above where id = ${member}`)
  if (rows.length) refuse('该推荐人是由此会员推荐来的，不能互为推荐人')
}

/** What is in a referrer's log for those whom he brought, unless it was taken back. */
export const referralRewards = and(
  eq(member_log.field, 'money_reward'),
  isNotNull(member_log.from_id),
  gt(member_log.value, '0'),
  eq(member_log.refund, 0),
)

/** Adds what only the lists of referrers, and of those whom one of them brought, show. */
export async function withReferrals(shop: Shop, { is_parent, parent_id }: MemberQuery, list: MemberRecord[]): Promise<MemberRecord[]> {
  const ids = idsOf(list)
  if (is_parent) {
    const brought = await numbersBrought(shop, ids)
    const left = await payableRewards(shop, ids)
    return list.map(member => ({ ...member, son_number: brought.get(member.id) ?? 0, tg_money: left.get(member.id) ?? '0.00' }))
  }
  if (!parent_id) return list
  const rows = await shop.tx
    .select({ id: sql<Id>`${member_log.from_id}`, money: sumOf(member_log.value) })
    .from(member_log)
    .where(and(eq(member_log.users_id, parent_id), inArray(member_log.from_id, ids), referralRewards))
    .groupBy(member_log.from_id)
  const earned = new Map(rows.map(({ id, money }) => [id, money]))
  return list.map(member => ({ ...member, send_tg_money: earned.get(member.id) ?? '0.00' }))
}

async function numbersBrought({ tx }: Shop, ids: Id[]): Promise<Map<Id, number>> {
  const rows = await tx
    .select({ id: sql<Id>`${users.parent_id}`, count: sql<number>`count(*)` })
    .from(users)
    .where(and(inArray(users.parent_id, ids), isNull(users.deleted_at)))
    .groupBy(users.parent_id)
  return new Map(rows.map(({ id, count }) => [id, count]))
}

/** What can be paid out to them. */
async function payableRewards({ tx }: Shop, ids: Id[]): Promise<Map<Id, Money>> {
  const rows = await tx
    .select({ id: lots.users_id, money: sumOf(lots.left) })
    .from(lots)
    .where(and(inArray(lots.users_id, ids), eq(lots.field, 'money_reward'), gt(lots.left, '0'), forReferrals))
    .groupBy(lots.users_id)
  return new Map(rows.map(({ id, money }) => [id, money]))
}
