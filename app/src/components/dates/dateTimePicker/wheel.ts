// What a date wheel offers, and the texts that its dates travel as.
import { momentOf, type Moment } from '@/platform/time'

/** 1 day, 2 month, 3 year, 4 to the second, 5 a day of the lunar calendar, whose months have up to 30, 6 to the minute, 7 to the hour. */
export type DateMode = 1 | 2 | 3 | 4 | 5 | 6 | 7

const columnsOf = { 1: 3, 2: 2, 3: 1, 4: 6, 5: 3, 6: 5, 7: 4 }
const signs = ['年', '月', '日', '时', '分', '秒']
const lowest = [0, 1, 1, 0, 0, 0]

/** The moment that a text names; what it leaves out comes from another. */
export function readDate(text: string, otherwise: Moment = lowest): Moment {
  const parts = text.match(/\d+/g)?.map(Number) ?? []
  return otherwise.map((part, unit) => parts[unit] ?? part)
}

/** "2027-01-31", "2027-01", "2027", "2027-01-31 08:05:00" or "2027-01-31 08:05"; a whole hour is written to the second. */
export function writeDate(moment: Moment, mode: DateMode = 1): string {
  const [year, month, day, ...time] = moment.slice(0, columnsOf[mode]).map(part => String(part).padStart(2, '0'))
  if (mode === 7) time.push('00', '00')
  const date = [year, month, day].filter(Boolean).join('-')
  return time.length ? `${date} ${time.join(':')}` : date
}

export const today = (mode: DateMode = 1) => writeDate(momentOf(), mode)

/** From ten years back to ten years ahead. */
export const earliest = () => [momentOf()[0]! - 10, 1, 1, 0, 0, 0]
export const latest = () => [momentOf()[0]! + 10, 12, 31, 0, 0, 0]

const highest = ([year, month]: Moment, mode: DateMode) => [
  Infinity,
  12,
  mode === 5 ? 30 : new Date(Date.UTC(year!, month!, 0)).getUTCDate(),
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
