// When employees work and how they clock in, and what became of each day.
import type { AttendanceStatus } from '../codes'
import type { Call, Flag, Id, Maker } from '../wire'

export type Shift = 'morning' | 'middle' | 'evening'

/** Times are "HH:mm", and empty until they are set. `over_day`: the shift ends on the next day. */
export interface ShiftTimes extends Record<`${Shift}_${'start' | 'end'}`, string>, Record<`${Shift}_over_day`, Flag> {
  /** How many shifts a day has, less one. The only shift has the times of the morning. */
  shift: 0 | 1 | 2
}

/** The rules by which clock-ins are judged; whatever has not been set is empty. */
export interface AttendanceSetting extends ShiftTimes {
  /** 1: a picture taken in the shop is wanted too. */
  clock_in: Flag
  /** 1 off, 2 on. */
  enable: 1 | 2
  sign_address: string
  sign_longitude: string
  sign_latitude: string
  /** What is taken off for coming late and leaving early, each time, and for each day of absence. */
  late_penalty: string
  leave_penalty: string
  neglect_penalty: string
  /** From how many minutes on that counts as absence. */
  late_time: string
  leave_time: string
}

/** When, where and how employees clock in. What fines and absences go by is set elsewhere. */
export type ClockInRules = Omit<AttendanceSetting, `${string}_penalty` | 'late_time' | 'leave_time'>

/** As long as nobody has set them. */
export const noClockInRules: ClockInRules = {
  shift: 0,
  morning_start: '',
  morning_end: '',
  morning_over_day: 0,
  middle_start: '',
  middle_end: '',
  middle_over_day: 0,
  evening_start: '',
  evening_end: '',
  evening_over_day: 0,
  clock_in: 0,
  enable: 2,
  sign_address: '',
  sign_longitude: '',
  sign_latitude: '',
}

const shifts: Record<0 | 1 | 2, Shift[]> = { 0: ['morning'], 1: ['morning', 'evening'], 2: ['morning', 'middle', 'evening'] }
export const shiftsOf = ({ shift }: Pick<ShiftTimes, 'shift'>) => shifts[shift]

export const shiftNames: Record<Shift, string> = { morning: '早班', middle: '中班', evening: '晚班' }

export function dealDateToUnix(time: string): number {
  const [hours, minutes] = time.split(':').map(Number)
  return hours! * 3600 + minutes! * 60
}

/** Seconds from the start of a shift to its end; over midnight a minute is missing. */
function spanOf(rules: ShiftTimes, shift: Shift): number {
  const [start, end] = [dealDateToUnix(rules[`${shift}_start`]), dealDateToUnix(rules[`${shift}_end`])]
  return rules[`${shift}_over_day`] ? dealDateToUnix('23:59') - start + end : end - start
}

const shortest = 2 * 3600
const longest = 16 * 3600

/** What is wrong with the times of the shifts, empty when nothing is. */
export function shiftFault(rules: ShiftTimes): string {
  const name = (shift: Shift) => (rules.shift ? shiftNames[shift] : '')
  const used = shiftsOf(rules)
  const unset = used.find(shift => !rules[`${shift}_start`] || !rules[`${shift}_end`])
  if (unset) return `请选择${name(unset)}上下班时间`
  for (const shift of ['morning', 'evening', 'middle'] as const) {
    if (!used.includes(shift)) continue
    const span = spanOf(rules, shift)
    if (span > longest) return `${name(shift)}上下班时间不可超过16小时`
    const plain = shift === 'morning' && !rules.morning_over_day
    if (span < shortest) return `${plain ? '' : name(shift)}上下班时间不可低于2小时`
  }
  return ''
}

export interface AttendanceDay {
  id: Id
  /** Of the month. */
  day: number
  /** Unix seconds, 0 for none. */
  work_start: number
  work_end: number
  status_start: AttendanceStatus
  status_end: AttendanceStatus
  /** 1: absent all day. */
  kg: Flag
  /** Pictures taken in the shop. */
  clock_in_start: string[]
  clock_in_end: string[]
  remark: string
  /** Who corrected it, or gave leave. */
  admin: Maker | null
}

/** How often in a month somebody came late and left early, and his days of absence and of leave. */
export type AttendanceCounts = Record<'num1' | 'num2' | 'num3' | 'num4', number>

/** 1 the morning, 2 the afternoon. */
export type LeaveHalf = 1 | 2

export interface Leave {
  date_start: string
  date_end: string
  /** The half with which it begins, and that with which it ends. */
  type_start: LeaveHalf
  type_end: LeaveHalf
}

/** What keeps a leave from being one, empty when nothing does. Which day it is the service knows, not a phone on its travels. */
export function leaveFault({ date_start, date_end, type_start, type_end }: Leave, today = ''): string {
  if (!date_start) return '请选择开始时间'
  if (!date_end) return '请选择结束时间'
  if (date_end < today) return '结束时间不可小于当前时间'
  if (date_end < date_start) return '结束时间不可小于开始时间'
  if (date_start === date_end && type_start > type_end) return '请假时间不能少于半天'
  return ''
}

export interface AttendanceCalls {
  /** A month such as "2027-1". */
  '/staff/attendance': Call<{ staff_id: Id; date: string }, { list: AttendanceDay[] } & AttendanceCounts>
  '/staff/attendance/dealStatus': Call<{ id: Id; status_start: AttendanceStatus; status_end: AttendanceStatus; remark: string }>
  '/staff/attendance/staffLeave': Call<Leave & { staff_id: Id; remark: string }>
}
