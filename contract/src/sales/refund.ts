import type { Call, Id, Money } from '../wire'

export interface RefundCalls {
  /** `cash_back`: what the customer has to be given in cash, since the store has withdrawn what he had paid online. */
  '/log/refund': Call<{ id: Id }, { cash_back: Money }>
}
