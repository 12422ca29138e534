import type { CardKind } from '../codes'
import type { Call, Flag, Id, PageQuery, PagedList } from '../wire'
import type { MemberRecord } from './profile'

/** 1 return visit, 2 next service, 3 birthday, 4 insurance, 6 maintenance, 8 compulsory and 9 commercial insurance of a vehicle, 10 its inspection. */
export type ReminderKind = 1 | 2 | 3 | 4 | 6 | 8 | 9 | 10

/** What there is to remind of one member, by kind. */
export interface MemberReminderRow {
  users: Pick<MemberRecord, 'id' | 'avatar' | 'name' | 'mobile'>
  type: ReminderKind
  count: number
  dissipate_date: string
  remark: string
}

export interface MemberReminder {
  id: Id
  type: ReminderKind
  product: { name: string } | null
  /** In Unix seconds. */
  users: { birthday: number; insure_expire: number }
  /** Whose insurance or inspection ends, or whose maintenance is due, and when; without a date the one that had the service. */
  car: { license: string; end: string } | null
  card: { card_type: CardKind } | null
  card_name: string
  warning_time: number
}

export interface ReminderCalls {
  '/users/warning/count': Call<undefined, { count: number }>
  /** `status` 0 to be done, 1 done. */
  '/users/warning/list1': Call<PageQuery & { status?: Flag }, PagedList<MemberReminderRow>>
  '/users/warning/list2': Call<PageQuery & { users_id: Id }, PagedList<MemberReminder>>
  '/users/warning/clear': Call<{ id: Id; remark?: string; type?: number }>
  '/users/warning/clearAll': Call
}
