// The clocks of rooms and hand cards.
import type { OrderClock } from '@velmora/contract/rooms/orders'
import { minute } from '@velmora/contract/time'
import type { Id } from '@velmora/contract/wire'
import { seconds } from '../platform/dates'
import type { room_order, StoredLine } from './schema'

type Clock = Pick<typeof room_order.$inferSelect, 'start_time' | 'suspend_time' | 'suspended'>

/** Seconds in use, without pauses. Moments count as whole seconds, as phones have them: else a bill could be a minute shorter than what was shown. */
export function secondsUsed({ start_time, suspend_time, suspended }: Clock, now: Date): number {
  const until = suspend_time && suspend_time < now ? suspend_time : now
  return Math.max(0, seconds(until) - seconds(start_time) - suspended)
}

/** How many minutes the items take: what different people do is done side by side. */
export function minutesOf(lines: StoredLine[], durations: Map<Id, number>): number {
  const busy = new Map<Id, number>()
  for (const { product_id, number, staffs } of lines) {
    const people = staffs.length ? staffs.map(({ staff_id }) => staff_id) : [0]
    for (const who of people) busy.set(who, (busy.get(who) ?? 0) + Math.ceil(number) * (durations.get(product_id) ?? 0))
  }
  return Math.max(0, ...busy.values())
}

/** Where it counts down, and when to remind. */
interface Rules {
  duration: number
  duration_type: number
  hour: number
  minute: number
}

/** `minutes` are those that the items take. */
export function clockOf(clock: Clock, { duration, duration_type, ...reminder }: Rules, minutes: number, now: Date): OrderClock {
  const start = seconds(clock.start_time)
  const paused = clock.suspended + (clock.suspend_time ? seconds(now) - seconds(clock.suspend_time) : 0)
  const due = start + minutes * 60
  const ahead = (reminder.hour * 60 + reminder.minute) * 60
  const countsDown = duration_type === 1
  return {
    start_time: start,
    end_time: due + paused,
    // Phones take earlier pauses off what is left, by which the end has moved already.
    finished_time: minutes ? due + 2 * clock.suspended : 0,
    suspend_time: seconds(clock.suspend_time),
    suspend_minute: clock.suspended / 60,
    pause_duration: clock.suspended,
    notify_time: !duration || !ahead || (countsDown && !minutes) ? 0 : paused + (countsDown ? due - ahead : start + ahead),
  }
}

/** Stops it, or lets it go on. */
export function pauseColumns({ suspend_time, suspended }: Clock, pause: boolean, now: Date) {
  if (pause) return { suspend_time: suspend_time ?? now }
  return { suspend_time: null, suspended: suspended + (suspend_time ? seconds(now) - seconds(suspend_time) : 0) }
}

export const afterMinutes = (from: Date, minutes: number) => new Date(from.getTime() + minutes * minute)
