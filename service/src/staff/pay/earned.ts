// What employees earned with bills. Pay, their own records and the reports all count it here.
import type { CommissionEntry, CommissionRecordCalls, Earned, EarnedKind } from '@velmora/contract/staff/pay'
import type { Id, Money } from '@velmora/contract/wire'
import { and, desc, eq, gte, lt, sql, type SQL } from 'drizzle-orm'
import { z } from 'zod'
import { product } from '../../items/schema'
import { checkRow } from '../../platform/database/rows'
import { timeText } from '../../platform/dates'
import { calls } from '../../platform/http/calls'
import { id, page } from '../../platform/input'
import type { Shop } from '../../platform/shop'
import type { Period } from '../../reports/period'
import { records } from '../../sales/schema'
import { month, monthPeriod } from '../month'
import { commission, staff } from '../schema'

/** Whose commissions: those of an employee, wherever he served, or those of a store's bills. */
type Whose = { staff_id: Id } | { store: Id }

/** A refunded bill has earned nothing. */
function counted(whose: Whose, { from, to }: Period) {
  // Bill and commission bear the same time: each way has its index.
  const [own, time] =
    'store' in whose
      ? [eq(records.store_id, whose.store), records.created_at]
      : [eq(commission.staff_id, whose.staff_id), commission.created_at]
  return and(own, gte(time, from), lt(time, to), eq(records.refund, 0))
}

export async function earned({ tx }: Pick<Shop, 'tx'>, whose: Whose, period: Period): Promise<Record<EarnedKind, Earned>> {
  const sums = (which: SQL = sql`true`) => {
    const total = (amount: typeof commission.money | typeof commission.achievement) =>
      sql<Money>`coalesce(sum(${amount}) filter (where ${which}), 0)::numeric(14, 2)`
    return { money: total(commission.money), achievement: total(commission.achievement) }
  }
  const scene = (...scenes: number[]) => sums(sql`${commission.scene} in ${scenes}`)
  const [row] = await tx
    .select({ card: scene(3), service: scene(2, 4, 6), goods: scene(5), all: scene(7), count: sums() })
    .from(commission)
    .innerJoin(records, eq(records.id, commission.record_id))
    .where(counted(whose, period))
  return row!
}

const sold = ['', '办卡', '充次', '充值']

async function commissionsOf(shop: Shop, sent: { staff_id: Id; date: string; page?: number; limit?: number }) {
  const { staff_id, date, page = 1, limit = 30 } = sent
  await checkRow(shop, staff, staff_id)
  const which = counted({ staff_id }, monthPeriod(date))
  const rows = await shop.tx
    .select({ commission, name: product.name, record: records, total: sql<number>`(count(*) over ())::int` })
    .from(commission)
    .innerJoin(records, eq(records.id, commission.record_id))
    .leftJoin(product, eq(product.id, commission.product_id))
    .where(which)
    .orderBy(desc(commission.created_at), desc(commission.id))
    .limit(limit)
    .offset((page - 1) * limit)
  const list = rows.map(({ commission: { id, scene, money, number, created_at, record_id }, name, record }): CommissionEntry => ({
    id,
    scene,
    money,
    created_at: timeText(created_at),
    product: { name: name ?? '' },
    uproduct: { use_number: Number(number) },
    data: { content: `${sold[record.open_type] ?? ''} ${record.card?.name ?? ''}`.trim(), money: record.real_collect },
    record: { type: record.type, id: record.id, money: record.money },
    record_id,
  }))
  const { card, service, goods, all, count } = await earned(shop, { staff_id }, monthPeriod(date))
  return {
    list,
    total: rows[0]?.total ?? 0,
    current_page: page,
    ...{ card: [card], service: [service], goods: [goods], all: [all], count: [count] },
  }
}

export default calls<CommissionRecordCalls>({
  '/staff/commission': { right: 'seeAchievement', input: z.object({ ...page, staff_id: id, date: month }), run: commissionsOf },
})
