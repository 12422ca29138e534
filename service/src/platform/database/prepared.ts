import type { Tx } from './database'

interface Query<Rows> {
  execute(values: Record<string, unknown>): Promise<Rows>
}

/**
 * A query that every bill or call asks: its text is built, and the database plans it, once for each connection.
 * Whatever changes is a placeholder.
 */
export function prepared<Rows>(build: (tx: Tx) => Query<Rows>): (tx: Tx, values: Record<string, unknown>) => Promise<Rows> {
  const made = new WeakMap<object, Query<Rows>>()
  return (tx, values) => {
    const { client } = tx._.session as unknown as { client: object }
    const query = made.get(client) ?? build(tx)
    made.set(client, query)
    return query.execute(values)
  }
}
