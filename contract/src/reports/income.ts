// What came in: the store's own income and that of its online mall, by kind.
import type { MallOrder } from '../mall/orders'
import type { ConsumptionRecord } from '../sales/records'
import type { Flag, Money, PagedList } from '../wire'
import type { ReportRows } from './report'

export interface IncomeTotals {
  /** The store's own: cards sold and topped up, bills, paid on top of cards, and debts repaid. */
  total1: Money
  sk_price: Money
  ks_price: Money
  kklf_price: Money
  fkk_price: Money
  users_count: number
  order_count: number
  /** The mall's: ordinary orders, group buying, seckill, bargains, cards. */
  total2: Money
  wsc_price1: Money
  wsc_price2: Money
  wsc_price3: Money
  wsc_price4: Money
  wsc_price7: Money
}

/** An order of the mall, as far as the report shows it. */
export interface MallIncome extends Pick<MallOrder, 'id' | 'order_status' | 'pay_price' | 'order_product' | 'created_at' | 'remark'> {
  user: { name: string; mobile: string } | null
  refund: Flag
}

export interface IncomeReports {
  all: IncomeTotals
  /** Of these records `real_collect` is what came in. */
  sk: ReportRows<ConsumptionRecord>
  ks: ReportRows<ConsumptionRecord>
  kklf: ReportRows<ConsumptionRecord>
  /** All three, by what is searched. */
  store_all: ReportRows<ConsumptionRecord>
  wsc1: PagedList<MallIncome>
  wsc2: PagedList<MallIncome>
  wsc3: PagedList<MallIncome>
  wsc4: PagedList<MallIncome>
  wsc7: PagedList<MallIncome>
  wsc_all: PagedList<MallIncome>
}
