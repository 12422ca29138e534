import { z } from 'zod'
import type { Period } from '../platform/period'

/** A month as "2027-01"; phones leave out the zero at times. */
export const month = z
  .string()
  .regex(/^20\d\d-(0?[1-9]|1[0-2])$/, '月份有误')
  .transform(text => text.replace(/-(\d)$/, '-0$1'))

export function monthPeriod(month: string): Period {
  const [year, number] = month.split('-').map(Number)
  return { from: new Date(year!, number! - 1, 1), to: new Date(year!, number!, 1) }
}
