import { and, eq, isNotNull } from 'drizzle-orm'
import type { Shop } from '../platform/shop'
import { stock } from './schema'

/** How many goods the store has too little of. */
export const lowStock = ({ tx, store }: Shop) => tx.$count(stock, and(eq(stock.store_id, store), isNotNull(stock.warned_at)))
