// What the time in a room, at a table or with a hand card costs. Rooms and hand cards have rules of their own.
import type { Call, Flag, Id, Money, PageQuery, PagedList } from '../wire'

export interface BillingRule {
  id: Id
  name: string
  /** The length of a unit, and its price. */
  minutes: number
  price: Money
  /** 1: a part of a unit is charged by the minute. Else one longer than `add_minutes` counts as a unit. */
  unit_minute: Flag
  add_minutes: number
}

type List = Call<PageQuery, PagedList<BillingRule>>
/** Adds a rule when `id` is empty. */
type Form = Call<Omit<BillingRule, 'id'> & { id?: Id | '' }>

export interface RuleCalls {
  '/room/priceConfig/list': List
  '/room/priceConfig/form': Form
  '/room/priceConfig/delete': Call<{ id: Id }>
  '/room/handcard/priceConfig/list': List
  '/room/handcard/priceConfig/form': Form
  '/room/handcard/priceConfig/delete': Call<{ id: Id }>
}
