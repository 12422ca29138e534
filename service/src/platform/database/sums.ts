import type { Money } from '@velmora/contract/wire'
import { sql, type SQL, type SQLWrapper } from 'drizzle-orm'

/** The sum of an amount over all rows, or over those for which this holds; "0.00" without any. */
export const sumOf = (amount: SQLWrapper, condition?: SQL) =>
  sql<Money>`round(coalesce(sum(${amount})${condition && sql` filter (where ${condition})`}, 0), 2)`
