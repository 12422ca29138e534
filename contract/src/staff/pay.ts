// What an employee earns: rewards and penalties, commissions, and a sheet for each month.
import type { CommissionScene, ConsumptionRecordType } from '../codes'
import type { Call, Id, Maker, Money, PageQuery, PagedList } from '../wire'

export interface PrizeRecord {
  id: Id
  /** 1 a reward, 2 a penalty. */
  status: 1 | 2
  money: Money
  remark: string
  /** Who wrote it down; nobody knows it of old ones. */
  admin: Maker | null
  created_at: string
  month: string
}

export interface PrizeQuery extends PageQuery {
  staff_id: Id
  start_time: string
  end_time: string
}

export interface PrizeCalls {
  '/staff/prize': Call<PrizeQuery, { data: PrizeRecord[]; total: number; current_page: number }>
  '/staff/prize/getTotal': Call<PrizeQuery, { prize: Money; penalty: Money }>
  '/staff/prize/post': Call<{ staff_id: Id; money: Money; remark: string; status: 1 | 2 }>
}

/** Commission and achievement. */
export interface Earned {
  money: Money
  achievement: Money
}

/** Of cards sold, services, goods and typed amounts, and of all together. */
export type EarnedKind = 'card' | 'service' | 'goods' | 'all' | 'count'

export interface CommissionEntry {
  id: Id
  scene: CommissionScene
  money: Money
  created_at: string
  product: { name: string }
  uproduct: { use_number: number }
  /** The card that was sold, and what it brought in. */
  data: { content: string; money: Money }
  record: { type: ConsumptionRecordType; id: Id; money: Money }
  record_id: Id
}

export interface CommissionRecordCalls {
  /** A month such as "2027-1". */
  '/staff/commission': Call<PageQuery & { staff_id: Id; date: string }, PagedList<CommissionEntry> & Record<EarnedKind, Earned[]>>
}

/** What both the reckoned and the saved sheet of a month have. */
interface PayrollBase {
  staff_id: Id
  month: string
  salary: Money
  /** Commissions: cards sold, services, goods. */
  selling_cards: Money
  service: Money
  commodity: Money
  /** What was achieved with them. */
  all_selling_cards: Money
  all_service: Money
  all_commodity: Money
  /** Commissions of typed amounts. */
  all_zd: Money
  /** Typed by the shop. At first they make up for commissions of settled months that have changed since: a bill was taken back, or dated back. */
  other_add: Money | ''
  other_reduce: Money | ''
  remark: string
  total: Money
}

/** A month as it stands now; `total` is without the other amounts. */
export interface PayrollDraft extends PayrollBase {
  all: Money
  prize1: Money
  reward: Money
  /** Penalties, and what attendance costs. */
  fine: Money
  prize2: Money
  /** What the month was saved with; empty before. */
  settled: Money
}

/** A month as it was saved; `total` is what is paid. */
export interface PayrollSheet extends PayrollBase {
  prize_add: Money
  prize_reduce: Money
  /** Who saved it; nobody knows it of old ones. */
  admin: Maker | null
}

export interface PayrollCalls {
  '/staff/month': Call<PageQuery & { staff_id: Id }, PagedList<{ id: Id; month: string }>>
  '/staff/month/get': Call<{ staff_id: Id; month: string }, { data: PayrollDraft }>
  '/staff/month/getInfo': Call<{ staff_id: Id; month: string }, { data: PayrollSheet }>
  /** Whatever else is sent is reckoned anew. */
  '/staff/month/post': Call<{ staff_id: Id; month: string; other_add: Money; other_reduce: Money; remark: string }>
}
