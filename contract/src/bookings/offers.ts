import type { StaffRow } from '../staff/staff'
import type { Call, Flag, Id, JsonText, Money } from '../wire'

export interface OfferCalls {
  '/product/subscribe': Call<{ ids: JsonText<Id[]> }>
  '/product/subscribe/del': Call<{ id: Id }>
  /** What customers pay in advance when they book for themselves. */
  '/subscribe/setDeposit': Call<{ products: JsonText<{ product_id: Id; deposit: Money }[]> }>

  /** Who can be booked for a service, or for all of several, joined by ",". */
  '/subscribe/staffs': Call<{ product_id?: string | Id }, StaffRow[]>
  '/staff/subscribe': Call<{ ids: JsonText<Id[]> }>
  '/staff/subscribe/del': Call<{ id: Id }>
  /** What he can be booked for: every service, or those joined by ",", which may be none. */
  '/staff/subscribeProduct': Call<{ staff_id: Id; subscribe_all_product: Flag; subscribe_product?: string }>
}
