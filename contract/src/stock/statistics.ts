// What the documents of a period say of each item, and all documents of one item.
import type { Call, Id, Money, PageQuery, PagedList } from '../wire'

export interface StockStatisticsQuery extends PageQuery {
  /** 1 today, 2 yesterday, 3 this week, 4 this month, 5 any time. The dates narrow each of them. */
  time_type: 1 | 2 | 3 | 4 | 5
  start_time?: string | null
  end_time?: string | null
  project_id?: string
  pay_id?: string
}

interface Item {
  id: Id
  name: string
  image: string
}

interface Document {
  order_no: string
  created_at: string
}

/** Amounts are null for those who may not know costs. */
export interface PurchaseStatistics {
  all: number
  all_number: number
  all_total: Money | null
  list: PagedList<{ product: Item & { cost: Money | null }; numbers: number; totals: Money | null }>
}

export interface PurchasesOfItem {
  count: number
  number: number
  price: Money | null
  total: Money | null
  data: (Document & { number: number; price: Money | null; total: Money | null })[]
}

export interface TransferStatistics {
  all_total: number
  all_send_num: number
  all_get_num: number
  list: PagedList<{ product: Item; send_num: number; get_num: number }>
}

export interface TransfersOfItem {
  count: number
  send_num: number
  get_num: number
  data: (Document & { number: number; from_store_name: string; to_store_name: string })[]
}

export interface CountStatistics {
  all_count: number
  all_number: number
  all_total: Money
  list: PagedList<{ product: Item & { price: Money }; count: number; numbers_diff: number; totals_diff: Money }>
}

export interface CountsOfItem {
  count: number
  number: number
  total: Money
  data: (Document & { number: number; number_diff: number; total_diff: Money })[]
}

export interface StockStatisticsCalls {
  '/purchase/product': Call<StockStatisticsQuery, PurchaseStatistics>
  '/purchase/product/info': Call<{ id: Id }, PurchasesOfItem>
  '/allocation/product': Call<StockStatisticsQuery, TransferStatistics>
  '/allocation/product/info': Call<{ id: Id }, TransfersOfItem>
  '/inventory/product': Call<StockStatisticsQuery, CountStatistics>
  '/inventory/product/info': Call<{ id: Id }, CountsOfItem>
}
