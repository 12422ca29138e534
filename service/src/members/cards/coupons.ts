import { CouponType } from '@velmora/contract/codes'
import type { HeldCouponCalls, MemberCoupon } from '@velmora/contract/members/coupons'
import type { Flag, Id, PagedList, PageQuery } from '@velmora/contract/wire'
import { and, desc, eq, gt, inArray, isNotNull, isNull, lte, or, sql } from 'drizzle-orm'
import { z } from 'zod'
import { product } from '../../items/schema'
import { writeOffCoupon } from '../../marketing/coupons'
import { coupon, coupon_product, users_coupon } from '../../marketing/schema'
import { pageOf } from '../../platform/database/lists'
import { seconds, timeText } from '../../platform/dates'
import { calls } from '../../platform/http/calls'
import { code, flag, id, maybe, page } from '../../platform/input'
import type { Shop } from '../../platform/shop'
import { readMember } from '../profile/record'

/** The coupons that a member can use, or with `status` 1 those that he used or let pass. */
async function couponsOf(
  shop: Shop,
  sent: PageQuery & { users_id: Id; status?: Flag; type?: CouponType },
): Promise<PagedList<MemberCoupon>> {
  const { tx } = shop
  const { users_id, status, type, ...page } = sent
  await readMember(shop, users_id)
  const now = shop.now()
  const over = or(isNotNull(users_coupon.used_at), lte(users_coupon.expire_time, now))
  const of = and(
    eq(users_coupon.users_id, users_id),
    isNull(users_coupon.deleted_at),
    status ? over : and(isNull(users_coupon.used_at), gt(users_coupon.expire_time, now)),
    type ? inArray(users_coupon.coupon_id, tx.select({ id: coupon.id }).from(coupon).where(eq(coupon.type, type))) : undefined,
  )
  const rows = tx.select({ held: users_coupon, coupon }).from(users_coupon).innerJoin(coupon, eq(coupon.id, users_coupon.coupon_id))
  const ended = sql`least(${users_coupon.used_at}, ${users_coupon.expire_time})`
  const order = [desc(status ? ended : users_coupon.start_time), desc(users_coupon.id)]
  const found = await pageOf(shop, users_coupon, of, page, { order, rows })

  const kinds = [...new Set(found.list.map(({ coupon }) => coupon.id))]
  const items = kinds.length
    ? await tx
        .select({ coupon_id: coupon_product.coupon_id, product: { id: product.id, name: product.name } })
        .from(coupon_product)
        .innerJoin(product, eq(product.id, coupon_product.product_id))
        .where(inArray(coupon_product.coupon_id, kinds))
    : []
  return {
    ...found,
    list: found.list.map(({ held, coupon: { id, name, type, full, reduce, discount, bargain_price, validity } }) => ({
      id: held.id,
      start_time: seconds(held.start_time),
      expire_time: seconds(held.expire_time),
      admin_use: held.admin_use ? 1 : 0,
      is_expired: !held.used_at && held.expire_time <= now ? 1 : 0,
      updated_at: timeText(held.used_at ?? (held.expire_time <= now ? held.expire_time : held.start_time)),
      coupon: {
        ...{ id, name, type, full, reduce, discount, bargain_price, validity },
        products: items.filter(({ coupon_id }) => coupon_id === id).map(({ product }) => ({ product })),
      },
    })),
  }
}

export default calls<HeldCouponCalls>({
  '/users/coupon': { input: z.object({ ...page, users_id: id, status: flag.optional(), type: maybe(code(CouponType)) }), run: couponsOf },
  '/users/coupon/used': { writes: true, anybody: 'everybody at the counter may', input: z.object({ id }), run: writeOffCoupon },
})
