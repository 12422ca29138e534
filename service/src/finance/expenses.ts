// The expense book.
import type { ExpenseBook, ExpenseCalls, ExpenseForm, ExpenseQuery, ExpenseRecord } from '@velmora/contract/finance/expenses'
import { methodNames } from '@velmora/contract/sales/payment'
import type { Id } from '@velmora/contract/wire'
import { and, desc, eq, gte, inArray, lt, lte } from 'drizzle-orm'
import { z } from 'zod'
import { pageOf } from '../platform/database/lists'
import { checkRow, deleteRow, makerColumns, ownRows, saveRow } from '../platform/database/rows'
import { sumOf } from '../platform/database/sums'
import { dateText } from '../platform/dates'
import { calls } from '../platform/http/calls'
import { day, filled, flag, id, maybe, money, oneOf, optionalId, page, text } from '../platform/input'
import { bookPeriods, periodOf } from '../platform/period'
import { admin } from '../platform/schema'
import { notFound, refuse, type Shop } from '../platform/shop'
import { staff } from '../staff/schema'
import { expend, expend_project } from './schema'

/** An item or an employee that is gone still names what was spent. */
const expenses = ({ tx }: Shop) =>
  tx
    .select({
      id: expend.id,
      project: { id: expend_project.id, name: expend_project.name },
      money: expend.money,
      staff: { id: staff.id, name: staff.name },
      admin: makerColumns,
      pay_id: expend.pay_id,
      remark: expend.remark,
      time_date: expend.time_date,
      is_cost: expend.is_cost,
      images: expend.images,
    })
    .from(expend)
    .leftJoin(expend_project, eq(expend_project.id, expend.project_id))
    .leftJoin(staff, eq(staff.id, expend.staff_id))
    .leftJoin(admin, eq(admin.id, expend.admin_id))

const asRecord = ({ pay_id, ...expense }: Awaited<ReturnType<typeof expenses>>[number]) =>
  ({ ...expense, pay_name: methodNames[pay_id as keyof typeof methodNames] ?? '' }) as ExpenseRecord

function chosen(shop: Shop, { time_type, project_id, pay_id, start_time, end_time }: ExpenseQuery) {
  if (time_type !== 5) {
    const { from, to } = periodOf(bookPeriods[time_type], shop.now())
    return and(gte(expend.time_date, dateText(from)), lt(expend.time_date, dateText(to)))
  }
  return and(
    project_id ? eq(expend.project_id, project_id) : undefined,
    pay_id ? eq(expend.pay_id, pay_id) : undefined,
    start_time ? gte(expend.time_date, start_time) : undefined,
    end_time ? lte(expend.time_date, end_time) : undefined,
  )
}

const handledBy = (shop: Shop, name: string) =>
  inArray(
    expend.staff_id,
    shop.tx
      .select({ id: staff.id })
      .from(staff)
      .where(and(eq(staff.store_id, shop.store), eq(staff.name, name))),
  )

async function expenseBook(shop: Shop, sent: ExpenseQuery): Promise<ExpenseBook> {
  const condition = and(ownRows(shop, expend), chosen(shop, sent), sent.staff ? handledBy(shop, sent.staff) : undefined)
  const [sum] = await shop.tx
    .select({ total_money: sumOf(expend.money) })
    .from(expend)
    .where(condition)
  const order = [desc(expend.time_date), desc(expend.id)]
  const { list, ...paging } = await pageOf(shop, expend, condition, sent, { order, rows: expenses(shop) })
  return { ...paging, list: list.map(asRecord), ...sum! }
}

async function expenseInfo(shop: Shop, sent: { id: Id }) {
  const [found] = await expenses(shop).where(and(ownRows(shop, expend), eq(expend.id, sent.id)))
  return { info: asRecord(found ?? refuse(notFound)) }
}

async function addExpense(shop: Shop, { time, ...expense }: ExpenseForm) {
  await checkRow(shop, expend_project, expense.project_id)
  await checkRow(shop, staff, expense.staff_id)
  await saveRow(shop, expend, undefined, { ...expense, admin_id: shop.admin.id, time_date: time ?? dateText(shop.now()) })
  return null
}

const form = z.object({
  money: filled(money, '请输入支出金额'),
  time: day,
  project_id: optionalId,
  pay_id: optionalId.refine(id => !id || id in methodNames, notFound),
  staff_id: optionalId,
  is_cost: maybe(flag),
  // Phones write "null" where there is nothing.
  remark: text(500).transform(remark => (remark === 'null' ? '' : remark)),
  images: text(5000),
})

const query = z.object({
  ...page,
  time_type: oneOf(1, 2, 3, 4, 5),
  project_id: optionalId,
  pay_id: optionalId,
  start_time: day,
  end_time: day,
  staff: text(30),
})

export default calls<ExpenseCalls>({
  '/expend': { right: 'paySetting', input: query, run: expenseBook },
  '/expend/info': { right: 'paySetting', input: z.object({ id }), run: expenseInfo },
  '/expend/post': { writes: true, right: 'paySetting', input: form, run: addExpense },
  '/expend/del': { writes: true, right: 'expenditureeletion', input: z.object({ id }), run: (shop, { id }) => deleteRow(shop, expend, id) },
})
