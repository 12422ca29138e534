import { drizzle, type NodePgDatabase } from 'drizzle-orm/node-postgres'
import pg from 'pg'

// Counts and sums of counts are numbers; amounts stay text.
pg.types.setTypeParser(pg.types.builtins.INT8, Number)

export type Database = NodePgDatabase & { $client: pg.Pool; close(): Promise<void> }
export type Tx = Parameters<Parameters<NodePgDatabase['transaction']>[0]>[0]

export function connect(url: string, size = 20): Database {
  const pool = new pg.Pool({
    connectionString: url,
    max: size,
    connectionTimeoutMillis: 10_000,
    // Questions asked together travel together.
    pipeline: true,
    options: `-c timezone=${process.env.TZ ?? 'Asia/Shanghai'}`,
  })
  // A connection that breaks is replaced by the next query; the queries that it carried fail by themselves.
  pool.on('error', () => {})
  pool.on('connect', client => void client.on('error', () => {}))
  return Object.assign(drizzle(pool), { close: () => pool.end() })
}

const again = new Set(['40001', '40P01'])

/** One transaction, run again after a deadlock. */
export async function transact<T>(db: Database, run: (tx: Tx) => Promise<T>): Promise<T> {
  for (let tries = 1; ; tries++) {
    // The pool's own transactions never give a connection back that breaks before they begin.
    const client = await db.$client.connect()
    try {
      return await drizzle(client).transaction(run)
    } catch (error) {
      if (tries === 5 || !again.has(databaseCode(error))) throw error
    } finally {
      client.release()
    }
  }
}

/** One transaction that cannot write. Its beginning and its end travel along with the questions: nobody waits for them. */
export async function read<T>(db: Database, run: (tx: Tx) => Promise<T>): Promise<T> {
  const client = await db.$client.connect()
  const release = () => client.release()
  void client.query('begin read only').catch(() => {})
  try {
    return await run(drizzle(client) as unknown as Tx)
  } finally {
    void client.query('commit').then(release, release)
  }
}

/** PostgreSQL's code of an error, empty for other errors. */
export function databaseCode(error: unknown): string {
  const cause = (error as { cause?: { code?: unknown } }).cause ?? (error as { code?: unknown })
  return typeof cause.code === 'string' ? cause.code : ''
}
