import { index, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import { product } from '../items/schema'
import { createdAt, id, quantity, ref, storeId, time } from '../platform/database/columns'
import { admin } from '../platform/schema'

/** What a store has of its goods. */
export const stock = pgTable(
  'stock',
  {
    store_id: storeId(),
    product_id: ref()
      .notNull()
      .references(() => product.id),
    stock: quantity(),
    /** Since when there is too little of it. */
    warned_at: time(),
  },
  t => [primaryKey({ columns: [t.store_id, t.product_id] })],
)

/** Every change of the stock; rows are only ever added. */
export const stock_movement = pgTable(
  'stock_movement',
  {
    id: id(),
    store_id: storeId(),
    product_id: ref()
      .notNull()
      .references(() => product.id),
    admin_id: ref().references(() => admin.id),
    num: quantity(),
    after: quantity(),
    type_name: text().notNull(),
    /** The kind of document, and its id. */
    source: text().notNull(),
    source_id: ref().notNull(),
    created_at: createdAt(),
  },
  t => [index().on(t.store_id, t.product_id, t.id), index().on(t.source, t.source_id)],
)
