import type { ProductKind } from '../codes'
import type { Call, Id, WholeList } from '../wire'

export interface ProductCategory {
  id: Id
  name: string
  type: ProductKind
  /** Smaller ones come first. */
  sort: number
}

export interface CategoryCalls {
  '/class/all': Call<{ type?: ProductKind | 0 }, WholeList<ProductCategory>>
  '/class/post': Call<{ id?: Id; name: string; sort?: number; type: ProductKind }>
  '/class/del': Call<{ id: Id }>
}
