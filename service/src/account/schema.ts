import { pgTable, text, uniqueIndex } from 'drizzle-orm/pg-core'
import { time } from '../platform/columns'

/** The code last sent to a phone for one purpose. */
export const sms_code = pgTable(
  'sms_code',
  { mobile: text().notNull(), event: text().notNull(), code_hash: text().notNull(), expires_at: time().notNull() },
  t => [uniqueIndex().on(t.mobile, t.event)],
)
