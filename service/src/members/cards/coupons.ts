import { CouponType } from '@velmora/contract/codes'
import type { HeldCouponCalls, MemberCoupon } from '@velmora/contract/members/coupons'
import type { Id, PagedList } from '@velmora/contract/wire'
import { and, desc, eq, gt, inArray, isNotNull, isNull, lte, or, sql } from 'drizzle-orm'
import { z } from 'zod'
import { coupon, coupon_grant } from '../../marketing/schema'
import { pageOf } from '../../platform/database/lists'
import { makerColumns } from '../../platform/database/rows'
import { seconds, timeText } from '../../platform/dates'
import { calls } from '../../platform/http/calls'
import { code, flag, id, maybe, optionalId, page } from '../../platform/input'
import { admin } from '../../platform/schema'
import { notFound, refuse, type Shop } from '../../platform/shop'
import { couponItems, writeOffCoupon } from '../coupons'
import { readMember, shownMobile } from '../profile/record'
import { users, users_coupon } from '../schema'

type Query = HeldCouponCalls['/users/coupon']['sent']

/** The coupons that a member can use, or with `status` 1 those that he used or let pass; or whatever came from one issue. */
async function couponsOf(shop: Shop, sent: Query): Promise<PagedList<MemberCoupon>> {
  const { tx } = shop
  const { users_id, coupon_grant_id, status, type, ...page } = sent
  const now = shop.now()
  const usedOrExpired = or(isNotNull(users_coupon.used_at), lte(users_coupon.expire_time, now))
  const condition = and(
    isNull(users_coupon.deleted_at),
    coupon_grant_id
      ? await fromIssue(shop, coupon_grant_id)
      : status
        ? usedOrExpired
        : and(isNull(users_coupon.used_at), gt(users_coupon.expire_time, now)),
    users_id || !coupon_grant_id ? eq(users_coupon.users_id, (await readMember(shop, users_id ?? 0)).id) : undefined,
    type ? inArray(users_coupon.coupon_id, tx.select({ id: coupon.id }).from(coupon).where(eq(coupon.type, type))) : undefined,
  )
  const rows = tx
    .select({
      held: users_coupon,
      coupon,
      user: { id: users.id, name: users.name, avatar: users.avatar, mobile: users.mobile },
      admin: makerColumns,
    })
    .from(users_coupon)
    .innerJoin(coupon, eq(coupon.id, users_coupon.coupon_id))
    .innerJoin(users, eq(users.id, users_coupon.users_id))
    .leftJoin(admin, eq(admin.id, users_coupon.admin_id))
  const ended = sql`least(${users_coupon.used_at}, ${users_coupon.expire_time})`
  const order = [desc(status ? ended : users_coupon.start_time), desc(users_coupon.id)]
  const found = await pageOf(shop, users_coupon, condition, page, { order, rows })

  const items = await couponItems(tx, [...new Set(found.list.map(({ coupon }) => coupon.id))])
  return {
    ...found,
    list: found.list.map(({ held, user, admin, coupon: { id, name, type, full, reduce, discount, bargain_price, validity } }) => ({
      id: held.id,
      user: { ...user, mobile: shownMobile(shop, user.mobile) },
      start_time: seconds(held.start_time),
      created_at: timeText(held.start_time),
      expire_time: seconds(held.expire_time),
      admin_use: held.admin_use ? 1 : 0,
      admin,
      is_expired: !held.used_at && held.expire_time <= now ? 1 : 0,
      updated_at: timeText(held.used_at ?? (held.expire_time <= now ? held.expire_time : held.start_time)),
      coupon: { id, name, type, full, reduce, discount, bargain_price, validity, products: items(id) },
    })),
  }
}

async function fromIssue({ tx, store }: Shop, id: Id) {
  if (!(await tx.$count(coupon_grant, and(eq(coupon_grant.id, id), eq(coupon_grant.store_id, store))))) refuse(notFound)
  return and(eq(users_coupon.source, 'grant'), eq(users_coupon.source_id, id))
}

export default calls<HeldCouponCalls>({
  '/users/coupon': {
    input: z.object({
      ...page,
      users_id: optionalId,
      coupon_grant_id: optionalId,
      status: flag.optional(),
      type: maybe(code(CouponType)),
    }),
    run: couponsOf,
  },
  '/users/coupon/used': { writes: true, anybody: 'everybody at the counter may', input: z.object({ id }), run: writeOffCoupon },
})
