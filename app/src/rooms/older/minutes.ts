import { now } from '@/platform/time'

/** Whole minutes until the items of an order are done. The last one counts as none. */
export function minutesLeft(end_time: number, time = now()): number {
  const seconds = end_time - Math.floor(time / 1000)
  return seconds <= 60 ? 0 : Math.round(seconds / 60)
}
