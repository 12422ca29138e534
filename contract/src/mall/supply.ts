// The supply mall, in which the stores themselves buy.
import type { Call, Flag, Id, Money } from '../wire'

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
export interface SupplyPage<Row> {
  data: Row[]
  total: number
  current_page: number
}

export type SupplyGoodsPage = SupplyPage<SupplyTile>

/** One combination of specifications; `name` joins their values by ",". */
export interface SupplySku {
  id: Id
  name: string
  price: Money
}

/** A specification, such as a size; `item` joins its values by ",". */
export interface SupplySpu {
  name: string
  item: string
}

export interface SupplyGoods extends SupplyTile {
  /** Joined by ",". */
  images: string
  brand: { name: string } | null
  /** As HTML. */
  content: string
  /** Whether it comes in several specifications. */
  is_multi_props: Flag
  sku: SupplySku[]
  spu: SupplySpu[]
}

export interface SupplyGoodsCalls {
  '/supplierIndex/goodsList': Call<{ category_id?: Id | null; keyword?: string; page?: number }, SupplyGoodsPage>
  /** What other stores buy most comes first. */
  '/supplierIndex/likeGoodsList': Call<{ page: number; limit: number }, SupplyGoodsPage>
  '/supplierIndex/goodsDetail': Call<{ id: Id }, SupplyGoods>
}
