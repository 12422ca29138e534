// What customers paid the store online, and what it can withdraw of that.
import type { Call, Flag, Id, Money, PagedList, PageQuery } from '../wire'

/** One page of a ledger, whose rows are in `data`. */
export interface LedgerPage<Row> extends Omit<PagedList<Row>, 'list'> {
  data: Row[]
}

export interface MoneyLogTotals {
  /** All that is in the account: the three below. */
  total: Money
  /** What can be withdrawn now. Below zero, customers were paid back after a withdrawal. */
  money: Money
  /** In withdrawals that have not been paid out. */
  drawing_money: Money
  /** For goods that have not reached the customer. */
  frozen: Money
}

/** What customers wait for to come back to them. */
export interface WaitingReturn {
  money: Money
  /** They paid the store's own account, not that of the platform. */
  own: Flag
  /** "short": that account has too little money. "abnormal": the customer's takes none any more. "refused": the provider pays nothing back. */
  reason: 'short' | 'abnormal' | 'refused'
}

export interface MoneyLogRow {
  id: Id
  /** 0 open, 1 done, 2 voided, 3 not collected through the platform. */
  status: number
  /** 1 the deposit of a booking. */
  type: number
  /** The mall's order behind it. */
  order: { type: number; order_status: number } | null
  created_at: string
  value: Money
  /** What WeChat kept of it. */
  commission: Money
}

export interface OnlineBalanceCalls {
  '/store/money/log/total': Call<undefined, MoneyLogTotals & { returns: WaitingReturn[] }>
  '/store/money/log': Call<PageQuery, LedgerPage<MoneyLogRow>>
}
