import type { JsonText } from '../wire'
import { minutesOf } from './slots'

/** When and how a store can be booked. What was typed or chosen comes back as it was sent; empty stands for 0. */
export interface BookingSettings {
  /** "HH:mm" */
  work_start: string
  work_end: string
  /** Minutes of a slot. */
  interval: string
  /** Minutes, not hours, that a booking is made ahead at least. */
  latest_hours: string
  /** Days that it may be made ahead. */
  ahead_day: string
  /** "1": several services at once. */
  multi_product: string
  /** "1": customers may book for themselves. */
  consumer_subscribe: string
  /** "1": they pay a deposit then. */
  pay_type: string
  /** What a booking takes up: its slot, or with "1" the time that its services need. */
  time_slot_type: string
  /** How many customers one employee takes in one slot; empty for one. */
  max_num: string
  /** The labels of the slots that can be booked. */
  time_slot: JsonText<string[]>
  prohibit: string
}

const empty = (value: string | number) => value === ''

/** What is wrong with the settings, empty when nothing is. */
export function settingsFault(
  settings: Record<'interval' | 'latest_hours' | 'ahead_day', string | number> & Pick<BookingSettings, 'work_start' | 'work_end'>,
  ticked: string[],
): string {
  const { work_start, work_end, interval, latest_hours, ahead_day } = settings
  if (empty(interval)) return '请填写预约间隔时间'
  if (!(Number(interval) >= 5)) return '预约间隔时间不能小于5分钟'
  if (!work_start) return '请选择预约最早时间'
  if (!work_end) return '请选择预约最晚时间'
  if (minutesOf(work_end) <= minutesOf(work_start)) return '最晚时间不可小于等于最早时间'
  if (empty(latest_hours)) return '请输入最晚提前预约时间'
  if (!(Number(latest_hours) >= 0)) return '最晚提前预约时间不能小于0'
  if (!(Number(ahead_day) > 0)) return '提前预约时间不能小于0'
  return ticked.length ? '' : '最少选择一项可预约时间段'
}
