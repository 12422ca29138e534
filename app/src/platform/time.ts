// Times as screens show and compare them: where the shop is and by its service's clock, whatever the phone's own say.
import { day, second } from '@velmora/contract/time'
import { storage } from '@/platform/storage'

const two = (n: number) => String(n).padStart(2, '0')

/** Year, month, day, hour, minute, second. */
export type Moment = number[]

/** Until the service has said otherwise, the phone's own are right. `ahead` is in ms. */
let clock = storage.get('clock') || { ahead: 0, zone: undefined }
let digits = digitsIn(clock.zone)

function digitsIn(timeZone: string | undefined) {
  const [year, rest] = ['numeric', '2-digit'] as const
  return new Intl.DateTimeFormat('en-US', {
    timeZone,
    hourCycle: 'h23',
    year,
    month: rest,
    day: rest,
    hour: rest,
    minute: rest,
    second: rest,
  })
}

/** Takes over what a reply says of the service's clock: it was written after the question, or the phone's clock is wrong. */
export function setClock(time: number, zone: string, askedAt: number) {
  const right = time > askedAt + clock.ahead - 5 * second && time < Date.now() + clock.ahead + 5 * second
  if (right && zone === clock.zone) return
  try {
    digits = digitsIn(zone)
  } catch {
    // An old phone may not know the zone: all else works there.
    return
  }
  clock = { ahead: right ? clock.ahead : time - askedAt, zone }
  storage.set('clock', clock)
}

/** In ms. */
export const now = () => Date.now() + clock.ahead

/** What clocks and calendars say in the shop. */
export function momentOf(time = now()): Moment {
  // A field that did not come must not take the screen with it.
  if (Number.isNaN(new Date(time).getTime())) return Array(6).fill(NaN)
  const [month, day, year, ...rest] = digits.format(time).match(/\d+/g)!.map(Number)
  return [year!, month!, day!, ...rest]
}

/** The moment at which clocks in the shop say this, in ms. */
export function timeOf([year = NaN, month = 1, day = 1, ...rest]: Moment): number {
  const wanted = Date.UTC(year, month - 1, day, ...rest)
  const ahead = (time: number) => {
    const [year, month, ...others] = momentOf(time)
    return Date.UTC(year!, month! - 1, ...others) - time
  }
  return wanted - ahead(wanted - ahead(wanted))
}

/**
 * What remains until a moment: "3天", "5小时", "12分钟", 0 when it has passed.
 * With less than three minutes left there is no value, which counts as passed too.
 */
export function intervalTime(target: number | string, from?: number, numeric?: number): number | string | undefined {
  const text = String(target).trim()
  const at = Number.isNaN(Number(text)) ? timeOf((text.match(/\d+/g) ?? []).map(Number)) / 1000 : Number(text)
  const left = at - (Number(from) || Math.floor(now() / 1000))
  if (left <= 0) return 0
  const days = Math.floor(left / (day / second))
  if (days) return numeric === 1 ? days : `${days}天`
  if (!(left >= 180)) return undefined
  if (numeric === 1) return 0
  return left < 3600 ? `${Math.floor(left / 60)}分钟` : `${Math.floor(left / 3600)}小时`
}

type Parts = [year: number, month: string, day: string, hours: string, minutes: string, seconds: string]

/** A moment in seconds or milliseconds as text, or as its parts. */
export function timestampToTime(time: number | string, format: 'str' | 'ymd' | 'ymdhm'): string
export function timestampToTime(time: number | string, format?: string): Parts
export function timestampToTime(time: number | string, format?: string): string | Parts {
  const whole = Math.trunc(Number(time))
  const [year, ...rest] = momentOf(whole < 90_000_000_000 ? whole * 1000 : whole)
  const [month, day, hours, minutes, seconds] = rest.map(two) as [string, string, string, string, string]
  if (format === 'ymd') return `${year}-${month}-${day}`
  if (format === 'ymdhm') return `${year}-${month}-${day} ${hours}:${minutes}`
  if (format === 'str') return `${year}-${month}-${day} ${hours}:${minutes}:${seconds}`
  return [year!, month, day, hours, minutes, seconds]
}

/** "2027年01月31日08时" */
export function hourText(time: number): string {
  const [year, month, day, hour] = timestampToTime(time)
  return `${year}年${month}月${day}日${hour}时`
}

/** Today's month and day, for date wheels. */
export function geDAtaymTime(): [string, string] {
  const [, month, day] = momentOf()
  return [two(month!), two(day!)]
}

/** The years that date wheels offer. */
export function geDAtay(): [number, number] {
  return [2010, momentOf()[0]!]
}
