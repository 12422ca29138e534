import type { Call, Id, JsonText, Money } from '../wire'
import type { Booked } from './checkouts'
import type { PaymentLine } from './payment'

export interface RepaymentCalls {
  '/users/repayment': Call<{ users_id: Id; money: Money; remark?: string; payment_method?: JsonText<PaymentLine[]> }, Booked>
}
