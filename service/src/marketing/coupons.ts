// Coupons that members hold: how they get them and how they spend them.
import { day } from '@velmora/contract/time'
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, gt, inArray, isNull, type SQL } from 'drizzle-orm'
import { isVisible, visible } from '../platform/database/visible'
import { Decimal } from '../platform/money'
import { refuse, unknown, type Shop } from '../platform/shop'
import { coupon, users_coupon } from './schema'

export async function giveCoupons(
  shop: Shop,
  users_id: Id,
  list: { id: Id; number: number }[],
  source: string,
  source_id: Id,
  start_time = shop.now(),
): Promise<Id[]> {
  const wanted = list.filter(({ number }) => number > 0)
  if (!wanted.length) return []
  const templates = await shop.tx
    .select()
    .from(coupon)
    .where(
      and(
        inArray(
          coupon.id,
          wanted.map(({ id }) => id),
        ),
        inArray(coupon.store_id, await visible(shop, 'card')),
        isNull(coupon.deleted_at),
      ),
    )
  const rows = wanted.flatMap(({ id, number }) => {
    const template = templates.find(row => row.id === id) ?? refuse(unknown)
    const expire_time = new Date(start_time.getTime() + template.validity * day)
    return Array.from({ length: number }, () => ({
      store_id: shop.store,
      users_id,
      coupon_id: id,
      source,
      source_id,
      start_time,
      expire_time,
      created_at: start_time,
    }))
  })
  const made = await shop.tx.insert(users_coupon).values(rows).returning({ id: users_coupon.id })
  return made.map(({ id }) => id)
}

/** Spends the coupons that lowered a bill, each once. */
export async function useCoupons(shop: Shop, used: { id: Id; off: Money }[], record_id: Id) {
  for (const { id, off } of used) {
    if (!new Decimal(off).gt(0)) continue
    const spent = await shop.tx
      .update(users_coupon)
      .set({ used_at: shop.now(), record_id, discount: off })
      .where(and(eq(users_coupon.id, id), isNull(users_coupon.used_at), isNull(users_coupon.deleted_at)))
      .returning({ id: users_coupon.id })
    if (!spent.length) refuse('账单已变动，请重新结算')
  }
}

/** The member used it, but not on a bill of ours. */
export async function writeOffCoupon(shop: Shop, { id }: { id: Id }): Promise<null> {
  const now = shop.now()
  const usable = and(
    eq(users_coupon.id, id),
    isNull(users_coupon.used_at),
    isNull(users_coupon.deleted_at),
    gt(users_coupon.expire_time, now),
  )
  const used = await shop.tx
    .update(users_coupon)
    .set({ used_at: now, admin_use: 1 })
    .where(and(usable, isVisible(shop, 'users', users_coupon.store_id)))
    .returning({ id: users_coupon.id })
  return used.length ? null : refuse('该优惠券已失效')
}

/** After a refund: what the bill spent is the member's again, and what he has from refunded bills goes. */
export async function returnCoupons({ tx, now }: Shop, record_id: Id, refunded: SQL) {
  await tx.update(users_coupon).set({ used_at: null, record_id: null, discount: '0.00' }).where(eq(users_coupon.record_id, record_id))
  await tx
    .update(users_coupon)
    .set({ deleted_at: now() })
    .where(and(eq(users_coupon.source, 'record'), refunded, isNull(users_coupon.used_at), isNull(users_coupon.deleted_at)))
}
