// Goods that one store of a chain sends to another.
import type { TransferStatus } from '../codes'
import type { Call, Flag, Id, JsonText, Maker, Money, PageQuery, PagedList } from '../wire'

interface Store {
  id: Id
  nickname: string
}

interface Item {
  id: Id
  name: string
  image: string
}

export interface TransferRow {
  id: Id
  from: Store
  to: Store
  order_no: string
  /** When the business was. */
  created_at: string
}

export interface StockTransferLine {
  id: Id
  product: Item
  number: number
  /** Of one, null for those who may not know costs. */
  cost: Money | null
  /** What it is in the receiving store, once that has said so. */
  to_product?: Item
}

export interface StockTransfer extends TransferRow {
  status: TransferStatus
  /** Its day, Unix seconds. */
  time: number
  from_store: Id
  to_store: Id
  /** Who sent it and when, and who took it in. */
  admin: Maker & { updated_at: string }
  to_admin: Maker | null
  remarks: string
  to_remarks: string
  /** How many pieces. */
  product_number: number
  /** 1: both stores know these goods, so the receiving one has nothing to choose. */
  is_sync: Flag
  products: StockTransferLine[]
}

export interface TransferQuery extends PageQuery {
  status: TransferStatus
  start_time?: string | null
  end_time?: string | null
  from_store?: Id | null
  to_store?: Id | null
  order_no?: string
}

/** Of a new transfer the goods and how many; of one that is taken in the line, and what it is there. */
export interface TransferFormLine {
  product_id?: Id
  number?: number | string
  id?: Id
  to_product_id?: Id | ''
  cost?: Money | null
}

/** With `status` 0 a new transfer; with 1 the receiving store takes one in: then only its own choices and remarks count. */
export interface TransferForm {
  status: 0 | 1
  id?: Id
  from_store?: Id
  to_store?: Id
  time?: string | null
  remarks?: string
  to_remarks?: string
  transfers?: 1
  products: JsonText<TransferFormLine[]>
}

export interface TransferCalls {
  '/allocation': Call<TransferQuery, PagedList<TransferRow>>
  '/allocation/info': Call<{ id: Id }, { info: StockTransfer }>
  '/allocation/post': Call<TransferForm>
  '/allocation/tovoid': Call<{ id: Id }>
  '/allocation/del': Call<{ id: Id }>
}
