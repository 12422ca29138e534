// The records that a store brought from the system that it used before.
import type { Call, Id, Money, PagedList } from '../wire'

/** What an old record was; the lists count them in another order. */
export const LegacyRecordKind = { opening: 0, consumption: 1, renewal: 2 } as const
export type LegacyRecordKind = (typeof LegacyRecordKind)[keyof typeof LegacyRecordKind]

/** 1 counted in uses, 2 stored value; 0 for bills without a card. */
export type LegacyCardKind = 0 | 1 | 2

export interface LegacyLogRow {
  id: Id
  account_info: { name: string }
  money: Money
  /** Unix seconds. */
  createtime: number
  /** "开卡" for an opening, "扣卡" for a consumption, another word for a renewal. */
  zl: string
}

export interface LegacyLogDetail {
  name: string
  mobile: string
  /** The vehicle that was served, and that of the account. */
  carnumber: string
  accountInfo: { carnumber: string }
  money: Money
  send_money: Money
  balance: Money
  typedata: LegacyCardKind
  list: { title: string; field_price: Money; field_value: number; remain_count: number }[]
  remarks_post: string
  createtime: string
}

/** A customer behind one of the totals. */
export interface LegacyCensusRow {
  /** The record to open. */
  id: Id
  name: string
  mobile: string
  carnumber: string
  account_carnumber: string
  /** Further plates, shown where `search_type` is 2. */
  carnumbers: string[]
  search_type: number
  /** 0 for an opening; otherwise `typelist` tells a renewal (0) from a consumption (1). */
  issue: number
  typelist: number
  typedata: LegacyCardKind
}

export interface LegacyCensus {
  /** Top-ups, walk-in sales, and what was deducted from cards; the last counts the deductions. */
  num1: Money
  num2: Money
  num3: Money
  num4: number
  list1: LegacyCensusRow[]
  list2: LegacyCensusRow[]
  list3: LegacyCensusRow[]
  list4: LegacyCensusRow[]
}

/** What each action asks for, and what it answers. */
export interface LegacyActions {
  /** `status`: 0 openings, 1 renewals, 2 consumptions, 3 all. `id`: the store. */
  getLog: { sent: { status: number; id?: Id | null; page: number; count: number }; data: PagedList<LegacyLogRow> }
  getLogInfo: { sent: { id: Id }; data: LegacyLogDetail }
  /** `id`: the store. Without a named period its dates hold. */
  census: {
    sent: { type: 'tody' | 'yesterday' | 'week' | 'month' | ''; start_time: string; end_time: string; page: number; id?: Id | null }
    data: LegacyCensus
  }
}
export type LegacyAction = keyof LegacyActions

/** The old system's own reply, within ours. */
export interface LegacyReply<Data> {
  code: number
  data: Data
}

export interface ImportedCalls {
  '/curl': Call<
    { [Action in LegacyAction]: { action: Action } & LegacyActions[Action]['sent'] }[LegacyAction],
    LegacyReply<LegacyActions[LegacyAction]['data']>
  >
}
