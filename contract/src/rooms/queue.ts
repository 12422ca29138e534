// Whose turn it is. A technician is busy while he is on a running order, or has been chosen for a line that will soon be posted.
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
  /** Unix seconds: when he will be free, 0 while he is. */
  busy_time: number
}

export interface QueueCalls {
  /** `queue` 1 when somebody is to be picked. */
  '/staff/byJob': Call<{ queue?: 1 }, StaffQueueGroup[]>
  /** The new order of one job. */
  '/staff/sort': Call<{ staffs: JsonText<{ id: Id; sort_num: number }[]> }>
  /** Keeps somebody for as long as these items take. */
  '/staff/select': Call<{ staffs: JsonText<{ id: Id; products: { id: Id; num: number }[] }[]> }>
  '/staff/reset': Call<{ staff_id: Id }>
}
