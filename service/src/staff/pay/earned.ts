// What employees earned with bills. Pay, their own records and the reports all count it here.
import { LadderKind, type CardSaleKind, type CommissionScene } from '@velmora/contract/codes'
import type { CommissionEntry, CommissionRecordCalls, Earned, EarnedKind } from '@velmora/contract/staff/pay'
import type { Id, Money } from '@velmora/contract/wire'
import { and, desc, eq, gte, inArray, lt, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import { z } from 'zod'
import { product, shownName } from '../../items/schema'
import { checkRow } from '../../platform/database/rows'
import { sumOf } from '../../platform/database/sums'
import { timeText } from '../../platform/dates'
import { calls } from '../../platform/http/calls'
import { id, page } from '../../platform/input'
import type { Period } from '../../platform/period'
import type { Shop } from '../../platform/shop'
import { records } from '../../sales/schema'
import { month, monthPeriod } from '../month'
import { commission, staff } from '../schema'
import { scenesOf } from '../work'

/** An employee's own commissions, wherever he served. A refunded bill has earned nothing. */
const ownOf = ({ staff_id }: { staff_id: Id }, { from, to }: Period) =>
  and(eq(commission.staff_id, staff_id), gte(commission.created_at, from), lt(commission.created_at, to), eq(records.refund, 0))

/** Commission and achievement, of those entries for which this holds. */
export const sumsWhere = (condition?: SQL) => ({
  money: sumOf(commission.money, condition),
  achievement: sumOf(commission.achievement, condition),
})

const achieved = (kind: LadderKind) => sumsWhere(inArray(commission.scene, scenesOf(kind)))
export const earnedSums = {
  card: achieved(LadderKind.cards),
  service: achieved(LadderKind.services),
  goods: achieved(LadderKind.goods),
  all: achieved(LadderKind.typedAmounts),
  count: sumsWhere(),
}

export async function earned({ tx }: Shop, whose: { staff_id: Id }, period: Period): Promise<Record<EarnedKind, Earned>> {
  const [row] = await tx
    .select(earnedSums)
    .from(commission)
    .innerJoin(records, eq(records.id, commission.record_id))
    .where(ownOf(whose, period))
  return row!
}

/** All that he has earned in these months. */
export async function earnedIn({ tx }: Shop, staff_id: Id, months: SQLWrapper): Promise<Money> {
  const [row] = await tx
    .select({ money: sumOf(commission.money) })
    .from(commission)
    .innerJoin(records, eq(records.id, commission.record_id))
    .where(and(eq(commission.staff_id, staff_id), eq(records.refund, 0), sql`to_char(${commission.created_at}, 'YYYY-MM') in ${months}`))
  return row!.money
}

const sold: Record<CardSaleKind | 0, string> = { 0: '', 1: '办卡', 2: '充次', 3: '充值' }

/** The card that a record sold, and what it brought in. */
export const soldCard = ({ open_type, card, real_collect }: typeof records.$inferSelect) => ({
  content: `${sold[open_type]} ${card?.name ?? ''}`.trim(),
  money: real_collect,
})

/** A room is served from a box set that names no item. */
const servedFrom = (scene: CommissionScene) => (scenesOf(LadderKind.services).includes(scene) ? '套盒服务' : '')

async function entriesOf(shop: Shop, sent: { staff_id: Id; date: string; page?: number; limit?: number }) {
  const { staff_id, date, page = 1, limit = 30 } = sent
  await checkRow(shop, staff, staff_id)
  const condition = ownOf({ staff_id }, monthPeriod(date))
  const rows = await shop.tx
    .select({ commission, name: shownName(), record: records, total: sql<number>`(count(*) over ())::int` })
    .from(commission)
    .innerJoin(records, eq(records.id, commission.record_id))
    .leftJoin(product, eq(product.id, commission.product_id))
    .where(condition)
    .orderBy(desc(commission.created_at), desc(commission.id))
    .limit(limit)
    .offset((page - 1) * limit)
  const list = rows.map(({ commission: { id, scene, money, number, created_at, record_id }, name, record }): CommissionEntry => ({
    id,
    scene,
    money,
    created_at: timeText(created_at),
    product: { name: name ?? servedFrom(scene) },
    uproduct: { use_number: Number(number) },
    data: soldCard(record),
    record: { type: record.type, id: record.id, money: record.money },
    record_id,
  }))
  const { card, service, goods, all, count } = await earned(shop, { staff_id }, monthPeriod(date))
  return {
    list,
    total: rows[0]?.total ?? 0,
    current_page: page,
    card: [card],
    service: [service],
    goods: [goods],
    all: [all],
    count: [count],
  }
}

export default calls<CommissionRecordCalls>({
  '/staff/commission': { right: 'seeAchievement', input: z.object({ ...page, staff_id: id, date: month }), run: entriesOf },
})
