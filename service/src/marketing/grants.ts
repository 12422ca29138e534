// Issues coupons to many members at once: credited in the background, or claimed by them while that lasts.
import {
  ReceiveRange,
  ReceiveType,
  type CouponGrant,
  type GrantCalls,
  type GrantFigures,
  type GrantForm,
} from '@velmora/contract/marketing/grants'
import type { Announced } from '@velmora/contract/messaging/credit'
import type { Flag, Id, PagedList, PageQuery } from '@velmora/contract/wire'
import { and, asc, eq, getTableColumns, gt, gte, inArray, isNotNull, isNull, lte, sql, type SQL } from 'drizzle-orm'
import { z } from 'zod'
import { handOut } from '../members/coupons'
import { lockMember } from '../members/ledger'
import { findByMobile } from '../members/profile/save'
import { users, users_coupon } from '../members/schema'
import { announce, announced } from '../messaging/mailings'
import { pageOf } from '../platform/database/lists'
import { idsOf, makerColumns, ownRows } from '../platform/database/rows'
import { visible } from '../platform/database/visible'
import { momentText, readTime, seconds, timeText } from '../platform/dates'
import { calls, type Read } from '../platform/http/calls'
import { chosenIds, code, flag, id, json, lines, mobile, moment, page, units } from '../platform/input'
import { logError } from '../platform/log'
import { inStore } from '../platform/open-shop'
import { act } from '../platform/outside/acts'
import { filledText, gapOfSms } from '../platform/outside/texts'
import type { Job } from '../platform/schedule'
import { admin, store } from '../platform/schema'
import { notFound, refuse, type Shop } from '../platform/shop'
import { couponRecords } from './coupons'
import { awakening, coupon, coupon_grant } from './schema'

type Grant = typeof coupon_grant.$inferSelect

const source = 'grant'
const fromIssue = (id: Id | typeof coupon_grant.id) =>
  and(eq(users_coupon.source, source), eq(users_coupon.source_id, id), isNull(users_coupon.deleted_at))

/** Those for whom an issue is and who have not got it. */
async function waiting(shop: Shop, grant: Grant): Promise<SQL> {
  const { id, receive_type, receive_range, users_ids, start_time, end_time, next_id, created_at } = grant
  // Sent as one value, of which the database makes a table to look up: there may be a hundred thousand.
  const ids = sql`${sql.param(users_ids)}::bigint[]`
  const got = sql`exists (select from ${users_coupon} where ${fromIssue(id)} and ${users_coupon.users_id} = ${users.id})`
  return and(
    inArray(users.store_id, await visible(shop, 'users')),
    isNull(users.deleted_at),
    receive_range === ReceiveRange.chosen ? sql`${users.id} = any(${ids})` : sql`${users.id} <> all(${ids})`,
    receive_range === ReceiveRange.newcomers ? gte(users.created_at, start_time!) : undefined,
    lte(users.created_at, end_time ?? created_at),
    receive_type === ReceiveType.claimed ? sql`not ${got}` : next_id === null ? sql`false` : gte(users.id, next_id),
  )!
}

/** How many coupons are written in one go. */
const batch = 5000

/** Credits the next members; answers whether there may be more. */
async function creditNext(shop: Shop, id: Id): Promise<boolean> {
  const { tx } = shop
  const [grant] = await tx
    .select()
    .from(coupon_grant)
    .where(and(eq(coupon_grant.id, id), isNotNull(coupon_grant.next_id)))
    .for('no key update')
  if (!grant) return false
  const most = Math.ceil(batch / grant.number)
  const members = await tx
    .select({ id: users.id })
    .from(users)
    .where(await waiting(shop, grant))
    .orderBy(users.id)
    .limit(most)
  await give(shop, grant, idsOf(members))
  const next_id = members.length < most ? null : members.at(-1)!.id + 1
  await tx.update(coupon_grant).set({ next_id }).where(eq(coupon_grant.id, id))
  return next_id !== null
}

/** Whether or not the store still has the coupon: it has been promised. */
async function give(shop: Shop, { id, coupon_id, number, wake }: Grant, members: Id[]) {
  const [{ validity } = refuse(notFound)] = await shop.tx.select({ validity: coupon.validity }).from(coupon).where(eq(coupon.id, coupon_id))
  await handOut(shop, members, [{ id: coupon_id, validity, number }], { source, source_id: id, start_time: shop.now() })
  await shop.tx
    .update(coupon_grant)
    .set({ recive_num: sql`${coupon_grant.recive_num} + ${members.length * number}::int` })
    .where(eq(coupon_grant.id, id))
  if (wake) await noteWoken(shop, members)
}

/** Each member has one record, of the last time. */
async function noteWoken({ tx, store, now }: Shop, members: Id[]) {
  await tx.execute(sql`
    insert into ${awakening} (store_id, users_id, created_at)
    select ${store}, id, ${now().toISOString()}::timestamptz from unnest(${sql.param(members)}::bigint[]) as id
    on conflict (store_id, users_id) do update set created_at = excluded.created_at`)
}

/** Each batch is one transaction with its place in the list, so nobody is left out or served twice, whatever stops it. */
export const creditIssues: Job = {
  name: 'coupon issues',
  every: 'minute',
  async run(service) {
    const { id, store_id, next_id } = coupon_grant
    const open = await service.db.select({ id, store_id }).from(coupon_grant).where(isNotNull(next_id)).orderBy(id)
    for (const { id, store_id } of open) {
      const next = () => inStore(service, store_id, 'coupon issue', shop => creditNext(shop, id))
      try {
        while (await next());
      } catch (error) {
        logError(`coupon issue ${id}`, error)
      }
    }
  },
}

export async function issue(
  shop: Shop,
  { coupon: wanted, receive_type, receive_range, ...sent }: Read<GrantForm>,
  wake: Flag = 0,
): Promise<Announced> {
  if (!wanted.length) refuse('请选择优惠券')
  const claimed = receive_type === ReceiveType.claimed
  const start_time = claimed ? (readTime(sent.start_time) ?? refuse('请选择起始时间')) : null
  const end_time = claimed ? (readTime(sent.end_time) ?? refuse('请选择结束时间')) : null
  if (start_time && end_time && end_time <= start_time) refuse('结束时间不能小于开始时间')
  const users_ids = chosenIds.parse(sent.users?.split(',').filter(Boolean))
  if (receive_range === ReceiveRange.chosen && !users_ids.length) refuse('请选择指定会员')
  if (receive_range === ReceiveRange.newcomers && !claimed) refuse('请选择范围')
  const ids = idsOf(wanted)
  const foundCoupons = await shop.tx
    .select({ id: coupon.id, name: coupon.name })
    .from(coupon)
    .where(and(inArray(coupon.id, ids), ownRows(shop, coupon, 'card')))
  if (foundCoupons.length < new Set(ids).size) refuse('优惠券已删除，请重新选择')
  const made = await shop.tx
    .insert(coupon_grant)
    .values(
      wanted.map(({ id: coupon_id, num }) => ({
        store_id: shop.store,
        coupon_id,
        receive_type,
        receive_range,
        users_ids,
        start_time,
        end_time,
        number: claimed ? 1 : num,
        // Whoever has it at once needs no word of it.
        sms_send: claimed ? sent.sms_send : 0,
        next_id: claimed ? null : 0,
        wake,
        admin_id: shop.admin.id,
        created_at: shop.now(),
      })),
    )
    .returning()
  // A small issue is done with that; a large one goes on in the background.
  if (!claimed) for (const { id } of made) await creditNext(shop, id)
  const given = made.map(({ coupon_id, number }) => `“${foundCoupons.find(({ id }) => id === coupon_id)!.name}”${number}张`)
  const all = given.join('、')
  const coupons = given.length > 1 && all.length > gapOfSms ? `${given[0]}等${given.length}种优惠券` : all
  return { sms: await tellOf(shop, made[0]!, coupons) }
}

/** Those who have been chosen for something hear of it if the store wants that; of what can be claimed, if the issue says so. */
async function tellOf(shop: Shop, grant: Grant, coupons: string): Promise<Flag> {
  const { receive_type, receive_range, users_ids, sms_send, start_time, end_time } = grant
  const [{ nickname, sms_send2 } = refuse(notFound)] = await shop.tx.select().from(store).where(eq(store.id, shop.store))
  const about = '优惠券通知'
  if (receive_type === ReceiveType.claimed) {
    const span = { start: momentText(start_time!), end: momentText(end_time!) }
    return sms_send ? announce(shop, about, filledText('claim', { store: nickname, coupons, ...span }), await waiting(shop, grant)) : 1
  }
  if (receive_range !== ReceiveRange.chosen || sms_send2 !== 1) return 1
  const chosen = sql`${users.id} = any(${sql.param(users_ids)}::bigint[])`
  return announce(shop, about, filledText('coupons', { store: nickname, coupons }), chosen)
}

/** Members of the store's service account claim there what they may. */
export const claimCoupons = act({
  who: '会员',
  what: '领取优惠券',
  fields: { mobile: '手机号' },
  input: z.object({ mobile }),
  async run(shop, { mobile }) {
    const users_id = (await findByMobile(shop, mobile)) ?? refuse('没有该会员')
    await lockMember(shop, users_id)
    const now = shop.now()
    const open = await shop.tx
      .select()
      .from(coupon_grant)
      .where(
        and(
          eq(coupon_grant.store_id, shop.store),
          eq(coupon_grant.receive_type, ReceiveType.claimed),
          eq(coupon_grant.status, 0),
          lte(coupon_grant.start_time, now),
          gt(coupon_grant.end_time, now),
        ),
      )
      .orderBy(asc(coupon_grant.id))
      .for('no key update')
    let got = 0
    for (const grant of open) {
      if (!(await shop.tx.$count(users, and(eq(users.id, users_id), await waiting(shop, grant))))) continue
      await give(shop, grant, [users_id])
      got++
    }
    return got ? { 已领取: got } : refuse('没有可领取的优惠券')
  },
})

async function listGrants(shop: Shop, page: PageQuery): Promise<PagedList<CouponGrant>> {
  const used = shop.tx.$count(users_coupon, and(fromIssue(coupon_grant.id), isNotNull(users_coupon.used_at)))
  const issued = and(eq(coupon_grant.store_id, shop.store), eq(coupon_grant.wake, 0))
  // Who was chosen may be a long list.
  const { users_ids: _, ...grant } = getTableColumns(coupon_grant)
  const rows = shop.tx
    .select({ grant, coupon, used, admin: makerColumns })
    .from(coupon_grant)
    .innerJoin(coupon, eq(coupon.id, coupon_grant.coupon_id))
    .leftJoin(admin, eq(admin.id, coupon_grant.admin_id))
  const { list, ...paging } = await pageOf(shop, coupon_grant, issued, page, { rows })
  const coupons = await couponRecords(
    shop,
    list.map(({ coupon }) => coupon),
  )
  return {
    ...paging,
    list: list.map(({ grant: { id, receive_type, receive_range, recive_num, ...grant }, used, admin }, place) => ({
      id,
      receive_type,
      receive_range,
      recive_num,
      coupon: coupons[place]!,
      product: coupons[place]!.products[0]?.product,
      used_num: used,
      status: grant.status ? 1 : 0,
      start_time: seconds(grant.start_time),
      end_time: seconds(grant.end_time),
      admin,
      created_at: timeText(grant.created_at),
    })),
  }
}

async function readGrant(shop: Shop, id: Id): Promise<Grant> {
  const [grant] = await shop.tx
    .select()
    .from(coupon_grant)
    .where(and(eq(coupon_grant.id, id), eq(coupon_grant.store_id, shop.store)))
  return grant ?? refuse(notFound)
}

async function figuresOf(shop: Shop, { id }: { id: Id }): Promise<GrantFigures> {
  const grant = await readGrant(shop, id)
  const has_number = grant.recive_num
  const not_claimed = grant.status ? 0 : grant.number * (await shop.tx.$count(users, await waiting(shop, grant)))
  const has_used = await shop.tx.$count(users_coupon, and(fromIssue(id), isNotNull(users_coupon.used_at)))
  return { all_number: has_number + not_claimed, has_number, has_used, not_claimed }
}

async function withdraw(shop: Shop, { id }: { id: Id }): Promise<null> {
  const { tx } = shop
  await readGrant(shop, id)
  // Whoever is being credited at this moment is waited for.
  const [ended] = await tx
    .update(coupon_grant)
    .set({ status: 1, next_id: null })
    .where(and(eq(coupon_grant.id, id), eq(coupon_grant.status, 0)))
    .returning({ id: coupon_grant.id })
  if (!ended) refuse('该发放已撤回')
  await tx
    .update(users_coupon)
    .set({ deleted_at: shop.now() })
    .where(and(fromIssue(id), isNull(users_coupon.used_at)))
  const recive_num = await tx.$count(users_coupon, fromIssue(id))
  await tx.update(coupon_grant).set({ recive_num }).where(eq(coupon_grant.id, id))
  return null
}

/** Each is kept with all who are to get it. */
export const mostKinds = 20

const form = z.object({
  coupon: json(lines(z.object({ id, num: units.pipe(z.number().min(1, '请输入张数').max(99, '每人最多99张')) }), mostKinds), []),
  receive_type: code(ReceiveType),
  receive_range: code(ReceiveRange),
  users: z.string().default(''),
  start_time: moment,
  end_time: moment,
  sms_send: flag,
})

export default calls<GrantCalls>({
  '/coupon/grant': { right: 'coupon', input: z.object(page), run: listGrants },
  '/coupon/grant/info': { right: 'coupon', input: z.object({ id }), run: figuresOf },
  '/coupon/grant/post': { writes: true, right: 'coupon', done: announced('发放成功'), input: form, run: (shop, sent) => issue(shop, sent) },
  '/coupon/grant/rollback': { writes: true, right: 'coupon', input: z.object({ id }), run: withdraw },
})
