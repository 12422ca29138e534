// Takes a bill back, by its own rows in the ledgers.
import type { Id } from '@velmora/contract/wire'
import { and, desc, eq, inArray, isNotNull, isNull, lt, ne, notInArray, sql } from 'drizzle-orm'
import { users_coupon } from '../marketing/schema'
import { lockMember, undoMovement } from '../members/ledger'
import { lots, member_log, users, users_card } from '../members/schema'
import { Decimal } from '../platform/money'
import { refuse, unknown, type Shop } from '../platform/shop'
import { isVisible } from '../platform/visible'
import { stock_movement } from '../stock/schema'
import { moveStock } from '../stock/ledger'
import { returnCharge } from './charge'
import { record_pay, records } from './schema'
import type { RecordRow } from './write-record'

export async function refund(here: Shop, id: Id): Promise<null> {
  const { tx } = here
  const [found] = await tx.select({ users_id: records.users_id }).from(records).where(and(eq(records.id, id), isVisible(here, 'users', records.store_id)))
  if (!found) refuse(unknown)
  // Members are locked before anything else, as by every bill.
  if (found.users_id) await lockMember(here, found.users_id)
  const [record] = await tx.select().from(records).where(eq(records.id, id)).for('update')
  const { store_id, type, refund, is_wx_order } = record!
  if (refund) refuse('该记录已退单')
  if (is_wx_order) refuse('此订单为商城订单，不可直接退单，只能通过客户主动退单操作')
  if (![1, 2, 3, 5, 10].includes(type)) refuse('该记录不可退单')
  // It is the selling store that gives back.
  const shop = { ...here, store: store_id }

  if (type === 1) await checkUnused(shop, id)
  const moved = await tx.select().from(member_log).where(and(eq(member_log.record_id, id), eq(member_log.refund, 0))).orderBy(desc(member_log.id))
  for (const row of moved) await undoMovement(shop, row)
  await restock(shop, id)

  await tx.update(records).set({ refund: 1 }).where(eq(records.id, id))
  await returnCoupons(shop, record!)
  const charges = await tx.select({ id: record_pay.scan_payments_id }).from(record_pay).where(and(eq(record_pay.record_id, id), isNotNull(record_pay.scan_payments_id)))
  for (const charge of charges) await returnCharge(tx, charge.id!)

  if (record!.users_id) await forget(shop, record!)
  return null
}

/** What a card sale credited must still be there, or it cannot be taken back. */
async function checkUnused({ tx }: Shop, record_id: Id) {
  const used = await tx
    .select({ id: lots.id })
    .from(lots)
    .innerJoin(member_log, eq(member_log.id, lots.member_log_id))
    .where(and(eq(member_log.record_id, record_id), ne(lots.field, 'integral'), lt(lots.left, lots.qty)))
    .limit(1)
  if (used.length) refuse('该卡已有扣卡记录，请先退扣卡单')
}

/** Those that the bill spent are the member's again; those that he has from this or another refunded bill go. */
async function returnCoupons({ tx, now }: Shop, { id, users_id }: RecordRow) {
  await tx.update(users_coupon).set({ used_at: null, record_id: null, discount: '0.00' }).where(eq(users_coupon.record_id, id))
  const refunded = tx.select({ id: records.id }).from(records).where(and(eq(records.users_id, users_id ?? 0), eq(records.refund, 1)))
  await tx
    .update(users_coupon)
    .set({ deleted_at: now() })
    .where(and(eq(users_coupon.source, 'record'), inArray(users_coupon.source_id, refunded), isNull(users_coupon.used_at), isNull(users_coupon.deleted_at)))
}

async function restock(shop: Shop, record_id: Id) {
  const taken = await shop.tx.select().from(stock_movement).where(and(eq(stock_movement.source, 'record'), eq(stock_movement.source_id, record_id)))
  const about = { type_name: '退单', source: 'refund', source_id: record_id }
  await moveStock(shop, taken.map(({ product_id, num }) => ({ ...about, product_id, num: new Decimal(num).neg().toString() })))
}

/** The member is as if the bill had never been: without the card, the grade and the visit that came with it. */
async function forget({ tx, now }: Shop, { users_id, users_card_id, type, grade, valid_date }: RecordRow) {
  const member = eq(users.id, users_id!)
  if (type === 1) {
    // Cards that gather several sales stay.
    await tx.update(users_card).set({ deleted_at: now() }).where(and(eq(users_card.id, users_card_id!), notInArray(users_card.card_type, [1, 2])))
    await tx.update(users).set({ users_card_number: sql`greatest(${users.users_card_number} - 1, 0)` }).where(member)
  } else {
    const last = tx
      .select({ at: sql`max(${records.created_at})` })
      .from(records)
      .where(and(eq(records.users_id, users_id!), inArray(records.type, [2, 3, 5, 10]), eq(records.refund, 0)))
    await tx.update(users).set({ dissipate_date: sql`(${last})` }).where(member)
  }
  const time = (text: string | null) => sql`${text}::timestamptz`
  if (valid_date) {
    await tx
      .update(users)
      .set({ valid_date: time(valid_date.before) })
      .where(and(member, sql`${users.valid_date} is not distinct from ${time(valid_date.given)}`))
  }
  if (grade) {
    await tx
      .update(users)
      .set({ level_id: grade.before, level_finishtime: time(grade.level_finishtime) })
      .where(and(member, eq(users.level_id, grade.given)))
  }
}
