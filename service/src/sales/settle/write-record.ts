// The record that every settled bill leaves.
import type { ConsumptionRecordType } from '@velmora/contract/codes'
import { minute } from '@velmora/contract/time'
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, sql } from 'drizzle-orm'
import { push } from '../../account/push'
import { moveMember, type Movement } from '../../members/ledger'
import type { Tx } from '../../platform/database/database'
import { addedRows, addRows } from '../../platform/database/prepared'
import { idsOf } from '../../platform/database/rows'
import { dateText } from '../../platform/dates'
import { asMoney, Decimal } from '../../platform/money'
import { refuse, type Shop } from '../../platform/shop'
import { record_pay, record_source, records } from '../schema'
import type { Pay } from '../types'
import { refuseOutdated } from './charge'
import { takePayment } from './take-payment'

export type RecordRow = typeof records.$inferSelect

/** A bill may be under way at midnight. */
const underWay = 30 * minute

/** A bill of a day to come would be missing in all figures until then. */
export function refuseLaterDay(shop: Shop, created_at: Date) {
  if (created_at.getTime() - shop.now().getTime() > underWay && dateText(created_at) > dateText(shop.now())) refuse('销售日期不能晚于今天')
}

const isOfOtherDay = (shop: Shop, created_at: Date) =>
  dateText(created_at) !== dateText(shop.now()) && Math.abs(shop.now().getTime() - created_at.getTime()) > underWay

/** To date a bill on another day than today takes a right. */
export function checkTime(shop: Shop, created_at: Date, anyTime = false) {
  if (!anyTime && !shop.can('Ctime') && isOfOtherDay(shop, created_at)) refuse('暂无权限')
}

/** Waits for whoever settles the same orders, and refuses what has been settled. What becomes of an order, its own checkout says. */
export async function claimSources(shop: Shop, { sources, pay }: Pick<Pay, 'sources' | 'pay'>) {
  const { tx } = shop
  for (const { source, id } of [...sources].sort((a, b) => a.source.localeCompare(b.source) || a.id - b.id)) {
    await tx.execute(sql`select pg_advisory_xact_lock(hashtextextended(${`${source} ${id}`}, 0))`)
    if (await isSettled(tx, source, id)) refuseOutdated(shop, pay, '该订单已结账')
  }
}

export const isSettled = async (tx: Tx, source: string, id: Id) =>
  (await tx.$count(record_source, and(eq(record_source.source, source), eq(record_source.source_id, id), eq(record_source.refund, 0)))) > 0

/** The orders of this kind that a bill settled: whoever hears of its refund opens them again. */
export async function settledBy(tx: Tx, record_id: Id, source: string): Promise<Id[]> {
  const rows = await tx
    .select({ id: record_source.source_id })
    .from(record_source)
    .where(and(eq(record_source.record_id, record_id), eq(record_source.source, source)))
  return idsOf(rows)
}

/** Writes the record with its payments; what stays owed is added to the member's debts. */
export async function writeRecord(
  shop: Shop,
  bill: Omit<Pay, 'sell'> & { users_id?: Id },
  due: Money,
  billColumns: Partial<typeof records.$inferInsert> & { type: ConsumptionRecordType; type_name: string },
): Promise<RecordRow> {
  const { tx, store, admin } = shop
  const { users_id, use_balance, created_at, info, sources } = bill
  const { lines, arrears } = await takePayment(shop, bill, due)
  const real_collect = asMoney(new Decimal(due).minus(arrears))
  const storeAndDate = { store_id: store, created_at }
  const [record] = await addedRows(tx, records, [
    {
      ...storeAndDate,
      ...info,
      ...billColumns,
      users_id,
      admin_id: admin.id,
      // Customers of the online mall have paid on the day that it says.
      entered_at: !billColumns.is_wx_order && isOfOtherDay(shop, created_at) ? shop.now() : undefined,
      use_balance: use_balance ? 1 : 0,
      real_collect,
      // What the balance pays came in when it was topped up.
      income: use_balance ? '0.00' : real_collect,
    },
  ])
  const record_id = record!.id
  await addRows(
    tx,
    record_pay,
    lines.map(line => ({ ...storeAndDate, ...line, record_id })),
  )
  await addRows(
    tx,
    record_source,
    sources.map(({ source, id }) => ({ record_id, source, source_id: id, created_at })),
  )
  const scanned = lines.find(line => line.charge_id)
  if (scanned) {
    const { money: amount } = scanned
    await push(
      shop,
      { event: 'scanPay', data: { id: record_id, record_type: billColumns.type, type: 'amount', amount } },
      `收款到账 ${amount} 元`,
    )
  }
  if (arrears.gt(0)) await moveForBill(shop, record!)({ field: 'arrears', value: arrears })
  return record!
}

/** Answers a function that changes a figure of the bill's member, and names the bill in his log. Without a member it does nothing. */
export const moveForBill =
  (shop: Shop, { id: record_id, users_id, type_name, created_at }: RecordRow) =>
  async (change: Omit<Movement, 'users_id' | 'type_name'> & { type_name?: string }) => {
    // That a member came counts, even if he consumed nothing of value.
    if (users_id && (change.field === 'consume' || !new Decimal(change.value).isZero()))
      await moveMember(shop, { users_id, type_name, record_id, created_at, ...change })
  }
