import type { Call, Id, JsonText, Maker, Money, PageQuery, PagedList } from '../wire'

/** Goods that a member has in the store's keeping. */
export interface DepositBalance {
  number: number
  product: DepositedProduct & { id: Id; image: string; price: Money }
}

export interface DepositedProduct {
  name: string
  attr_name: string
}

export interface DepositHistoryEntry {
  /** 1 left, 2 taken out. */
  type: 1 | 2
  product: DepositedProduct
  number: number
  remark: string
  store_admin: Maker | null
  created_at: string
}

export interface DepositCalls {
  '/stash/index': Call<{ user_id: Id }, DepositBalance[]>
  '/stash/form': Call<{ user_id: Id; type: 1 | 2; products: JsonText<{ id: Id; number: string }[]>; remark?: string }>
  '/stash/history': Call<PageQuery & { user_id: Id }, PagedList<DepositHistoryEntry>>
}
