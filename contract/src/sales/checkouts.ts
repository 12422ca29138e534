// What checkouts post once the customer pays. Lists travel as JSON text.
import type { Flag, Id, JsonText, Money } from '../wire'
import type { PaymentLine } from './payment'

/** An employee of a bill or, with `product_id`, of one of its lines. */
export interface StaffArrRow {
  product_id?: Id
  staff_id: Id
  is_zd: Flag
  self?: Flag
  /** His commission, kept if the operator may change it; with `typed` 0 it is only what a preview said, and reckoned anew. */
  money?: Money
  typed?: Flag
}

export interface BillInfo {
  remark?: string
  order_no?: string
  /** Addresses joined by ",". */
  images?: string
  autograph?: string
  car_number?: string
  /** Empty: now. */
  created_at?: string | null
}

/** How a bill is paid. `due` is the amount that the screen shows: another one is refused. */
export interface BillPayment {
  payment_method?: JsonText<PaymentLine[]>
  due?: Money
}

/** A bill that takes off what was paid in advance: the ids that `/payment/deposits` names. Without them a member has his on his balance. */
export interface TakesDeposits {
  deposits?: JsonText<Id[]>
}

export interface Counted {
  id: Id
  number: number
}

export interface SoldBill extends Omit<BillInfo, 'created_at'>, BillPayment {
  users_id: Id
  /** Of a member whose number was not known yet. */
  mobile?: string
  /** From now on he signs for what his cards pay. */
  swictch?: boolean
  /** What was agreed on, arrears included. */
  real_collect: Money
  /** The member's balance pays. */
  use_balance?: Flag
  open_time?: string | null
  /** Until when stored value is good; empty: for ever. */
  valid_date?: string | null
  /** Gifts. */
  additional?: JsonText<{ product: Counted[] }>
  coupons?: JsonText<Counted[]>
  staff_arr?: JsonText<StaffArrRow[]>
}

export type Booked = { id: Id }

/** What comes with a refusal because the bill costs something else by now: the price of one unit of each line. */
export interface ChangedBill {
  reason: 'changed'
  prices: Money[]
}
