import type { ConsumptionRecordType } from '../codes'
import type { Flag, Id, Money } from '../wire'
import type { Report } from './report'

/** What was paid with one method. */
export interface PaymentRow {
  id: Id
  record_id: Id
  record: { type: ConsumptionRecordType; users_id: Id }
  user: { name: string; mobile: string } | null
  money: Money
  refund: Flag
  created_at: string
  uproduct: { uproduct: { product: { name: string; attr_name?: string }; use_number: number } }[]
  /** The card that was sold. */
  card: { card: { name: string } } | null
}

export interface PaymentReports {
  pay_method: Report<{ total: Money }, PaymentRow>
}
