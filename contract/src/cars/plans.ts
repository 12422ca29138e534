import type { Call, Flag, Id, PageQuery } from '../wire'

/** A car is to be serviced every so many days and kilometres. */
export interface MaintenancePlan {
  id: Id
  time: number
  mileage: number
  /** Whether to remind when the time is due. */
  notify: Flag
}

export interface MaintenancePlanCalls {
  /** All of them. */
  '/car/upkeep_tpl/list': Call<PageQuery, MaintenancePlan[]>
  '/car/upkeep_tpl/form': Call<{ id?: Id | ''; time: number; mileage: number; notify: Flag }, { id: Id }>
  '/car/upkeep_tpl/delete': Call<{ id: Id }>
}
