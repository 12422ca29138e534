import type { Call, Id, JsonText, Money, PageQuery, PagedList } from '../wire'

export const BookingStatus = {
  waiting: 1,
  arrived: 2,
  cancelled: 3,
  /** The time has passed, and nobody came. */
  missed: 4,
} as const
export type BookingStatus = (typeof BookingStatus)[keyof typeof BookingStatus]

/** A service and how many times it is booked. */
export interface BookedService {
  product_id: Id
  number: number
}

export interface BookingRecord {
  id: Id
  /** The member who booked. */
  user: { id: Id; avatar: string; name: string; mobile: string } | null
  /** Who will come. */
  people: string
  mobile: string
  products: (BookedService & { product: { name: string } })[]
  staffs: { staff_id: Id; staff: { name: string } }[]
  /** Text that is ready to be shown. */
  arrival_date: string
  created_at: string
  remark: string
  /** What the customer has paid in advance; it goes back to him with a cancellation. */
  deposit: Money
  status: BookingStatus
  /** Unix seconds, 0 for none. */
  real_arrival_time: number
  cancel_time: number
}

export interface BookingSlot {
  /** Its label. */
  time: string
  free: boolean
}

/** One employee's day. */
export interface BookingBoardColumn {
  name: string
  datetime: { time: string; subscribe: Pick<BookingRecord, 'id' | 'people'>[] }[]
}

export interface BookingPostBody {
  /** Of a booking that gets another time; all else of it stays. */
  id?: Id
  users_id?: Id
  people?: string
  mobile?: string
  /** The day, a blank, and the slot's start as its label writes it. */
  arrival_time: string
  products?: JsonText<BookedService[]>
  staffs?: JsonText<{ staff_id: Id }[]>
  remark?: string
}

export interface BookingCalls {
  /** How many are waited for, in all and today. */
  '/subscribe': Call<undefined, { subscribe: number; subscribe_today: number }>
  /** The bookings, of all days or one, or the board of a day. */
  '/subscribe/lists': Call<PageQuery & { type: 'list' | 'panel'; date?: string }, PagedList<BookingRecord> | BookingBoardColumn[]>
  /** One booking, or several ids joined by ",". */
  '/subscribe/info': Call<{ id: string | Id }, { subscribe: BookingRecord[] }>
  /** The slots of an employee's day, nothing when it cannot be booked. `id` is the booking that is to be moved there. */
  '/subscribe/get': Call<{ date: string; staff_id: Id; products?: JsonText<BookedService[]>; id?: Id }, BookingSlot[] | null>
  '/subscribe/post': Call<BookingPostBody>
  /** Notes that the customer has arrived (2), or cancels (3); a deposit goes back to him then. */
  '/subscribe/status': Call<{ id: Id; status: 2 | 3 }, { status: 2 | 3; deposit: Money }>
}
