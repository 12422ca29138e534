import type { PagedList } from '@velmora/contract/wire'
import type { SQL } from 'drizzle-orm'
import type { PgSelect } from 'drizzle-orm/pg-core'

/** One page of a query's rows, in the given order, with the number of all of them. */
export async function pageOf<Q extends PgSelect>(
  rows: Q,
  total: number | PromiseLike<number>,
  order: SQL[],
  sent: { page?: number; limit?: number },
): Promise<PagedList<Awaited<Q>[number]>> {
  const { page = 1, limit = 30 } = sent
  const list = await rows
    .orderBy(...order)
    .limit(limit)
    .offset((page - 1) * limit)
  return { list: list as Awaited<Q>[number][], total: await total, current_page: page }
}
