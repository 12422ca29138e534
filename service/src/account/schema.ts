import { index, integer, pgTable, text, uniqueIndex } from 'drizzle-orm/pg-core'
import { ref, time } from '../platform/database/columns'
import { session } from '../platform/schema'

/** The code last sent to a phone for one purpose. */
export const sms_code = pgTable(
  'sms_code',
  { mobile: text().notNull(), event: text().notNull(), code_hash: text().notNull(), expires_at: time().notNull() },
  t => [uniqueIndex().on(t.mobile, t.event)],
)

/** Phones that get push messages, for as long as somebody is signed in on them. */
export const push_phone = pgTable(
  'push_phone',
  {
    jpush_id: text().primaryKey(),
    session: text()
      .notNull()
      .references(() => session.token_hash, { onDelete: 'cascade' }),
    store_id: ref().notNull(),
    /** Messages that have not been looked at. */
    badge: integer().notNull().default(0),
  },
  t => [uniqueIndex().on(t.session), index().on(t.store_id)],
)
