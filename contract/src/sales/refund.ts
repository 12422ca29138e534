import type { Call, Id, Money } from '../wire'

export interface Refunded {
  /** What the customer has to be given in cash, since the store has withdrawn what he had paid online. */
  cash_back: Money
  /** What he had repaid of the bill's debt: it is stored value now. */
  to_balance: Money
  /** Cash that goes out today, though today's figures of this store don't know of it: their cash is more than the till holds. */
  off_till: Money
}

export interface RefundCalls {
  '/log/refund': Call<{ id: Id }, Refunded>
}
