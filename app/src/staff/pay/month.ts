import { momentOf } from '@/platform/time'

/** The month that is to be paid: the one before, in January the first of the year. */
export function CurentTime(): string {
  const [year, month] = momentOf()
  return `${year}-${String(month! - 1 || 1).padStart(2, '0')}`
}
