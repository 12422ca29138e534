// The expense book: what the store pays out.
import type { Call, Flag, Id, Maker, Money, PageQuery, PagedList } from '../wire'
import type { ExpenseItem } from './expense-items'

export interface ExpenseRecord {
  id: Id
  project: ExpenseItem | null
  money: Money
  /** Who handled it. */
  staff: { id: Id; name: string } | null
  /** Who wrote it down; nobody knows it of old ones. */
  admin: Maker | null
  /** The payment method, empty for none. */
  pay_name: string
  remark: string
  /** The day of the expense. */
  time_date: string
  /** Whether it lowers the profit in the statistics. */
  is_cost: Flag
  /** Receipts: their addresses joined by ",". */
  images: string
}

/** One page of expenses, with the sum of all that the question covers. */
export interface ExpenseBook extends PagedList<ExpenseRecord> {
  total_money: Money
}

export interface ExpenseQuery extends PageQuery {
  /** 1 today, 2 yesterday, 3 this week, 4 this month, 5 whatever the item, method and dates below let through. */
  time_type: 1 | 2 | 3 | 4 | 5
  project_id?: Id | null
  pay_id?: Id | null
  start_time?: string | null
  end_time?: string | null
  /** The handler's name: it narrows every period. */
  staff?: string
}

export interface ExpenseForm {
  money: Money
  /** Today without it. */
  time?: string | null
  project_id?: Id | null
  pay_id?: Id | null
  staff_id?: Id | null
  is_cost?: Flag
  remark?: string
  images?: string
}

export interface ExpenseCalls {
  '/expend': Call<ExpenseQuery, ExpenseBook>
  '/expend/info': Call<{ id: Id }, { info: ExpenseRecord }>
  '/expend/post': Call<ExpenseForm>
  '/expend/del': Call<{ id: Id }>
}
