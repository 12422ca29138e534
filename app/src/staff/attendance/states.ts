// What became of a working day, as the attendance record says it and lets it be corrected.
import { AttendanceStatus } from '@velmora/contract/codes'
import type { AttendanceDay, LeaveHalf } from '@velmora/contract/staff/attendance'
import { daysBetween } from '@velmora/contract/time'

const { waiting, normal, late, leave, absent } = AttendanceStatus

/** Clocking in, or out. */
export type Side = 'start' | 'end'

const names: Record<AttendanceStatus, string> = { 0: '待打卡', 1: '正常', 2: '迟到', 3: '请假', 4: '旷工' }
export const stateName = (status: AttendanceStatus, side: Side) => (status === late && side === 'end' ? '早退' : (names[status] ?? ''))

/** As the day shows it: who was absent all day was so on both sides. */
export const shownState = (day: AttendanceDay, side: Side): AttendanceStatus => (day.kg ? absent : day[`status_${side}`])

/** What each state can be corrected to. */
export const corrections: Record<AttendanceStatus, AttendanceStatus[]> = {
  0: [leave],
  1: [],
  2: [normal, leave, absent],
  3: [waiting, normal, late, leave, absent],
  4: [normal, late, leave],
}

interface Halves {
  date_start: string
  date_end: string
  type_start: LeaveHalf
  type_end: LeaveHalf
}

/** How many days a leave takes, in halves; nothing while a date is missing. */
export function leaveDays({ date_start, date_end, type_start, type_end }: Halves): number | undefined {
  if (!date_start || !date_end) return
  const days = Math.abs(daysBetween(date_start, date_end))
  return days + 1 - (type_start === 2 ? 0.5 : 0) - (type_end === 1 ? 0.5 : 0)
}
