import type { ProductKind } from '../codes'
import type { Call, Id, WholeList } from '../wire'

export interface ProductUnit {
  id: Id
  name: string
  /** Empty for both kinds. */
  type: ProductKind | ''
}

export interface UnitCalls {
  '/unit/all': Call<{ type?: ProductKind | 0 }, WholeList<ProductUnit>>
  '/unit/post': Call<{ id?: Id; name: string; type?: ProductKind }>
  '/unit/del': Call<{ id: Id }>
}
