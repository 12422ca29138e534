import { index, pgTable, text } from 'drizzle-orm/pg-core'
import { count, createdAt, flag, id, money, ref } from '../platform/database/columns'

/** The supply mall, in which the stores themselves buy. */
export const supply_category = pgTable('supply_category', { id: id(), name: text().notNull(), sort: count() })

export const supply_goods = pgTable(
  'supply_goods',
  {
    id: id(),
    category_id: ref()
      .notNull()
      .references(() => supply_category.id),
    /** Found by it, as by the name. */
    code: text().notNull().default(''),
    name: text().notNull(),
    title: text().notNull().default(''),
    image: text().notNull(),
    price: money(),
    /** Whether it is for sale. */
    shop_on: flag(1),
    sort: count(),
    created_at: createdAt(),
  },
  t => [index().on(t.category_id, t.sort, t.id)],
)
