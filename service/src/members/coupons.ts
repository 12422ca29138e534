// Coupons that members hold: how they get them and how they spend them.
import { CouponType, ProductKind } from '@velmora/contract/codes'
import { day } from '@velmora/contract/time'
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, exists, gt, inArray, isNull, or } from 'drizzle-orm'
import { product, shownName } from '../items/schema'
import { coupon, coupon_grant, coupon_product } from '../marketing/schema'
import type { Tx } from '../platform/database/database'
import { addedRows } from '../platform/database/prepared'
import { idsOf } from '../platform/database/rows'
import { isVisible, visible } from '../platform/database/visible'
import { Decimal } from '../platform/money'
import { notFound, refuse, type Shop } from '../platform/shop'
import { records } from '../sales/schema'
import { moveStock } from '../stock/ledger'
import { isOpenTo } from './ledger'
import { users_coupon } from './schema'

/** Gives a member so many of each coupon that the store has. */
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
  const ids = idsOf(wanted)
  const templates = await shop.tx
    .select({ id: coupon.id, validity: coupon.validity })
    .from(coupon)
    .where(and(inArray(coupon.id, ids), inArray(coupon.store_id, await visible(shop, 'card')), isNull(coupon.deleted_at)))
  const found = wanted.map(({ id, number }) => ({ ...(templates.find(row => row.id === id) ?? refuse(notFound)), number }))
  return handOut(shop, [users_id], found, { source, source_id, start_time })
}

/** Each is a row. */
const mostAtOnce = 1000

/** Gives each of these members so many of each coupon, whether or not the store still has it. */
export async function handOut(
  { tx, store }: Shop,
  members: Id[],
  coupons: { id: Id; validity: number; number: number }[],
  from: { source: string; source_id: Id; start_time: Date },
): Promise<Id[]> {
  if (coupons.reduce((sum, { number }) => sum + number, 0) > mostAtOnce) refuse(`一次最多赠送${mostAtOnce}张优惠券`)
  const rows = members.flatMap(users_id =>
    coupons.flatMap(({ id: coupon_id, validity, number }) => {
      const expire_time = new Date(from.start_time.getTime() + validity * day)
      return Array.from({ length: number }, () => ({
        ...from,
        store_id: store,
        users_id,
        coupon_id,
        expire_time,
        created_at: from.start_time,
      }))
    }),
  )
  return (await addedRows(tx, users_coupon, rows)).map(({ id }) => id)
}

/** What gifts and special prices are for. */
export async function couponItems(tx: Tx, coupons: Id[]): Promise<(coupon: Id) => { product: { id: Id; name: string } }[]> {
  const items = coupons.length
    ? await tx
        .select({ coupon_id: coupon_product.coupon_id, product: { id: product.id, name: shownName() } })
        .from(coupon_product)
        .innerJoin(product, eq(product.id, coupon_product.product_id))
        .where(inArray(coupon_product.coupon_id, coupons))
        .orderBy(product.id)
    : []
  return id => items.filter(({ coupon_id }) => coupon_id === id).map(({ product }) => ({ product }))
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

/** The member used it, but not on a bill of ours. Goods that it promised leave the store with him. */
export async function writeOffCoupon(shop: Shop, { id }: { id: Id }): Promise<null> {
  const now = shop.now()
  const usable = and(
    eq(users_coupon.id, id),
    isNull(users_coupon.used_at),
    isNull(users_coupon.deleted_at),
    gt(users_coupon.expire_time, now),
  )
  const [used] = await shop.tx
    .update(users_coupon)
    .set({ used_at: now, admin_use: 1, admin_id: shop.admin.id })
    .where(and(usable, isOpenTo(shop, users_coupon)))
    .returning({ coupon_id: users_coupon.coupon_id })
  if (!used) refuse('该优惠券已失效')
  const [gift, other] = await shop.tx
    .select({ id: product.id, type: product.type })
    .from(coupon)
    .innerJoin(coupon_product, eq(coupon_product.coupon_id, coupon.id))
    .innerJoin(product, eq(product.id, coupon_product.product_id))
    .where(and(eq(coupon.id, used.coupon_id), eq(coupon.type, CouponType.gift), isVisible(shop, 'product', product.store_id)))
  // Among several he chose one, and nobody wrote down which.
  if (gift?.type === ProductKind.goods && !other)
    await moveStock(shop, [{ product_id: gift.id, num: '-1', type_name: '礼品券核销', source: 'coupon', source_id: id }], { sale: true })
  return null
}

/** After a refund: what the bill spent is the member's again, unless what gave it to him has been taken back; what the bill gave goes. */
export async function returnCoupons({ tx, now }: Shop, record_id: Id) {
  const { id, source, source_id, used_at, deleted_at } = users_coupon
  const spent = await tx
    .update(users_coupon)
    .set({ used_at: null, record_id: null, discount: '0.00' })
    .where(eq(users_coupon.record_id, record_id))
    .returning({ id })
  const returned = inArray(id, idsOf(spent))
  const refunded = tx
    .select({ id: records.id })
    .from(records)
    .where(and(eq(records.id, source_id), eq(records.refund, 1)))
  const withdrawn = tx
    .select({ id: coupon_grant.id })
    .from(coupon_grant)
    .where(and(eq(coupon_grant.id, source_id), eq(coupon_grant.status, 1)))
  const given = and(eq(source, 'record'), eq(source_id, record_id))
  const takenBack = or(and(eq(source, 'record'), exists(refunded)), and(eq(source, 'grant'), exists(withdrawn)))
  await tx
    .update(users_coupon)
    .set({ deleted_at: now() })
    .where(and(or(given, and(returned, takenBack)), isNull(used_at), isNull(deleted_at)))
}
