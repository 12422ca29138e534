import type { Call, Flag, Id, Money } from '../wire'

export interface Refunded {
  /** What the customer has to be given in cash, since the store has withdrawn what he had paid online. */
  cash_back: Money
  /** What goes back to him by itself, since he had paid it online. */
  online: Money
  /** What he had repaid of the bill's debt: it is stored value now. */
  to_balance: Money
  /** Cash that goes out today, though today's figures of this store don't know of it: their cash is more than the till holds. */
  off_till: Money
  /** What he had paid in advance: his next bill takes it off, unless it goes back to him with its own. */
  deposit: Money
  /** What he had spent came back to a card that has ended meanwhile: until that is prolonged, he cannot spend it again. */
  is_expire: Flag
}

export interface RefundCalls {
  '/log/refund': Call<{ id: Id }, Refunded>
}
