import type { Call, Id, Maker, Money, PageQuery, PagedList } from '../wire'

export interface StockMovement {
  id: Id
  admin: Maker | null
  type_name: string
  num: number
  created_at: string
}

/** What came and went of one item. */
export interface StockDetail {
  product_name: string
  store_name: string
  product: { name: string; attr_name: string; price: Money; bar_code: string; stock: number }
  changes: PagedList<StockMovement>
}

export interface MovementCalls {
  'GET /product/stock/detail': Call<PageQuery & { id: Id; start_at?: string | null; end_at?: string | null }, StockDetail>
}
