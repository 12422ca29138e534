import type { PagedList } from '@velmora/contract/wire'
import { desc, type SQL } from 'drizzle-orm'
import type { PgColumn, PgSelect, PgTable } from 'drizzle-orm/pg-core'
import type { Shop } from '../shop'

/** A query that has no condition yet, so that none is lost. */
interface Unconditional extends PromiseLike<unknown[]> {
  _: { dynamic: false }
  where: unknown
  $dynamic(): unknown
}

interface Options<Query> {
  /** Unless given, the newest come first. */
  order?: SQL[]
  /** What is known of each row, in place of all its columns. Whatever it joins must neither add rows nor drop any. */
  rows?: Query
}

/**
 * One page of a table's rows, those to which a condition applies, and how many there are in all.
 *
 *   pageOf(shop, product_unit, ownRows(shop, product_unit), { page, limit })
 */
export async function pageOf<Table extends PgTable & { id: PgColumn }, Query extends Unconditional = never>(
  { tx }: Pick<Shop, 'tx'>,
  table: Table,
  condition: SQL | undefined,
  { page = 1, limit = 30 }: { page?: number; limit?: number },
  { order = [desc(table.id)], rows }: Options<Query> = {},
): Promise<PagedList<[Query] extends [never] ? Table['$inferSelect'] : Awaited<Query>[number]>> {
  const query = (rows ?? tx.select().from(table as PgTable)).$dynamic() as PgSelect
  const list = await query
    .where(condition)
    .orderBy(...order)
    .limit(limit)
    .offset((page - 1) * limit)
  return { list: list as never, total: await tx.$count(table, condition), current_page: page }
}
