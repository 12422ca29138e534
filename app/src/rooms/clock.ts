// What the floor says of the time of a room or a hand card.
import type { OrderClock } from '@velmora/contract/rooms/orders'
import type { Timing } from '@velmora/contract/rooms/places'
import { ref } from 'vue'
import { onHide, onShow, useTimers } from '@/platform/screen'
import { now } from '@/platform/time'

/** The time in ms, anew every so often while the screen is in front. */
export function useNow(every: number) {
  const time = ref(now())
  const timers = useTimers()
  const tick = () => (time.value = now())
  let timer: ReturnType<typeof setInterval> | undefined
  onShow(() => {
    tick()
    timers.stop(timer)
    timer = timers.every(every, tick)
  })
  onHide(() => timers.stop(timer))
  return time
}

type Place = Pick<Timing, 'duration' | 'duration_type'>
type Clock = Pick<OrderClock, 'start_time' | 'finished_time' | 'suspend_time' | 'suspend_minute'>

/** While it is paused its text stands still. */
const until = ({ suspend_time }: Clock, time: number) => suspend_time || Math.floor(time / 1000)
/** Whole seconds, however they are written. */
const paused = ({ suspend_minute }: Clock) => Math.round((suspend_minute || 0) * 60)
const secondsOpen = (clock: Clock, time: number) => until(clock, time) - clock.start_time - paused(clock)

/** Where nobody knows how long the items take, there is no end to count down to. */
export const countsDown = ({ duration, duration_type }: Place, { finished_time }: Pick<Clock, 'finished_time'>) =>
  duration_type === 1 && duration !== 0 && finished_time !== 0

export function getRoomTime(place: Place, clock: Clock, time = now()): string {
  return countsDown(place, clock) ? getRemainingTime(clock, time) : getRemainingTimekai(clock, time)
}

export function getRemainingTime(clock: Clock, time = now()): string {
  const left = clock.finished_time - until(clock, time) - paused(clock)
  if (left <= 0) return '剩余0分钟'
  const hours = Math.floor(left / 3600)
  const minutes = `${Math.floor((left % 3600) / 60)}分钟`
  return hours ? `余${hours}小时${minutes}` : `余${minutes}`
}

export function getRemainingTimekai(clock: Clock, time = now()): string {
  return secondsOpen(clock, time) < 0 ? '开台0分钟' : `开台${hoursOpen(clock, time)}`
}

/** Days count as hours. */
export function hoursOpen(clock: Clock, time = now()): string {
  const minutes = Math.max(0, Math.floor(secondsOpen(clock, time) / 60))
  return `${Math.floor(minutes / 60)}小时${minutes % 60}分钟`
}

/** Whether the staff should have looked after it by now. */
export const gettimefinished = ({ notify_time }: Pick<OrderClock, 'notify_time'>, time = now()) =>
  notify_time !== 0 && notify_time < time / 1000

/** Whole minutes since it was opened, pauses left out. */
export const minutesOpen = (clock: Clock, time: number) => `${Math.max(0, Math.floor(secondsOpen(clock, time) / 60))}分钟`
