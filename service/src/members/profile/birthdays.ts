// Birthdays by the solar and by the lunar calendar.
import { and, eq, inArray, or, sql, type SQL } from 'drizzle-orm'
import { dateText } from '../../platform/dates'
import { users } from '../schema'

const lunarCalendar = new Intl.DateTimeFormat('en-u-ca-chinese', { month: 'numeric', day: 'numeric' })

/** The month is followed by letters in a leap month. */
function lunarDate(date: Date): { month: string; day: number } {
  const parts = lunarCalendar.formatToParts(date)
  const partOf = (type: string) => parts.find(part => part.type === type)!.value
  return { month: partOf('month'), day: Number(partOf('day')) }
}

const daysFrom = (date: Date, count: number) => new Date(date.getFullYear(), date.getMonth(), date.getDate() + count, 12)

/** Every MM-DD that is celebrated on a day; one that this year lacks, the day before. */
export function celebrated(date: Date): { solar: string[]; lunar: string[] } {
  const tomorrow = daysFrom(date, 1)
  const solar = dateText(date).slice(5)
  const { month, day } = lunarDate(date)
  const last = day === 29 && lunarDate(tomorrow).day === 1
  // Whoever was born in a leap month celebrates in the ordinary one before it.
  const days = Number.isNaN(Number(month)) ? [] : last ? [29, 30] : [day]
  return {
    solar: solar === '02-28' && tomorrow.getMonth() === 2 ? [solar, '02-29'] : [solar],
    lunar: days.map(day => [month, day].map(n => String(n).padStart(2, '0')).join('-')),
  }
}

/** Those whose birthday is on one of so many days from the first on. */
export function bornWithin(first: Date, count: number): SQL {
  const days = Array.from({ length: count }, (_, i) => celebrated(daysFrom(first, i)))
  const born = sql`substr(${users.birthday}, 6)`
  return or(
    and(
      eq(users.birthday_type, 0),
      inArray(
        born,
        days.flatMap(day => day.solar),
      ),
    ),
    and(
      eq(users.birthday_type, 1),
      inArray(
        born,
        days.flatMap(day => day.lunar),
      ),
    ),
  )!
}
