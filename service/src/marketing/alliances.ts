// Two stores that send each other customers: the one names a condition, the other gives presents to whoever meets it.
import type { AllianceActivity, AllianceCalls, AllianceForm, AllianceStore } from '@velmora/contract/marketing/alliances'
import type { Id, PageQuery } from '@velmora/contract/wire'
import { and, eq, inArray, isNull, ne, or, sql } from 'drizzle-orm'
import { alias } from 'drizzle-orm/pg-core'
import { z } from 'zod'
import { card_types } from '../cards/schema'
import { listCards } from '../cards/types'
import type { Tx } from '../platform/database/database'
import { pageOf } from '../platform/database/lists'
import { checkRow } from '../platform/database/rows'
import { readTime, seconds, timeText } from '../platform/dates'
import { calls, type Read } from '../platform/http/calls'
import { limit } from '../platform/http/limits'
import { count, id, json, lines, maybe, mobile, moment, money, oneOrTwo, optionalId, page, text, units } from '../platform/input'
import { admin, store } from '../platform/schema'
import { notFound, refuse, type Shop, type Steps } from '../platform/shop'
import { listCoupons } from './coupons'
import { coupon, union_activity, union_partner, union_present } from './schema'

const partner = alias(store, 'partner')
type Store = typeof store | typeof partner

/** The number of a store's own account, which is its first operator's: branches have no other. */
function accountMobile(tx: Tx, { id, mobile }: Store) {
  const first = tx
    .select({ mobile: admin.mobile })
    .from(admin)
    .where(and(eq(admin.store_id, id), isNull(admin.deleted_at)))
    .orderBy(admin.created_at, admin.id)
    .limit(1)
  return sql<string>`coalesce(nullif(${first}, ''), ${mobile})`
}

const storeColumns = (tx: Tx, table: Store) => ({
  id: table.id,
  avatar: table.avatar,
  nickname: table.nickname,
  mobile: accountMobile(tx, table),
})

const selectAlliances = ({ tx }: Shop) =>
  tx
    .select({
      activity: union_activity,
      store: storeColumns(tx, store),
      union_store: storeColumns(tx, partner),
      card: { id: card_types.id, name: card_types.name },
    })
    .from(union_activity)
    .innerJoin(store, eq(store.id, union_activity.store_id))
    .innerJoin(partner, eq(partner.id, union_activity.union_store_id))
    .leftJoin(card_types, eq(card_types.id, union_activity.card_id))

async function recordsOf({ tx }: Shop, rows: Awaited<ReturnType<typeof selectAlliances>>): Promise<AllianceActivity[]> {
  const ids = rows.map(({ activity }) => activity.id)
  const presents = ids.length
    ? await tx
        .select({
          present: union_present,
          coupon: { id: coupon.id, name: coupon.name },
          card: { id: card_types.id, name: card_types.name },
        })
        .from(union_present)
        .leftJoin(coupon, eq(coupon.id, union_present.coupon_id))
        .leftJoin(card_types, eq(card_types.id, union_present.card_id))
        // What the partner has given up is no longer given: nobody could take it out of the form.
        .where(and(inArray(union_present.activity_id, ids), isNull(coupon.deleted_at), isNull(card_types.deleted_at)))
        .orderBy(union_present.id)
    : []
  return rows.map(({ activity: { id, type, value, status, version, ...activity }, card, ...stores }) => ({
    id,
    ...stores,
    status,
    version,
    start_time: seconds(activity.start_time),
    end_time: seconds(activity.end_time),
    condition: { type, value, card: card ?? undefined },
    presents: presents
      .filter(({ present }) => present.activity_id === id)
      .map(({ present: { number }, coupon, card }) => ({
        number,
        ...(coupon ? { type: 1 as const, coupon } : { type: 2 as const, card: card! }),
      })),
    reply_at: timeText(activity.reply_at),
  }))
}

async function listActivities(shop: Shop, { type, ...page }: PageQuery & { type: 1 | 2 }) {
  const mine = eq(type === 1 ? union_activity.store_id : union_activity.union_store_id, shop.store)
  const { list, ...paging } = await pageOf(shop, union_activity, mine, page, { rows: selectAlliances(shop) })
  const waitConfirm = await shop.tx.$count(union_activity, and(eq(union_activity.union_store_id, shop.store), eq(union_activity.status, 0)))
  return { ...paging, list: await recordsOf(shop, list), waitConfirm }
}

async function readActivity(shop: Shop, { id }: { id: Id }): Promise<AllianceActivity> {
  const party = or(eq(union_activity.store_id, shop.store), eq(union_activity.union_store_id, shop.store))
  const [found] = await recordsOf(shop, await selectAlliances(shop).where(and(eq(union_activity.id, id), party)))
  return found ?? refuse(notFound)
}

/** What the partner answers to. */
const termsOf = ({ union_store, start_time, end_time, condition, presents }: AllianceActivity) =>
  JSON.stringify([union_store.id, start_time, end_time, condition, presents])

async function saveActivity(shop: Shop, sent: Read<AllianceForm>): Promise<{ id: Id }> {
  const { tx } = shop
  const union_store_id = sent.union_store_id ?? refuse('请选择门店')
  const inPartner = await partnerShop(shop, union_store_id)
  const start_time = readTime(sent.start_time) ?? refuse('请选择开始时间')
  const end_time = readTime(sent.end_time) ?? refuse('请选择结束时间')
  if (end_time <= start_time) refuse('结束时间不能小于开始时间')

  const { type, value } = sent.condition
  const spent = type === 1 ? money.parse(value) : '0.00'
  const card_id = type === 2 ? optionalId.parse(value) : null
  if (type === 1 && !Number(spent)) refuse('请输入满多少')
  if (type === 2 && !card_id) refuse('请选择卡片')
  await checkRow(shop, card_types, card_id, 'card')
  const presents = sent.presents.filter(({ number }) => number > 0)
  if (!presents.length) refuse('请选择赠送的优惠券或卡片')
  if (new Set(presents.map(({ type }) => type)).size > 1) refuse('优惠券和会员卡只能赠送一种')
  for (const { type, value } of presents) await checkRow(inPartner, type === 1 ? coupon : card_types, value, 'card')

  const terms = { union_store_id, start_time, end_time, type, value: spent, card_id }
  const [locked] = sent.id
    ? await tx
        .select({ id: union_activity.id })
        .from(union_activity)
        .where(and(eq(union_activity.id, sent.id), eq(union_activity.store_id, shop.store)))
        .for('no key update')
    : await tx
        .insert(union_activity)
        .values({ ...terms, store_id: shop.store, created_at: shop.now() })
        .returning()
  const { id } = locked ?? refuse(notFound)
  const before = await readActivity(shop, { id })
  await tx.update(union_activity).set(terms).where(eq(union_activity.id, id))
  await tx.delete(union_present).where(eq(union_present.activity_id, id))
  await tx
    .insert(union_present)
    .values(presents.map(({ type, value, number }) => ({ activity_id: id, [type === 1 ? 'coupon_id' : 'card_id']: value, number })))
  // The partner agreed to other terms.
  if (termsOf(before) !== termsOf(await readActivity(shop, { id })))
    await tx
      .update(union_activity)
      .set({ status: 0, reply_at: null, version: before.version + 1 })
      .where(eq(union_activity.id, id))
  return { id }
}

async function answer(shop: Shop, { id, answer, version }: { id: Id; answer: 1 | 2; version?: number }): Promise<null> {
  const { tx } = shop
  const [found] = await tx
    .select()
    .from(union_activity)
    .where(and(eq(union_activity.id, id), eq(union_activity.union_store_id, shop.store)))
    .for('no key update')
  if (!found) refuse(notFound)
  if (found.status) refuse('您已答复过该邀请')
  if (version && version !== found.version) refuse('对方已修改活动内容，请重新查看')
  await tx.update(union_activity).set({ status: answer, reply_at: shop.now() }).where(eq(union_activity.id, id))
  return null
}

/** Nobody finds out by trying which stores there are. */
async function findPartner(steps: Steps, { mobile }: { mobile: string }): Promise<AllianceStore> {
  const ownId = await steps.transact(async ({ store }) => store)
  await limit(steps, `partners of ${ownId}`, 30, 60)
  return steps.transact(async ({ tx }) => {
    const [found] = await tx
      .select(storeColumns(tx, store))
      .from(store)
      .where(and(eq(accountMobile(tx, store), mobile), ne(store.id, ownId), isNull(store.deleted_at)))
      .orderBy(store.id)
      .limit(1)
    if (!found) refuse('没有找到该商家')
    await tx.insert(union_partner).values({ store_id: ownId, partner_id: found.id }).onConflictDoNothing()
    return found
  })
}

/** The other store, for whoever knows the number of its account. */
async function partnerShop(shop: Shop, store_id: Id): Promise<Shop> {
  if (store_id === shop.store) return shop
  const thisPartner = and(eq(union_partner.store_id, shop.store), eq(union_partner.partner_id, store_id))
  return (await shop.tx.$count(union_partner, thisPartner)) ? { ...shop, store: store_id } : refuse('请选择门店')
}

const right = 'professionUnion'

export default calls<AllianceCalls>({
  '/union_activity/index': { right, input: z.object({ ...page, type: oneOrTwo }), run: listActivities },
  '/union_activity/detail': { right, input: z.object({ id }), run: readActivity },
  '/union_activity/form': {
    writes: true,
    right,
    input: z.object({
      id: optionalId,
      union_store_id: optionalId,
      start_time: moment,
      end_time: moment,
      condition: json(z.object({ type: oneOrTwo, value: z.union([z.string(), z.number()]) }), { type: 1, value: '' }),
      presents: json(lines(z.object({ type: oneOrTwo, value: id, number: units.pipe(z.number().max(99, '每种最多赠送99张')) }), 50), []),
    }),
    run: saveActivity,
  },
  '/union_activity/reply': { writes: true, right, input: z.object({ id, answer: oneOrTwo, version: maybe(count) }), run: answer },
  '/union_activity/chooseStore': { right, input: z.object({ mobile }), steps: findPartner },
  '/union_activity/chooseCoupon': {
    right,
    input: z.object({ ...page, store_id: id }),
    run: async (shop, { store_id, ...page }) => listCoupons(await partnerShop(shop, store_id), page),
  },
  '/union_activity/chooseCard': {
    right,
    input: z.object({ ...page, store_id: id, name: text(50) }),
    run: async (shop, { store_id, ...query }) => listCards(await partnerShop(shop, store_id), query),
  },
})
