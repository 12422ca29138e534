// Members who have not come for long get coupons; whoever buys something after that is awake.
import { CouponType } from '@velmora/contract/codes'
import type { AwakeningCalls, WakeRecord } from '@velmora/contract/marketing/awakening'
import { ReceiveRange, ReceiveType } from '@velmora/contract/marketing/grants'
import type { Id, PagedList, PageQuery } from '@velmora/contract/wire'
import { and, desc, eq, isNull } from 'drizzle-orm'
import { z } from 'zod'
import { shownMobile } from '../members/profile/record'
import { users, users_coupon } from '../members/schema'
import { announced } from '../messaging/mailings'
import { pageOf } from '../platform/database/lists'
import { seconds, timeText } from '../platform/dates'
import { calls, type Read } from '../platform/http/calls'
import { chosenIds, code, id, json, lines, page } from '../platform/input'
import { notFound, refuse, type Shop } from '../platform/shop'
import { issue, mostKinds } from './grants'
import { awakening, coupon, coupon_grant } from './schema'

type Sent = AwakeningCalls['/awaken/post']['sent']

/** Whether he has come back, his bills say. */
const records = ({ tx }: Shop) =>
  tx
    .select({ id: awakening.id, created_at: awakening.created_at, user: users })
    .from(awakening)
    .innerJoin(users, eq(users.id, awakening.users_id))

function asRecord(shop: Shop, { id, created_at, user }: Awaited<ReturnType<typeof records>>[number]): WakeRecord {
  const { id: users_id, avatar, name, mobile, dissipate_date, deleted_at } = user
  return {
    id,
    status: dissipate_date && dissipate_date > created_at ? 1 : 0,
    user: deleted_at ? undefined : { id: users_id, avatar, name, mobile: shownMobile(shop, mobile), dissipate: seconds(dissipate_date) },
    created_at: timeText(created_at),
  }
}

function wake(shop: Shop, { users_ids, coupon_ids }: Pick<Read<Sent>, 'users_ids' | 'coupon_ids'>) {
  if (!users_ids.length) refuse('请至少选择一位客户')
  if (!coupon_ids.length) refuse('请选择优惠券')
  const wanted = coupon_ids.map(({ coupon_id }) => ({ id: Number(coupon_id), num: 1 }))
  return issue(shop, { coupon: wanted, receive_type: ReceiveType.credited, receive_range: ReceiveRange.chosen, users: users_ids.join() }, 1)
}

async function listWoken(shop: Shop, page: PageQuery): Promise<PagedList<WakeRecord>> {
  const order = [desc(awakening.created_at), desc(awakening.id)]
  const { list, ...paging } = await pageOf(shop, awakening, eq(awakening.store_id, shop.store), page, { rows: records(shop), order })
  return { ...paging, list: list.map(row => asRecord(shop, row)) }
}

const states = ['未使用', '已使用', '已过期']

async function wakeDetails(shop: Shop, sent: { id: Id }) {
  const [found] = await records(shop).where(and(eq(awakening.id, sent.id), eq(awakening.store_id, shop.store)))
  const info = asRecord(shop, found ?? refuse(notFound))
  const given = await shop.tx
    .select({ name: coupon.name, used_at: users_coupon.used_at, expire_time: users_coupon.expire_time })
    .from(users_coupon)
    .innerJoin(
      coupon_grant,
      and(eq(coupon_grant.id, users_coupon.source_id), eq(coupon_grant.store_id, shop.store), eq(coupon_grant.wake, 1)),
    )
    .innerJoin(coupon, eq(coupon.id, users_coupon.coupon_id))
    .where(and(eq(users_coupon.users_id, found!.user.id), eq(users_coupon.source, 'grant'), isNull(users_coupon.deleted_at)))
    .orderBy(desc(users_coupon.id))
  return {
    info,
    user_coupon: given.map(({ name, used_at, expire_time }) => {
      const status = used_at ? 1 : expire_time <= shop.now() ? 2 : 0
      return { coupon: { name }, status, status_name: states[status]! }
    }),
  }
}

const right = 'wakeupSleeping'

export default calls<AwakeningCalls>({
  '/awaken/post': {
    writes: true,
    right,
    done: announced('赠送成功'),
    input: z.object({
      users_ids: json(chosenIds, []),
      coupon_ids: json(lines(z.object({ type: code(CouponType), coupon_id: id }), mostKinds), []),
    }),
    run: wake,
  },
  '/awaken/user': { right, input: z.object(page), run: listWoken },
  '/awaken/user/info': { right, input: z.object({ id }), run: wakeDetails },
})
