// Whose turn it is. A technician is busy until his own services on a running order are over, or while he is kept for a line that will soon
// be posted. For a line of `order_id`, whoever is busy with that very order can be chosen, too.
import type { Call, Id, JsonText } from '../wire'

export interface StaffQueueGroup {
  /** The job. */
  name: string
  staffs: QueuedStaff[]
}

export interface QueuedStaff {
  id: Id
  name: string
  avatar: string
  gender: number
  job_id: Id | null
  job_number: string
  mobile: string
  status: number
  /** Unix seconds: when he will be free, 0 while he is. It has come already where nobody can say: he is busy until the order ends. */
  busy_time: number
}

export interface QueueCalls {
  /** `queue` 1 when somebody is to be picked. */
  '/staff/byJob': Call<{ queue?: 1; order_id?: Id }, StaffQueueGroup[]>
  /** The new order of one job. */
  '/staff/sort': Call<{ staffs: JsonText<{ id: Id; sort_num: number }[]> }>
  /** Keeps somebody for as long as these items take. */
  '/staff/select': Call<{ staffs: JsonText<{ id: Id; products: { id: Id; num: number }[] }[]>; order_id?: Id }>
  '/staff/reset': Call<{ staff_id: Id }>
}
