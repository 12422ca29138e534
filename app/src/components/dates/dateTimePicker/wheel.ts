// What a date wheel offers, and the texts that its dates travel as.
import { momentOf, type Moment } from '@/platform/time'

/** The smallest unit that is chosen. */
export const DateMode = {
  day: 1,
  month: 2,
  year: 3,
  second: 4,
  /** Months of the lunar calendar have up to 30 days. */
  lunarDay: 5,
  minute: 6,
  hour: 7,
} as const
export type DateMode = (typeof DateMode)[keyof typeof DateMode]

const columnsOf: Record<DateMode, number> = {
  [DateMode.year]: 1,
  [DateMode.month]: 2,
  [DateMode.day]: 3,
  [DateMode.lunarDay]: 3,
  [DateMode.hour]: 4,
  [DateMode.minute]: 5,
  [DateMode.second]: 6,
}
const signs = ['年', '月', '日', '时', '分', '秒']
const lowest = [0, 1, 1, 0, 0, 0]

/** The moment that a text names; what it leaves out comes from another. */
export function readDate(text: string, otherwise: Moment = lowest): Moment {
  const parts = text.match(/\d+/g)?.map(Number) ?? []
  return otherwise.map((part, unit) => parts[unit] ?? part)
}

/** "2027-01-31", "2027-01", "2027", "2027-01-31 08:05:00" or "2027-01-31 08:05"; a whole hour is written to the second. */
export function writeDate(moment: Moment, mode: DateMode = DateMode.day): string {
  const [year, month, day, ...time] = moment.slice(0, columnsOf[mode]).map(part => String(part).padStart(2, '0'))
  if (mode === DateMode.hour) time.push('00', '00')
  const date = [year, month, day].filter(Boolean).join('-')
  return time.length ? `${date} ${time.join(':')}` : date
}

export const today = (mode: DateMode = DateMode.day) => writeDate(momentOf(), mode)

/** Where the end of something that begins then is looked for: what goes on until a date goes on all that day. */
export const endOfDay = (date: string) => `${(date || today()).slice(0, 10)} 23:59:59`

/** From ten years back to ten years ahead. */
export const earliest = () => [momentOf()[0]! - 10, 1, 1, 0, 0, 0]
export const latest = () => [momentOf()[0]! + 10, 12, 31, 0, 0, 0]

const highest = ([year, month]: Moment, mode: DateMode) => [
  Infinity,
  12,
  mode === DateMode.lunarDay ? 30 : new Date(Date.UTC(year!, month!, 0)).getUTCDate(),
  23,
  59,
  59,
]

/** The first and the last value of a unit, given the larger units that are selected. */
function bounds(selected: Moment, mode: DateMode, unit: number, min: Moment, max: Moment): [number, number] {
  const atEdge = (edge: Moment) => selected.slice(0, unit).every((part, larger) => part === edge[larger])
  return [atEdge(min) ? min[unit]! : lowest[unit]!, atEdge(max) ? max[unit]! : highest(selected, mode)[unit]!]
}

/** The selection with whatever its larger units rule out moved to the nearest value: 31 January turns into 28 February. */
export function nearestValid(selected: Moment, mode: DateMode, min: Moment, max: Moment): Moment {
  const moment = [...selected]
  for (const unit of moment.keys()) {
    const [first, last] = bounds(moment, mode, unit, min, max)
    moment[unit] = Math.min(Math.max(moment[unit]!, first), last)
  }
  return moment
}

/** The columns of the wheel as they stand for a selection. */
export function wheelColumns(selected: Moment, mode: DateMode, min: Moment, max: Moment) {
  return signs.slice(0, columnsOf[mode]).map((sign, unit) => {
    const [first, last] = bounds(selected, mode, unit, min, max)
    return Array.from({ length: last - first + 1 }, (_, index) => ({ value: first + index, text: `${first + index}${sign}` }))
  })
}
