import { jsonb, pgTable, text } from 'drizzle-orm/pg-core'
import { createdAt, id, money } from '../columns'

export const sandbox_message = pgTable('sandbox_message', {
  id: id(),
  kind: text().notNull(),
  to: text().notNull(),
  text: text().notNull(),
  code: text().notNull(),
  extras: jsonb(),
  created_at: createdAt(),
})

export const sandbox_charge = pgTable('sandbox_charge', {
  id: text().primaryKey(),
  amount: money(),
  status: text().$type<'waiting' | 'paid' | 'refused' | 'returned'>().notNull(),
  created_at: createdAt(),
})

export const sandbox_review = pgTable('sandbox_review', {
  id: text().primaryKey(),
  kind: text().notNull(),
  text: text().notNull(),
  status: text().$type<'waiting' | 'approved' | 'refused'>().notNull(),
  created_at: createdAt(),
})
