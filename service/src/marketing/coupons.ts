// Coupons that members hold: how they get them and how they spend them.
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, inArray, isNull } from 'drizzle-orm'
import { Decimal } from '../platform/money'
import { refuse, unknown, type Shop } from '../platform/shop'
import { visible } from '../platform/visible'
import { coupon, users_coupon } from './schema'

const day = 86_400_000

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
        inArray(coupon.id, wanted.map(({ id }) => id)),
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
