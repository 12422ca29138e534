import type { Call, Id, JsonText } from '../wire'
import type { Booked, Counted } from './checkouts'

export interface ExchangeCalls {
  '/users/exchange': Call<{ users_id: Id; products: JsonText<Counted[]> }, Booked>
}
