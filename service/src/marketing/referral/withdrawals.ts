// Reward money that referrers ask to have paid out. The store pays by itself, and says here what became of it.
import { RewardWithdrawalStatus, type RewardWithdrawal } from '@velmora/contract/marketing/referral'
import { rewardWithdrawal } from '@velmora/contract/members/logs'
import type { Id, Money, PagedList, PageQuery } from '@velmora/contract/wire'
import { and, desc, eq, inArray } from 'drizzle-orm'
import { lockMember, moveMember, serveMember, undoMovement } from '../../members/ledger'
import { membersFoundBy } from '../../members/profile/list'
import { shownMobile } from '../../members/profile/record'
import { referralRewards } from '../../members/profile/referrers'
import { member_log, users } from '../../members/schema'
import { pageOf } from '../../platform/database/lists'
import { placeholder, prepared } from '../../platform/database/prepared'
import { makerColumns } from '../../platform/database/rows'
import { timeText } from '../../platform/dates'
import { follower } from '../../platform/followers'
import { admin } from '../../platform/schema'
import { notFound, refuse, type Shop } from '../../platform/shop'
import { reward_withdrawal } from '../schema'

const { waiting, refused } = RewardWithdrawalStatus

type Account = Pick<RewardWithdrawal, 'account_type' | 'account' | 'image'>

/** Asks the store that the member belongs to. The money is set aside at once. */
export async function askForPayout(here: Shop, users_id: Id, money: Money, to: Account) {
  const { store_id } = await serveMember(here, users_id)
  const shop = { ...here, store: store_id }
  if (!(Number(money) > 0)) refuse('请输入提现金额')
  const member_log_id = await moveMember(shop, {
    users_id,
    field: 'money_reward',
    value: `-${money}`,
    paidOut: true,
    type_name: rewardWithdrawal,
  })
  await shop.tx.insert(reward_withdrawal).values({ ...to, store_id, users_id, money, member_log_id, created_at: shop.now() })
}

export const openWithdrawals = ({ tx, store }: Pick<Shop, 'tx' | 'store'>) =>
  tx.$count(reward_withdrawal, and(eq(reward_withdrawal.store_id, store), eq(reward_withdrawal.status, waiting)))

export async function listWithdrawals(shop: Shop, { name, ...page }: PageQuery & { name?: string }): Promise<PagedList<RewardWithdrawal>> {
  const condition = and(
    eq(reward_withdrawal.store_id, shop.store),
    name ? inArray(reward_withdrawal.users_id, membersFoundBy(shop, name)) : undefined,
  )
  const { id, money, status, account_type, account, image, created_at } = reward_withdrawal
  const user = { name: users.name, avatar: users.avatar, mobile: users.mobile }
  const rows = shop.tx
    .select({ id, money, status, account_type, account, image, created_at, user, admin: makerColumns })
    .from(reward_withdrawal)
    .innerJoin(users, eq(users.id, reward_withdrawal.users_id))
    .leftJoin(admin, eq(admin.id, reward_withdrawal.admin_id))
  const { list, ...paging } = await pageOf(shop, reward_withdrawal, condition, page, { rows })
  return {
    ...paging,
    list: list.map(({ user, ...row }) => ({
      ...row,
      user: { ...user, mobile: shownMobile(shop, user.mobile) },
      created_at: timeText(row.created_at),
    })),
  }
}

/** Once: of two phones that decide at the same time, the second is told. */
export async function decideWithdrawal(shop: Shop, { id, status }: { id: Id; status: 1 | 2 }): Promise<null> {
  const { tx, store, now } = shop
  const thisWithdrawal = and(eq(reward_withdrawal.id, id), eq(reward_withdrawal.store_id, store))
  const [decided] = await tx
    .update(reward_withdrawal)
    .set({ status, decided_at: now(), admin_id: shop.admin.id })
    .where(and(thisWithdrawal, eq(reward_withdrawal.status, waiting)))
    .returning()
  if (!decided) {
    const [known = refuse(notFound)] = await tx.select({ status: reward_withdrawal.status }).from(reward_withdrawal).where(thisWithdrawal)
    refuse(known.status === refused ? '该申请已拒绝' : '该申请已打款')
  }
  if (status === refused) await returnReward(shop, decided, '提现被拒绝')
  return null
}

async function returnReward(shop: Shop, { member_log_id }: typeof reward_withdrawal.$inferSelect, remark: string) {
  const [taken] = await shop.tx.select().from(member_log).where(eq(member_log.id, member_log_id))
  await undoMovement(shop, taken!, remark)
}

/** What a bill earned referrers who have asked for money since. */
const findAsked = prepared(tx =>
  tx
    .select({ id: reward_withdrawal.id, earned: member_log.value })
    .from(member_log)
    .innerJoin(reward_withdrawal, and(eq(reward_withdrawal.users_id, member_log.users_id), eq(reward_withdrawal.status, waiting)))
    .where(and(eq(member_log.record_id, placeholder('bill')), referralRewards))
    .orderBy(desc(reward_withdrawal.id))
    .prepare('asked_withdrawals'),
)

/** A refund takes back what the bill earned its referrers: what they have asked for and not got yet is no longer theirs either. */
export const refuseWithdrawals = follower({
  name: 'withdrawals of rewards',
  find: ({ tx }, { id }) => findAsked(tx, { bill: id }),
  async run(shop, _bill, requests) {
    const { tx, now } = shop
    for (const { id, earned } of requests) {
      const [open] = await tx
        .select()
        .from(reward_withdrawal)
        .where(and(eq(reward_withdrawal.id, id), eq(reward_withdrawal.status, waiting)))
        .for('no key update')
      // Whoever has enough besides keeps his request.
      if (!open || Number((await lockMember(shop, open.users_id)).money_reward) >= Number(earned)) continue
      await tx.update(reward_withdrawal).set({ status: refused, decided_at: now() }).where(eq(reward_withdrawal.id, id))
      await returnReward({ ...shop, store: open.store_id }, open, '推荐的消费已退单')
    }
  },
})
