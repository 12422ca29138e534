// The columns that tables of every area share.
import { sql } from 'drizzle-orm'
import { bigint, integer, numeric, timestamp } from 'drizzle-orm/pg-core'

/** Own ids start at 1001: lower ones are built in. */
export const id = () => bigint({ mode: 'number' }).primaryKey().generatedByDefaultAsIdentity({ startWith: 1001 })
/** The id of another row. */
export const ref = () => bigint({ mode: 'number' })
export const time = () => timestamp({ withTimezone: true })
export const createdAt = () => time().notNull().default(sql`now()`)
/** An amount; it arrives as text. */
export const money = () => numeric({ precision: 12, scale: 2 }).notNull().default('0')
export const count = () => integer().notNull().default(0)
export const flag = (start: 0 | 1 = 0) => integer().notNull().default(start)
