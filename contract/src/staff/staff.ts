import type { Call, Flag, Id, Money, PageQuery, PagedList, WholeList } from '../wire'
import type { JobRecord, OldRates } from './jobs'

/** What lists and pickers show of an employee. */
export interface StaffRow {
  id: Id
  name: string
  avatar: string
  mobile: string
  job_id: Id | null
  job: Pick<JobRecord, 'id' | 'name'> | null
  job_number: string
  /** Whether customers may book him. */
  is_subscribe: Flag
  /** Whether he clocks in, and for which shift: 1 early or only, 2 middle, 3 evening, 0 any. */
  is_attendance: Flag
  work_type: 0 | 1 | 2 | 3
  /** His own account, once he has scanned his code; empty before. */
  openid: string
}

/** What he can be booked for. */
export interface BookableStaff extends StaffRow {
  /** 1: every service that can be booked at all. */
  subscribe_all_product: Flag
  /** Otherwise these. */
  staff_product: { product_id: Id }[]
}

export interface StaffRecord extends StaffRow, OldRates {
  /** 1 a man, 2 a woman, 0 not said. */
  gender: 0 | 1 | 2
  salary: Money | null
  entry_date: string | null
  birthday_date: string | null
  id_back: string
  id_front: string
  synopsis: string
  remarks: string
  alone_commission: 1 | 2
  /** What was wrong with his attendance this month, empty when nothing was. */
  attendance: string
}

/** An employee as he is saved: what is not sent stays as it is. */
export interface StaffForm extends Partial<Omit<StaffRecord, 'job' | 'entry_date' | 'birthday_date' | 'openid' | 'attendance'>> {
  entry_time?: string | null
  birthday?: string | null
}

export interface EmployeeCalls {
  '/staff': Call<PageQuery & { is_subscribe?: Flag }, PagedList<BookableStaff>>
  '/staff/all': Call<undefined, WholeList<StaffRow>>
  /** Whoever has no right to the staff reads no more of him than lists show. */
  '/staff/info': Call<{ id: Id }, { staff: StaffRow & Partial<StaffRecord> & Pick<StaffRecord, 'attendance'> }>
  /** The picture of the code with which he clocks in. */
  '/staff/qrcode': Call<{ id: Id }, { url: string }>
  '/staff/post': Call<StaffForm>
  /** Answers the names of the accounts by which he signed in: they are disabled. */
  '/staff/del': Call<{ id: Id }, { disabled: string[] }>
}
