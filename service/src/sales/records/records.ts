// Reading the records of settled bills, and the log of what was changed by hand.
import { ConsumptionRecordType } from '@velmora/contract/codes'
import type { ConsumptionRecord, RecordCalls, RecordDetails } from '@velmora/contract/sales/records'
import type { Id, PagedList } from '@velmora/contract/wire'
import { and, eq, exists, gt, inArray, isNotNull, isNull, or } from 'drizzle-orm'
import { z } from 'zod'
import { product, shownName } from '../../items/schema'
import { isOpenTo } from '../../members/ledger'
import { timeText } from '../../platform/dates'
import { calls } from '../../platform/http/calls'
import { count, id, optionalId, page } from '../../platform/input'
import { stuckOf } from '../../platform/outside/stuck-returns'
import { admin } from '../../platform/schema'
import { notFound, refuse, type Shop } from '../../platform/shop'
import { room_order } from '../../rooms/schema'
import { record_product, record_source, records } from '../schema'
import { paymentsOf } from '../settle/refund'
import { adjustments } from './adjustments'
import { lostGifts } from './lost-gifts'
import { olderFields } from './older-record'
import { latestFirst, recordsOf } from './read-records'

export default calls<RecordCalls>({
  '/log/list': { input: z.object({ ...page, users_id: id, type: count, third_store_id: optionalId }), run: listRecords },
  '/log/info': {
    input: z.object({ id }),
    run: async (shop, sent) => ({
      ...(await findRecord(shop, sent)),
      ...(await olderFields(shop, sent.id)),
      ...(await lostGifts(shop, sent.id)),
    }),
  },
  '/log/infoPc': {
    input: z.object({ id, store_id: optionalId }),
    run: async (shop, sent) => ({
      ...(await findRecord(shop, sent)),
      prepaid: await prepaid(shop, sent.id),
      refunded: await refundOf(shop, sent.id),
      unreturned: await stuckOf(shop, paymentsOf(shop.tx, sent.id)),
      ...(await lostGifts(shop, sent.id)),
    }),
  },
  '/log/delete': { writes: true, admin: true, input: z.object({ id }), run: removeRecord },
  '/log/usersLog1': { input: z.object({ ...page, users_id: id }), run: adjustments },
})

/** Repayments and exchanges have lists of their own. */
const { cardSale, counts, storedValue, paid, voided, batch } = ConsumptionRecordType
const kinds = [[cardSale, counts, storedValue, paid, voided, batch], [cardSale, voided], [counts, storedValue, batch], [paid]]
const deductions = 2

/** Rooms, cars and laundries take from cards, too; what is left is paid beside it. */
const paidByCard = ({ tx }: Shop) =>
  and(
    eq(records.type, paid),
    or(
      gt(records.use_money, '0'),
      exists(
        tx
          .select({ id: record_product.id })
          .from(record_product)
          .where(and(eq(record_product.record_id, records.id), isNotNull(record_product.users_card_id))),
      ),
    ),
  )

async function listRecords(
  shop: Shop,
  sent: { users_id: Id; type?: number; third_store_id?: Id | null; page?: number; limit?: number },
): Promise<PagedList<ConsumptionRecord>> {
  const { users_id, type = 0, third_store_id, page = 1, limit = 30 } = sent
  const ofKind = inArray(records.type, kinds[type] ?? kinds[0]!)
  const condition = and(
    eq(records.users_id, users_id),
    eq(records.store_id, third_store_id ?? shop.store),
    isOpenTo(shop, records),
    type === deductions ? or(ofKind, paidByCard(shop)) : ofKind,
    isNull(records.deleted_at),
  )
  const rows = shop.tx
    .select({ id: records.id })
    .from(records)
    .where(condition)
    .orderBy(...latestFirst)
    .limit(limit)
    .offset((page - 1) * limit)
  // A signature weighs more than all the rest, and no list shows it.
  const list = (await recordsOf(shop, inArray(records.id, rows))).map(record => ({ ...record, autograph: '' }))
  return { list, total: await shop.tx.$count(records, condition), current_page: page }
}

async function findRecord(shop: Shop, { id }: { id: Id }): Promise<ConsumptionRecord> {
  const [found] = await recordsOf(shop, and(eq(records.id, id), isOpenTo(shop, records))!)
  return found ?? refuse(notFound)
}

/** Nothing of bills that were taken back before it was noted. */
async function refundOf({ tx }: Shop, id: Id): Promise<RecordDetails['refunded']> {
  const [found] = await tx
    .select({ name: admin.name, is_admin: admin.is_admin, at: records.refunded_at })
    .from(records)
    .leftJoin(admin, eq(admin.id, records.refund_admin_id))
    .where(eq(records.id, id))
  return found?.at ? { admin: { is_admin: found.is_admin ? '1' : '0', name: found.name ?? '' }, at: timeText(found.at) } : null
}

/** What guests had ordered in the rooms of a bill, and paid at once: the bill charges nothing for it. */
async function prepaid({ tx }: Shop, id: Id): Promise<ConsumptionRecord['prepaid']> {
  const orders = await tx
    .select({ lines: room_order.lines })
    .from(record_source)
    .innerJoin(room_order, eq(room_order.id, record_source.source_id))
    .where(and(eq(record_source.record_id, id), eq(record_source.source, 'room_order')))
  const paid = orders.flatMap(({ lines }) => lines).filter(line => line.paid !== undefined)
  if (!paid.length) return []
  const items = await tx
    .select({ id: product.id, name: shownName() })
    .from(product)
    .where(
      inArray(
        product.id,
        paid.map(({ product_id }) => product_id),
      ),
    )
  return paid.map(({ product_id, paid }) => ({ name: items.find(({ id }) => id === product_id)!.name, money: paid! }))
}

async function removeRecord(shop: Shop, { id }: { id: Id }) {
  const removed = await shop.tx
    .update(records)
    .set({ deleted_at: shop.now() })
    .where(and(eq(records.id, id), eq(records.refund, 1), isOpenTo(shop, records)))
    .returning({ id: records.id })
  return removed.length ? null : refuse(notFound)
}
