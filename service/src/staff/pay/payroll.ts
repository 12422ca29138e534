// A sheet for each month of an employee: reckoned until it is saved, and kept as it was saved.
import type { PayrollCalls, PayrollDraft } from '@velmora/contract/staff/pay'
import type { Id, Money } from '@velmora/contract/wire'
import { and, desc, eq, getTableColumns, sql } from 'drizzle-orm'
import { z } from 'zod'
import { pageOf } from '../../platform/database/lists'
import { makerColumns, ownRows } from '../../platform/database/rows'
import { sumOf } from '../../platform/database/sums'
import { calls } from '../../platform/http/calls'
import { id, money, page, text } from '../../platform/input'
import { asMoney, Decimal, sum } from '../../platform/money'
import { admin } from '../../platform/schema'
import { notFound, refuse, type Shop } from '../../platform/shop'
import { countsOf } from '../attendance/month'
import { attendanceRules } from '../attendance/rules'
import { month, monthPeriod } from '../month'
import { staff, staff_month } from '../schema'
import { earned, earnedIn } from './earned'
import { prizeTotals } from './prizes'

interface Sheet {
  staff_id: Id
  month: string
}

const { id: _, store_id: __, created_at: ___, changed_before: ____, admin_id: _____, ...saved } = getTableColumns(staff_month)
const sheetsOf = ({ store }: Shop, staff_id: Id) => and(eq(staff_month.store_id, store), eq(staff_month.staff_id, staff_id))
const savedSheet = (shop: Shop, { staff_id, month }: Sheet) =>
  shop.tx
    .select({ ...saved, admin: makerColumns })
    .from(staff_month)
    .leftJoin(admin, eq(admin.id, staff_month.admin_id))
    .where(and(sheetsOf(shop, staff_id), eq(staff_month.month, month)))

/** What attendance costs in a month, by the fines that hold now. */
async function finesOf(shop: Shop, { staff_id, month }: Sheet) {
  const { late_penalty, leave_penalty, neglect_penalty } = await attendanceRules(shop)
  const { num1, num2, num3 } = await countsOf(shop, staff_id, month)
  const fine = (each: string, times: number) => new Decimal(each || 0).times(times)
  return sum([fine(late_penalty, num1), fine(leave_penalty, num2), fine(neglect_penalty, num3)])
}

/** How much the commissions of the months that were settled have changed since then. */
async function changedSince(shop: Shop, staff_id: Id): Promise<Money> {
  const { month, selling_cards, service, commodity, all_zd } = staff_month
  const settled = sheetsOf(shop, staff_id)
  const [paid] = await shop.tx
    .select({ money: sumOf(sql`${selling_cards} + ${service} + ${commodity} + ${all_zd}`) })
    .from(staff_month)
    .where(settled)
  const earned = await earnedIn(shop, staff_id, shop.tx.select({ month }).from(staff_month).where(settled))
  return asMoney(new Decimal(earned).minus(paid!.money))
}

/** What of that no sheet has made up for yet: the last to be made did for all until then, whatever its month. */
async function owedFromBefore(shop: Shop, staff_id: Id) {
  const [last] = await shop.tx
    .select({ settled: staff_month.changed_before })
    .from(staff_month)
    .where(sheetsOf(shop, staff_id))
    .orderBy(desc(staff_month.id))
    .limit(1)
  const owed = last ? new Decimal(await changedSince(shop, staff_id)).minus(last.settled) : new Decimal(0)
  const remark = owed.isZero() ? '' : `${owed.gt(0) ? '补发' : '扣回'}已核算月份变动的提成`
  return { other_add: asMoney(Decimal.max(0, owed)), other_reduce: asMoney(Decimal.max(0, owed.neg())), remark }
}

async function reckon(shop: Shop, sheet: Sheet): Promise<PayrollDraft> {
  const [person] = await shop.tx
    .select({ salary: staff.salary })
    .from(staff)
    .where(and(eq(staff.id, sheet.staff_id), ownRows(shop, staff)))
  if (!person) refuse(notFound)
  const salary = person.salary ?? '0.00'
  const period = monthPeriod(sheet.month)
  const { card, service, goods, all, count } = await earned(shop, sheet, period)
  const { prize, penalty } = await prizeTotals(shop, sheet.staff_id, period)
  const fine = asMoney((await finesOf(shop, sheet)).plus(penalty))
  const [settled] = await savedSheet(shop, sheet)
  const before = settled ?? (await owedFromBefore(shop, sheet.staff_id))
  return {
    ...sheet,
    salary,
    selling_cards: card.money,
    service: service.money,
    commodity: goods.money,
    all: all.money,
    all_zd: all.money,
    all_selling_cards: card.achievement,
    all_service: service.achievement,
    all_commodity: goods.achievement,
    prize1: prize,
    reward: prize,
    fine,
    prize2: fine,
    total: asMoney(sum([salary, count.money, prize]).minus(fine)),
    settled: settled?.total ?? '',
    other_add: typed(before.other_add),
    other_reduce: typed(before.other_reduce),
    remark: before.remark,
  }
}

const typed = (amount: Money) => (Number(amount) ? amount : '')

async function saveSheet(shop: Shop, sent: Sheet & { other_add: Money; other_reduce: Money; remark: string }) {
  const { staff_id, month, other_add, other_reduce, remark } = sent
  const { all: _, prize1, reward: __, fine, prize2: ___, settled: ____, ...draft } = await reckon(shop, { staff_id, month })
  const total = asMoney(sum([draft.total, other_add]).minus(other_reduce))
  const sheet = { ...draft, other_add, other_reduce, remark, total, prize_add: prize1, prize_reduce: fine, admin_id: shop.admin.id }
  await shop.tx
    .insert(staff_month)
    .values({ ...sheet, changed_before: await changedSince(shop, staff_id), store_id: shop.store, created_at: shop.now() })
    .onConflictDoUpdate({ target: [staff_month.staff_id, staff_month.month], set: sheet })
  return null
}

const savedMonths = (shop: Shop, { staff_id, ...paging }: { staff_id: Id }) => {
  const rows = shop.tx.select({ id: staff_month.id, month: staff_month.month }).from(staff_month)
  return pageOf(shop, staff_month, sheetsOf(shop, staff_id), paging, { order: [desc(staff_month.month)], rows })
}

const sheet = { staff_id: id, month }

export default calls<PayrollCalls>({
  '/staff/month': { right: 'seeSalary', input: z.object({ ...page, staff_id: id }), run: savedMonths },
  '/staff/month/get': { right: 'calcSalary', input: z.object(sheet), run: async (shop, sent) => ({ data: await reckon(shop, sent) }) },
  '/staff/month/getInfo': {
    right: 'seeSalary',
    input: z.object(sheet),
    run: async (shop, sent) => ({ data: (await savedSheet(shop, sent))[0] ?? refuse(notFound) }),
  },
  '/staff/month/post': {
    writes: true,
    right: 'calcSalary',
    done: '核算成功',
    input: z.object({ ...sheet, other_add: money, other_reduce: money, remark: text(1000) }),
    run: saveSheet,
  },
})
