import { drizzle, type NodePgDatabase } from 'drizzle-orm/node-postgres'
import pg from 'pg'

// Counts and sums of counts are numbers; amounts stay text.
pg.types.setTypeParser(pg.types.builtins.INT8, Number)

export type Database = NodePgDatabase & { $client: pg.Pool; close(): Promise<void> }
/** What a transaction is asked; it has none within. */
export type Tx = Omit<Parameters<Parameters<NodePgDatabase['transaction']>[0]>[0], 'transaction'>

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
    const client = await db.$client.connect()
    try {
      start(client, 'begin')
      const result = await run(on(client))
      await client.query('commit')
      return result
    } catch (error) {
      await client.query('rollback').catch(() => {})
      if (tries === 5 || !again.has(databaseCode(error))) throw error
    } finally {
      client.release()
    }
  }
}

/** One transaction that cannot write. Nobody waits for its end either. */
export async function read<T>(db: Database, run: (tx: Tx) => Promise<T>): Promise<T> {
  const client = await db.$client.connect()
  const release = () => client.release()
  start(client, 'begin read only')
  try {
    return await run(on(client))
  } finally {
    void client.query('commit').then(release, release)
  }
}

/** For a single question, which needs no transaction around it. */
export const alone = (db: Database) => db as unknown as Tx

/** It travels with the first question: nobody waits for it. Where it fails the connection has, and the questions after it do too. */
const start = (client: pg.PoolClient, text: string) => void client.query(text).catch(() => {})

const desks = new WeakMap<pg.PoolClient, Tx>()

function on(client: pg.PoolClient): Tx {
  const desk = desks.get(client) ?? (drizzle(client) as unknown as Tx)
  desks.set(client, desk)
  return desk
}

/** PostgreSQL's code of an error, empty for other errors. */
export function databaseCode(error: unknown): string {
  const cause = (error as { cause?: { code?: unknown } }).cause ?? (error as { code?: unknown })
  return typeof cause.code === 'string' ? cause.code : ''
}
