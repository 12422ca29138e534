// The supply mall, in which the stores themselves buy.
import type { Call, Id, Money } from '../wire'

export interface SupplyCategory {
  id: Id
  name: string
}

/** Goods of the supply mall, as a tile shows them. */
export interface SupplyTile {
  id: Id
  name: string
  title: string
  image: string
  price: Money
}

/** One page of it; `total` counts all that match. */
export interface SupplyGoodsPage {
  data: SupplyTile[]
  total: number
  current_page: number
}

export interface SupplyCalls {
  '/supplierIndex/goodsList': Call<{ category_id?: Id | null; keyword?: string; page?: number }, SupplyGoodsPage>
}
