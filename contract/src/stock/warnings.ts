import type { Call, Flag, Id, PageQuery, PagedList } from '../wire'

export interface StockWarnRow {
  id: Id
  name: string
  stock: number
  warned_at: string
}

/** Goods of which the store has fewer are low. */
export interface StockWarnSetting {
  /** Empty until it has been set. */
  warn_num: string
  status: Flag
}

export interface StockWarningCalls {
  'GET /store/stock_warn/list': Call<PageQuery, PagedList<StockWarnRow>>
  'GET /store/stock_warn/config': Call<undefined, StockWarnSetting>
  '/store/stock_warn/config': Call<StockWarnSetting>
}
