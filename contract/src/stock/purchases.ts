// What the store buys from its suppliers, and gives back to them.
import type { PaymentMethodId, PurchaseDocStatus, PurchaseDocType } from '../codes'
import type { Call, Flag, Id, JsonText, Maker, Money, PageQuery, PagedList } from '../wire'

export interface PurchaseRow {
  id: Id
  order_no: string
  /** The day of the business, whenever it was written down. */
  created_at: string
  supplier: { name: string }
  /** null for those who may not know costs. */
  actual: Money | null
}

export interface PurchaseLine {
  product: { name: string; image: string }
  number: number
  /** null for those who may not know costs. */
  price: Money | null
  total: Money | null
}

export interface PurchaseDocument {
  id: Id
  order_no: string
  type: PurchaseDocType
  status: PurchaseDocStatus
  /** 1: only the ledger of its supplier still leads to it. */
  deleted: Flag
  /** The day of the business, Unix seconds. */
  time: number
  supplier: { name: string }
  payment_id: PaymentMethodId
  payment: { name: string }
  admin: Maker
  /** How many pieces. */
  product_number: number
  products: PurchaseLine[]
  discount: Money
  other_fees: Money
  /** What the store owes for it. */
  current_arrears: Money
  remarks: string
}

export interface PurchaseQuery extends PageQuery {
  type: PurchaseDocType
  status: PurchaseDocStatus
  start_time?: string | null
  end_time?: string | null
  supplier_id?: Id | null
  order_no?: string
}

export interface PurchaseFormLine {
  product_id: Id
  number: number | string
  /** Of one. Who may not know costs sends none: the catalogue's counts. */
  cost?: Money | null
}

export interface PurchaseForm {
  type: PurchaseDocType
  supplier_id: Id
  payment_id: PaymentMethodId
  discount?: Money
  other_fees?: Money
  /** How much stays owing, where it is bought on credit. */
  current_arrears?: Money
  /** Today without it. */
  time?: string | null
  remarks?: string
  products: JsonText<PurchaseFormLine[]>
  /** What the phone reckoned and knew: the service goes by its own figures. */
  actual?: number
  arrears?: Money
}

export interface PurchaseCalls {
  '/purchase': Call<PurchaseQuery, PagedList<PurchaseRow>>
  '/purchase/info': Call<{ id: Id }, { info: PurchaseDocument }>
  '/purchase/post': Call<PurchaseForm>
  '/purchase/tovoid': Call<{ id: Id }>
  '/purchase/del': Call<{ id: Id }>
}
