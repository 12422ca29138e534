// What members get for bringing others. Whoever takes part in a set does so as a referrer.
import type { ReferralRewardEntry, ReferralTierDetail, ReferralTierRow } from '@velmora/contract/marketing/referral'
import type { Flag, Id, PagedList, PageQuery } from '@velmora/contract/wire'
import { and, eq, inArray, isNull, ne, or, sql } from 'drizzle-orm'
import { z } from 'zod'
import { card_types } from '../../cards/schema'
import { product } from '../../items/schema'
import { users } from '../../members/schema'
import { lockStore } from '../../platform/chain'
import { pageOf } from '../../platform/database/lists'
import { checkRow, ownRows, saveRow } from '../../platform/database/rows'
import { visible } from '../../platform/database/visible'
import { chosenIds, count, flag, id, json, lines, money, oneOrTwo, onOff, optionalId, text } from '../../platform/input'
import { notFound, refuse, type Shop } from '../../platform/shop'
import { coupon, referral_member, referral_reward, referral_set } from '../schema'

const members = (shop: Shop) => ownRows(shop, users, 'users')

/** Those who were chosen for sets. */
const chosenMembers = (shop: Shop) =>
  shop.tx
    .select({ id: users.id, name: users.name })
    .from(referral_member)
    .innerJoin(users, and(eq(users.id, referral_member.users_id), members(shop)))

export async function listSets(shop: Shop, page: PageQuery): Promise<PagedList<ReferralTierRow>> {
  const { tx } = shop
  const { id, name, is_default, status } = referral_set
  const notDeleted = sql`exists (select from ${users} where id = ${referral_member.users_id} and deleted_at is null)`
  const chosen = tx.$count(referral_member, and(eq(referral_member.set_id, id), notDeleted))
  const rows = tx.select({ id, name, is_default, status, chosen }).from(referral_set)
  const { list, ...paging } = await pageOf(shop, referral_set, ownRows(shop, referral_set), page, { rows })
  const all = await tx.$count(users, and(inArray(users.store_id, await visible(shop, 'users')), isNull(users.deleted_at)))
  return { ...paging, list: list.map(({ chosen, ...set }) => ({ ...set, user_count: set.is_default ? all : chosen })) }
}

async function findSet(shop: Shop, id: Id) {
  const [found] = await shop.tx
    .select()
    .from(referral_set)
    .where(and(eq(referral_set.id, id), ownRows(shop, referral_set)))
  return found ?? refuse(notFound)
}

export async function readSet(shop: Shop, { id }: { id: Id }): Promise<{ data: ReferralTierDetail }> {
  const { tx } = shop
  const { store_id: _, created_at: __, deleted_at: ___, ...set } = await findSet(shop, id)
  const ids = [set.referee_coupon_id, set.cover_coupon_id, set.l2_referee_coupon_id].flatMap(id => id ?? [])
  const coupons = await tx
    .select({ id: coupon.id, name: coupon.name })
    .from(coupon)
    .where(and(inArray(coupon.id, ids), isNull(coupon.deleted_at)))
  // What was given up since is no longer chosen.
  const couponOf = (id: Id | null) => coupons.find(coupon => coupon.id === id) ?? null
  return {
    data: {
      ...set,
      referee_coupon: couponOf(set.referee_coupon_id),
      referee_coupon_id: couponOf(set.referee_coupon_id)?.id ?? null,
      cover_coupon: couponOf(set.cover_coupon_id),
      cover_coupon_id: couponOf(set.cover_coupon_id)?.id ?? null,
      l2_referee_coupon: couponOf(set.l2_referee_coupon_id),
      l2_referee_coupon_id: couponOf(set.l2_referee_coupon_id)?.id ?? null,
      users: await chosenMembers(shop).where(eq(referral_member.set_id, id)).orderBy(users.id),
      product_sets: await rewardsOf(shop, id, 'product_id'),
      card_sets: await rewardsOf(shop, id, 'card_id'),
    },
  }
}

/** What a reward is for, and the table that has it. */
const rewarded = { product_id: product, card_id: card_types }
type Rewarded = keyof typeof rewarded

async function rewardsOf({ tx }: Shop, set: Id, kind: Rewarded): Promise<ReferralRewardEntry[]> {
  const { type, ref_1_percent, ref_1_money, ref_2_percent, ref_2_money } = referral_reward
  const table = rewarded[kind]
  return tx
    .select({ data_id: table.id, type, ref_1_percent, ref_1_money, ref_2_percent, ref_2_money })
    .from(referral_reward)
    .innerJoin(table, and(eq(table.id, referral_reward[kind]), isNull(table.deleted_at)))
    .where(eq(referral_reward.set_id, set))
    .orderBy(referral_reward.id)
}

/** Those of these members who are in other sets. */
const elsewhere = (shop: Shop, set: Id, ids: Id[]) =>
  and(eq(referral_member.store_id, shop.store), ne(referral_member.set_id, set), inArray(referral_member.users_id, ids))

const idsIn = (text: string): Id[] => chosenIds.parse(text.split(',').filter(Boolean))

export async function checkMembers(
  shop: Shop,
  { id, user_ids }: { id?: Id | null; user_ids: string },
): Promise<{ status: Flag; msg: string }> {
  const found = await chosenMembers(shop)
    .where(elsewhere(shop, id ?? 0, idsIn(user_ids)))
    .orderBy(users.id)
  if (!found.length) return { status: 0, msg: '' }
  const names = found.slice(0, 3).map(({ name }) => `“${name}”`)
  const who = `${names.join('、')}${found.length > 3 ? `等${found.length}位会员` : ''}`
  return { status: 1, msg: `${who}已在其他档次中，保存后将移至本档次，是否继续？` }
}

export async function saveSet(
  shop: Shop,
  { id, user_ids, product_sets, card_sets, ...sent }: z.output<typeof setForm>,
): Promise<{ id: Id }> {
  const { tx, store } = shop
  // Two that are saved at the same time must not both be for all.
  await lockStore(tx, store)
  const before = id ? await findSet(shop, id) : undefined
  for (const one of [sent.referee_coupon_id, sent.cover_coupon_id, sent.l2_referee_coupon_id]) await checkRow(shop, coupon, one, 'card')
  const { is_default = 0, status = 1, reward_config_type = 1 } = { ...before, ...sent }
  if (is_default && status === 1)
    await tx
      .update(referral_set)
      .set({ status: 2 })
      .where(and(ownRows(shop, referral_set), eq(referral_set.is_default, 1), ne(referral_set.id, id ?? 0)))
  const set = await saveRow(shop, referral_set, before?.id, sent)

  if (is_default || user_ids !== undefined) await choose(shop, set, is_default ? [] : idsIn(user_ids!))
  if (!is_default && status === 1 && !(await tx.$count(referral_member, eq(referral_member.set_id, set)))) refuse('请选择会员成员')

  if (reward_config_type === 1) await tx.delete(referral_reward).where(eq(referral_reward.set_id, set))
  else {
    await saveRewards(shop, set, 'product_id', product_sets)
    await saveRewards(shop, set, 'card_id', card_sets)
  }
  return { id: set }
}

/** Takes members into a set, and out of those in which they were. */
async function choose(shop: Shop, set: Id, ids: Id[]) {
  const { tx, store } = shop
  await tx.delete(referral_member).where(or(eq(referral_member.set_id, set), elsewhere(shop, set, ids)))
  await tx.execute(sql`
    insert into ${referral_member} (store_id, users_id, set_id)
    select ${store}, ${users.id}, ${set} from ${users} where ${users.id} = any(${sql.param(ids)}::bigint[]) and ${members(shop)}`)
}

/** Takes away those that are sent without any reward; those that are not sent stay. */
async function saveRewards(shop: Shop, set_id: Id, kind: Rewarded, sent: z.output<typeof entry>[] = []) {
  const { tx } = shop
  const table = rewarded[kind]
  const ids = sent.map(({ data_id }) => data_id)
  await tx.delete(referral_reward).where(and(eq(referral_reward.set_id, set_id), inArray(referral_reward[kind], ids)))
  const existing = await tx
    .select({ id: table.id })
    .from(table)
    .where(and(inArray(table.id, ids), ownRows(shop, table, kind === 'product_id' ? 'product' : 'card')))
  const rewards = sent.flatMap(({ data_id, ...reward }) => {
    const { ref_1_percent, ref_1_money, ref_2_percent, ref_2_money } = reward
    const hasReward = [ref_1_percent, ref_1_money, ref_2_percent, ref_2_money].some(Number)
    return hasReward && existing.some(({ id }) => id === data_id) ? { ...reward, set_id, [kind]: data_id } : []
  })
  if (rewards.length) await tx.insert(referral_reward).values(rewards).onConflictDoNothing()
}

export async function deleteSet(shop: Shop, { id }: { id: Id | null }): Promise<null> {
  if (!id) refuse('当前活动尚未保存')
  await saveRow(shop, referral_set, id, { deleted_at: shop.now() })
  await shop.tx.delete(referral_member).where(eq(referral_member.set_id, id))
  return null
}

const wrongShare = '比例不能超过100%'
const percent = money.refine(percent => Number(percent) <= 100, wrongShare)
const type = oneOrTwo

const entry = z
  .object({ data_id: id, type, ref_1_percent: money, ref_1_money: money, ref_2_percent: money, ref_2_money: money })
  // What does not count may be left from before.
  .refine(
    ({ type, ref_1_percent, ref_2_percent }) => type === 2 || Math.max(Number(ref_1_percent), Number(ref_2_percent)) <= 100,
    wrongShare,
  )
const entries = json(lines(entry, 10_000), [])

export const setForm = z
  .object({
    id: optionalId,
    name: text(50),
    status: onOff,
    is_default: flag,
    user_ids: z.string(),
    referee_integral: count,
    referee_coupon_id: optionalId,
    referee_commission: money,
    reward_config_type: type,
    referee_commission_first: percent,
    referee_commission_other: percent,
    product_sets: entries,
    card_sets: entries,
    cover_coupon_id: optionalId,
    cover_balance: money,
    l2_open: flag,
    l2_referee_integral: count,
    l2_referee_coupon_id: optionalId,
    l2_referee_commission: money,
    l2_referee_commission_first: percent,
    l2_referee_commission_other: percent,
    detail: text(5000),
  })
  .partial()
