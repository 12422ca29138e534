// The columns that tables of every area share.
import { sql } from 'drizzle-orm'
import { bigint, check, integer, numeric, text, timestamp, type PgColumn } from 'drizzle-orm/pg-core'

/** Own ids start at 1001: lower ones are built in. */
export const id = () => bigint({ mode: 'number' }).primaryKey().generatedByDefaultAsIdentity({ startWith: 1001 })
/** The id of another row. */
export const ref = () => bigint({ mode: 'number' })
export const time = () => timestamp({ withTimezone: true })
/** The store that a row belongs to; 0 for what is built in for all of them. */
export const storeId = () => ref().notNull()
export const createdAt = () =>
  time()
    .notNull()
    .default(sql`now()`)
/** An amount; it arrives as text. */
export const money = () => numeric({ precision: 12, scale: 2 }).notNull().default('0')
export const count = () => integer().notNull().default(0)
export const flag = (start: 0 | 1 = 0) => integer().notNull().default(start)
/** A figure that may have decimals and may fall below zero. */
export const quantity = () => numeric({ precision: 12, scale: 2 }).notNull().default('0')

/** What a printed code says beside an id, since anybody could guess the ids of others. */
export const secret = () =>
  text()
    .notNull()
    .default(sql`replace(gen_random_uuid()::text, '-', '')`)

/** The database itself refuses to let these figures fall below zero. */
export const neverNegative = (...columns: PgColumn[]) => check('never_negative', sql`least(${sql.join(columns, sql`, `)}) >= 0`)
