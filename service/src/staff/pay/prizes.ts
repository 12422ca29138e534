// Rewards and penalties in money.
import type { PrizeCalls, PrizeQuery } from '@velmora/contract/staff/pay'
import type { Id, Money } from '@velmora/contract/wire'
import { and, desc, eq, gte, inArray, lt, max, notInArray, sql } from 'drizzle-orm'
import { z } from 'zod'
import { pageOf } from '../../platform/database/lists'
import { checkRow, makerColumns } from '../../platform/database/rows'
import { sumOf } from '../../platform/database/sums'
import { readTime, timeText } from '../../platform/dates'
import { calls } from '../../platform/http/calls'
import { dayText, id, money, page, text } from '../../platform/input'
import type { Period } from '../../platform/period'
import { admin, store } from '../../platform/schema'
import type { Shop } from '../../platform/shop'
import { records } from '../../sales/schema'
import { commission, staff, staff_prize } from '../schema'

const ofPerson = (staff_id: Id, { from, to }: Partial<Period>) =>
  and(eq(staff_prize.staff_id, staff_id), from && gte(staff_prize.created_at, from), to && lt(staff_prize.created_at, to))

/** The sums of somebody's rewards and penalties. */
export async function prizeTotals({ tx }: Pick<Shop, 'tx'>, staff_id: Id, period: Partial<Period>) {
  const total = (status: 1 | 2) => sumOf(staff_prize.money, eq(staff_prize.status, status))
  const [row] = await tx
    .select({ prize: total(1), penalty: total(2) })
    .from(staff_prize)
    .where(ofPerson(staff_id, period))
  return row!
}

/** The last day belongs to the range. */
function rangeOf({ start_time, end_time }: PrizeQuery): Partial<Period> {
  const to = readTime(end_time)
  to?.setDate(to.getDate() + 1)
  return { from: readTime(start_time) ?? undefined, to: to ?? undefined }
}

async function prizes(shop: Shop, sent: PrizeQuery) {
  await checkRow(shop, staff, sent.staff_id)
  const condition = ofPerson(sent.staff_id, rangeOf(sent))
  const order = [desc(staff_prize.created_at), desc(staff_prize.id)]
  const { id, status, money, remark, created_at } = staff_prize
  const rows = shop.tx
    .select({ id, status, money, remark, admin: makerColumns, created_at })
    .from(staff_prize)
    .leftJoin(admin, eq(admin.id, staff_prize.admin_id))
  const { list, ...paging } = await pageOf(shop, staff_prize, condition, sent, { order, rows })
  return {
    ...paging,
    data: list.map(({ created_at, ...row }) => {
      const time = timeText(created_at)
      return { ...row, created_at: time, month: time.slice(0, 7) }
    }),
  }
}

async function totals(shop: Shop, sent: PrizeQuery) {
  await checkRow(shop, staff, sent.staff_id)
  return prizeTotals(shop, sent.staff_id, rangeOf(sent))
}

async function addPrize(shop: Shop, prize: { staff_id: Id; status: 1 | 2; money: Money; remark: string }) {
  await checkRow(shop, staff, prize.staff_id)
  await shop.tx.insert(staff_prize).values({ ...prize, store_id: shop.store, admin_id: shop.admin.id, created_at: shop.now() })
  return null
}

/** Bills go with the store that is emptied. What others' employees have earned by helping out there stays theirs: a reward for each month. */
export async function keepEarnings({ tx }: Pick<Shop, 'tx'>, stores: Id[]) {
  const earned = await tx
    .select({
      store_id: staff.store_id,
      staff_id: staff.id,
      money: sumOf(commission.money),
      remark: sql<string>`'在' || ${store.nickname} || '的提成'`,
      created_at: max(commission.created_at),
    })
    .from(commission)
    .innerJoin(records, and(eq(records.id, commission.record_id), eq(records.refund, 0)))
    .innerJoin(staff, and(eq(staff.id, commission.staff_id), notInArray(staff.store_id, stores)))
    .innerJoin(store, eq(store.id, commission.store_id))
    .where(inArray(commission.store_id, stores))
    .groupBy(staff.id, store.id, sql`date_trunc('month', ${commission.created_at})`)
  if (earned.length) await tx.insert(staff_prize).values(earned.map(row => ({ ...row, status: 1 as const, created_at: row.created_at! })))
}

const query = z.object({ ...page, staff_id: id, start_time: dayText, end_time: dayText })

export default calls<PrizeCalls>({
  '/staff/prize': { right: 'rewardRecords', input: query, run: prizes },
  '/staff/prize/getTotal': { right: 'rewardRecords', input: query, run: totals },
  '/staff/prize/post': {
    writes: true,
    right: 'addprizeSetting',
    done: '新增成功',
    input: z.object({ staff_id: id, money, remark: text(1000), status: z.coerce.number().pipe(z.literal([1, 2], '请选择类型！')) }),
    run: addPrize,
  },
})
