// How many of each item were sold.
import type { ProductKind } from '../codes'
import type { Call, Id, Money } from '../wire'
import type { ReportQuery } from './report'

export interface ItemSales {
  product_id: Id
  type: ProductKind
  name: string
  image: string[]
  price: Money
  number: number
}

export interface ItemSale {
  record_id: Id
  number: number
  created_at: string
}

export interface ItemSalesCalls {
  '/stats/top_sales': Call<ReportQuery, { list: ItemSales[]; total: number }>
  '/stats/sale_detail': Call<ReportQuery & { product_id: Id }, { list: ItemSale[]; total: number }>
}
