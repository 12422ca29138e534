// What members' cards and balances paid.
import type { CardKind } from '../codes'
import type { ConsumptionRecord } from '../sales/records'
import type { Flag, Id, Money } from '../wire'
import type { Report } from './report'

/** A bill that a card paid, or a part of it. */
export interface Deduction extends Pick<ConsumptionRecord, 'id' | 'store_id' | 'type' | 'user' | 'refund' | 'product' | 'created_at'> {
  /** Where the member belongs. */
  user_store: { number: string } | null
  /** None: the balance. */
  card: { card: { name: string; type_name: string } } | null
  card_type: CardKind | 0
  use_money: Money
  /** The counts taken, as negative numbers. */
  log: { field: string; value: Money }[]
}

export interface DeductionFigures {
  total: number
  /** Taken from stored value. */
  kkje: Money
  /** Counts taken. */
  kccs: number
  user_count: number
  /** The other stores of the chain, where deductions between stores are asked for. */
  chains?: { id: Id; nickname: string }[]
}

export interface DeductionQuery {
  is_third_consume?: Flag
  /** 1 this store took from another store's members, 2 another store took from this store's. */
  consume_type?: 1 | 2
  /** The other store; none stands for all. */
  third_store_id?: Id | null
}

export interface DeductionReports {
  kk: Report<DeductionFigures, Deduction>
}
