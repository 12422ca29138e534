// What the clock says of an employee's day.
import { AttendanceStatus } from '@velmora/contract/codes'
import { dealDateToUnix, shiftsOf, type AttendanceSetting } from '@velmora/contract/staff/attendance'
import { minute } from '@velmora/contract/time'

/** So long before and after both ends of a shift one can clock in. */
export const clockWindow = 120 * minute
/** Metres from the clock-in place. */
const reach = 100

const shiftOf = { 0: 'morning', 1: 'morning', 2: 'middle', 3: 'evening' } as const

/** From when to when somebody works on a day; without a shift of his own he has the first. */
export function shiftOn(day: string, rules: AttendanceSetting, work_type: 0 | 1 | 2 | 3): { start_at: Date; end_at: Date } | undefined {
  const used = shiftsOf(rules)
  const shift = used.includes(shiftOf[work_type]) ? shiftOf[work_type] : 'morning'
  const [start, end] = [rules[`${shift}_start`], rules[`${shift}_end`]]
  if (!start || !end) return
  const [year, month, date] = day.split('-').map(Number)
  const at = (time: string, later: number) => new Date(year!, month! - 1, date! + later, 0, dealDateToUnix(time) / 60)
  return { start_at: at(start, 0), end_at: at(end, rules[`${shift}_over_day`]) }
}

/** `minutes`: by how much somebody came late, or left early. */
export function judge(minutes: number, absentFrom: string): AttendanceStatus {
  if (minutes < 1) return AttendanceStatus.normal
  return Number(absentFrom) && minutes >= Number(absentFrom) ? AttendanceStatus.absent : AttendanceStatus.late
}

/** The minute of the shift's start is still in time, and that of its end no longer early. */
export const minutesLate = (now: Date, start: Date) => Math.floor((now.getTime() - start.getTime()) / minute)
export const minutesEarly = (now: Date, end: Date) => Math.ceil((end.getTime() - now.getTime()) / minute)

interface Place {
  longitude: number
  latitude: number
}

export function isThere(place: Place, rules: AttendanceSetting): boolean {
  const radians = (degrees: number) => (degrees * Math.PI) / 180
  const half = (a: number, b: number) => Math.sin(radians(a - b) / 2) ** 2
  const [longitude, latitude] = [Number(rules.sign_longitude), Number(rules.sign_latitude)]
  const chord =
    half(place.latitude, latitude) + Math.cos(radians(place.latitude)) * Math.cos(radians(latitude)) * half(place.longitude, longitude)
  return 2 * 6_371_000 * Math.asin(Math.sqrt(chord)) <= reach
}
