// Suppliers, and what the store owes them.
import type { PaymentMethodId, SupplierLedgerKind } from '../codes'
import type { Call, Id, Maker, Money, PageQuery, PagedList } from '../wire'

export interface SupplierRecord {
  id: Id
  name: string
  contacts: string
  phone: string
  address: string
  /** What the store owes him; below 0 he owes the store. */
  arrears: Money
  remarks: string
}

export interface SupplierForm {
  id?: Id
  name: string
  contacts: string
  phone?: string
  address?: string
  /** Counts for a new supplier only. */
  arrears?: Money
  remarks?: string
}

export interface SupplierLedgerEntry {
  id: Id
  type: SupplierLedgerKind
  /** The document behind it. */
  data_id: Id
  order_no: string
  /** null where it tells costs to those who may not know them. */
  pay_money: Money | null
  /** null for what was voided. */
  payment_id: PaymentMethodId | null
  payment_method: { name: string } | null
  /** How much of it is on credit. */
  current_arrears: Money
  /** What the store owed him after it. */
  after_arrears: Money
  admin: Maker | null
  /** When the business was. */
  created_at: string
  /** Its day, Unix seconds. */
  time: number
  remarks: string
}

/** A page of the ledger, with the figures of the whole period. */
export interface SupplierLedger {
  list: PagedList<SupplierLedgerEntry>
  /** Owed before it, added by purchases, repaid, and owed at its end. */
  before: Money
  meet: Money
  paid_in: Money
  arrears: Money
}

export interface SupplierLedgerQuery extends PageQuery {
  supplier_id: Id
  start_time?: string | null
  end_time?: string | null
}

export interface RepaymentForm {
  supplier_id: Id
  payment_id: PaymentMethodId
  paid_in: Money
  remarks?: string
  /** Today without it. */
  time?: string | null
}

export interface SupplierCalls {
  '/supplier': Call<PageQuery, PagedList<SupplierRecord>>
  '/supplier/info': Call<{ id: Id }, { info: SupplierRecord }>
  '/supplier/post': Call<SupplierForm>
  '/supplier/del': Call<{ id: Id }>
  '/supplier/reconciliation': Call<SupplierLedgerQuery, SupplierLedger>
  '/supplier/reconciliation/post': Call<RepaymentForm>
}
