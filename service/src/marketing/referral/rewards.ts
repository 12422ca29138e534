// What referrers get: once when somebody joins through them, and whenever he spends.
import { CardSaleKind, ConsumptionRecordType } from '@velmora/contract/codes'
import type { Id, Money } from '@velmora/contract/wire'
import { and, asc, eq, isNull, or, sql } from 'drizzle-orm'
import { alias } from 'drizzle-orm/pg-core'
import { bookings } from '../../bookings/schema'
import { giveCoupons } from '../../members/coupons'
import { moveMember } from '../../members/ledger'
import { member_log, users } from '../../members/schema'
import { inSavepoint } from '../../platform/database/database'
import { placeholder, prepared } from '../../platform/database/prepared'
import { follower } from '../../platform/followers'
import { type Shop } from '../../platform/shop'
import { record_product, records } from '../../sales/schema'
import { referral_joined, referral_member, referral_reward, referral_set } from '../schema'
import { shareOf, type Bought } from './shares'

const referrer = alias(users, 'referrer')
/** Whoever brought the referrer. */
const above = alias(users, 'above')

/** Who brought a member, and the set that holds for him: the one he was chosen for, or else the one for all. */
const findReferrer = prepared(tx =>
  tx
    .select({
      set: referral_set,
      referrer: referrer.id,
      above: above.id,
      // What he paid in advance belongs to his first purchase, and so does what he still owed for it.
      spent: sql<boolean>`exists (
        select from ${records} where ${records.users_id} = ${users.id} and refund = 0 and income > 0 and ${records.id} < coalesce(
          (select max(${member_log.record_id}) from ${member_log}
            where ${placeholder('repays')} and ${member_log.users_id} = ${users.id} and field = 'arrears' and value > 0), ${placeholder('bill')})
          and not exists (select from ${bookings} where ${bookings.record_id} = ${records.id}))`,
    })
    .from(users)
    .innerJoin(referrer, and(eq(referrer.id, users.parent_id), isNull(referrer.deleted_at)))
    .leftJoin(above, and(eq(above.id, referrer.parent_id), isNull(above.deleted_at)))
    .leftJoin(referral_member, and(eq(referral_member.users_id, referrer.id), eq(referral_member.store_id, placeholder('store'))))
    .innerJoin(
      referral_set,
      and(
        eq(referral_set.store_id, placeholder('store')),
        eq(referral_set.status, 1),
        isNull(referral_set.deleted_at),
        or(eq(referral_set.is_default, 1), eq(referral_set.id, referral_member.set_id)),
      ),
    )
    .where(eq(users.id, placeholder('member')))
    .orderBy(asc(referral_set.is_default))
    .limit(1)
    .prepare('referrer'),
)

const type_name = '推荐奖励'

/** Once in a member's life, whoever brings him later. What cannot be given keeps nobody from the rest. */
export async function rewardJoining(shop: Shop, users_id: Id) {
  const { tx, store, now } = shop
  const [fresh] = await tx.insert(referral_joined).values({ users_id, created_at: now() }).onConflictDoNothing().returning()
  const [found] = fresh ? await findReferrer(tx, { store, member: users_id, bill: 0, repays: false }) : []
  if (!found) return
  const { set, referrer, above } = found
  const give = async (to: Id, remark: string, gifts: { integral?: number; money_reward?: string; money?: string; coupon: Id | null }) => {
    const { coupon, ...figures } = gifts
    const through = to === users_id ? {} : { from_id: users_id }
    for (const [field, value] of Object.entries(figures))
      if (Number(value))
        await inSavepoint(shop, `${field} for bringing ${users_id}`, shop =>
          moveMember(shop, { ...through, users_id: to, field: field as keyof typeof figures, value, type_name, remark }),
        )
    if (coupon)
      await inSavepoint(shop, `coupon for bringing ${users_id}`, shop =>
        giveCoupons(shop, to, [{ id: coupon, number: 1 }], 'referral', users_id),
      )
  }
  await give(users_id, '被推荐注册', { money: set.cover_balance, coupon: set.cover_coupon_id })
  await give(referrer, '推荐注册', {
    integral: set.referee_integral,
    money_reward: set.referee_commission,
    coupon: set.referee_coupon_id,
  })
  if (set.l2_open && above)
    await give(above, '二级推荐注册', {
      integral: set.l2_referee_integral,
      money_reward: set.l2_referee_commission,
      coupon: set.l2_referee_coupon_id,
    })
}

/** Their rows in the ledger name the bill, so that a refund takes them back. */
export const rewardSpending = follower({
  name: 'rewards of referrers',
  find: async ({ tx }, { id, store_id, users_id, type }) =>
    users_id
      ? findReferrer(tx, { bill: id, repays: type === ConsumptionRecordType.repayment, store: store_id, member: users_id })
      : undefined,
  async run(shop, { id: record_id, users_id, income, created_at }, [found]) {
    const { set, referrer, above, spent } = found!
    const byItem = set.reward_config_type === 2
    const entries = byItem ? await entriesOf(shop, set.id) : []
    const bought = byItem ? await boughtItems(shop, record_id) : { income, lines: [] }
    if (!Number(bought.income)) return
    const remark = spent ? '推荐消费' : '推荐首次消费'
    const reward = async (to: Id, level: 1 | 2) => {
      const value = shareOf(set, entries, { ...bought, first: !spent }, level)
      const movement = { type_name, remark: level === 1 ? remark : `二级${remark}`, record_id, created_at, from_id: users_id! }
      if (Number(value)) await moveMember(shop, { ...movement, users_id: to, field: 'money_reward', value })
    }
    await reward(referrer, 1)
    if (set.l2_open && above) await reward(above, 2)
  },
})

const entriesOf = ({ tx }: Shop, set: Id) => tx.select().from(referral_reward).where(eq(referral_reward.set_id, set))

/** Repayments do not say what they are for: so what is still owed counts with what came in. */
async function boughtItems({ tx }: Shop, record_id: Id): Promise<Omit<Bought, 'first'>> {
  const owed = tx
    .select({ owed: sql`coalesce(sum(${member_log.value}), 0)` })
    .from(member_log)
    .where(and(eq(member_log.record_id, record_id), eq(member_log.field, 'arrears')))
  const { open_type, card } = records
  const [record] = await tx
    .select({ open_type, card, income: sql<Money>`${records.income} + (${owed})` })
    .from(records)
    .where(eq(records.id, record_id))
  const { income, card: sold } = record!
  if (sold && record!.open_type === CardSaleKind.card) return { income, lines: [{ card_id: sold.id, number: 1, price: income }] }
  // Counts are services that are paid for in advance.
  if (sold) return { income, lines: sold.items.map(({ id, number, price }) => ({ product_id: id, number, price })) }
  const { product_id, use_number, new_product_price, users_card_id } = record_product
  const lines = await tx
    .select({ product_id, number: use_number, price: new_product_price })
    .from(record_product)
    .where(and(eq(record_product.record_id, record_id), isNull(users_card_id)))
  return { income, lines }
}
