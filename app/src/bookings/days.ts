import { day } from '@velmora/contract/time'
import { writeDate } from '@/components/dates/dateTimePicker/wheel'
import { momentOf, now } from '@/platform/time'

/** So many days from today, as "2027-01-31". */
export const dayAhead = (days: number) => writeDate(momentOf(now() + days * day).slice(0, 3))

/** "周日" */
export const weekday = (date: string) => `周${'日一二三四五六'[new Date(`${date}T00:00:00Z`).getUTCDay()]}`

/** "01/31" */
export const monthDay = (date: string) => date.slice(5).replace('-', '/')
