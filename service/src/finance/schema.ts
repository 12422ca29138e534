import { date, index, pgTable, text } from 'drizzle-orm/pg-core'
import { createdAt, flag, id, money, neverNegative, ref, storeId, time } from '../platform/database/columns'
import { staff } from '../staff/schema'

/** What a store spends money on. */
export const expend_project = pgTable(
  'expend_project',
  { id: id(), store_id: storeId(), name: text().notNull(), created_at: createdAt(), deleted_at: time() },
  t => [index().on(t.store_id)],
)

export const expend = pgTable(
  'expend',
  {
    id: id(),
    store_id: storeId(),
    project_id: ref().references(() => expend_project.id),
    /** How it was paid. */
    pay_id: ref(),
    staff_id: ref().references(() => staff.id),
    money: money(),
    /** The day on which it counts, whenever it was written down. */
    time_date: date().notNull(),
    is_cost: flag(1),
    remark: text().notNull().default(''),
    images: text().notNull().default(''),
    created_at: createdAt(),
    deleted_at: time(),
  },
  t => [index().on(t.store_id, t.time_date, t.id), neverNegative(t.money)],
)
