import type { StaffRow } from '@velmora/contract/staff/staff'

/** The shifts that an employee can have, by how many the store has less one. */
export const shiftChoices: Record<number, Record<number, string>> = {
  0: {},
  1: { 1: '早班', 3: '晚班' },
  2: { 1: '早班', 2: '中班', 3: '晚班' },
}

/** What a list says of an employee. One who is left over from another shift system keeps his shift's name. */
export function clockInLabel({ is_attendance, work_type }: Pick<StaffRow, 'is_attendance' | 'work_type'>, shift = 0): string {
  if (is_attendance !== 1) return '无需打卡'
  return (work_type === 1 ? shiftChoices[shift] : shiftChoices[2])?.[work_type] ?? '需打卡'
}
