import type { ReminderKind } from '@velmora/contract/members/reminders'

const names: Partial<Record<ReminderKind, string>> = {
  1: '定期回访',
  2: '周期提醒',
  3: '生日提醒',
  4: '保险到期',
  6: '保养提醒',
  8: '车辆交强险',
  9: '车辆商业险',
  10: '车辆年检',
}

export const reminderName = (type: ReminderKind): string => names[type] ?? '周期提醒'
