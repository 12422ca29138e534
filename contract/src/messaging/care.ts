// What the service writes to members by itself, where a store wants it.
import type { Call } from '../wire'
import type { MassSmsStatus } from './batches'

/** As the screen shows it. Whoever gets it reads the names in place of what stands in brackets. */
export const birthdayGreeting =
  '尊贵的（店铺名）会员（会员名），今天是您的生日，（店铺名）携全体员工祝您生日快乐，愿所有的欢乐和喜悦不断涌向您的窗前！'

export interface BirthdayCare {
  /** When it goes out on the day itself; empty until it has been chosen. */
  hour: string
  minute: string
  /** 1 on, 2 off. */
  status: 1 | 2
  advance_content: string
  /** Kept as they were sent. */
  content: string
  advance: string
  advance_hour: string
  advance_minute: string
}

export interface ReturnVisit {
  /** How long after the bill. */
  day: number
  hour: number
  minute: number
  content: string
  /** 1 on, 2 off. */
  status: 1 | 2
  /** Whether its text may go out, and why not. */
  review: MassSmsStatus
  reason: string
}

export interface CareCalls {
  /** `data` is null until it has been saved. */
  '/birthday/care/get': Call<undefined, { data: BirthdayCare | null }>
  '/birthday/care/set': Call<{ hour: string | number; minute: string | number } & Partial<Omit<BirthdayCare, 'hour' | 'minute'>>>
  '/return/visit/get': Call<undefined, { data: ReturnVisit | null }>
  /** Empty texts stand for 0. */
  '/return/visit/set': Call<{ day: number | string; hour: number | string; minute: number | string; content: string; status: 1 | 2 }>
}
