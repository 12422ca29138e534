import { sql } from 'drizzle-orm'
import { drizzle, type NodePgDatabase } from 'drizzle-orm/node-postgres'
import pg from 'pg'
import { logError } from '../log'
import { frugal } from './frugal'

// Counts and sums of counts are numbers; amounts stay text.
pg.types.setTypeParser(pg.types.builtins.INT8, Number)

export type Database = NodePgDatabase & {
  $client: pg.Pool
  /** Connections that cannot write: what is asked there needs no transaction around it. */
  reading: NodePgDatabase & { $client: pg.Pool }
  close(): Promise<void>
}
/** The queries of one transaction, which cannot begin another. */
export type Tx = Omit<Parameters<Parameters<NodePgDatabase['transaction']>[0]>[0], 'transaction'>

/** Opens so many connections that write, and one more that only read, once they are needed: seven services share one server. */
export function connect(url: string, size = 6): Database {
  const open = (max: number, extraOptions = '') => {
    const pool = new pg.Pool({
      connectionString: url,
      max,
      connectionTimeoutMillis: 10_000,
      // A new connection takes longer than a query.
      idleTimeoutMillis: 600_000,
      // Queries that are asked together are sent together.
      pipeline: true,
      options: `-c timezone=${process.env.TZ ?? 'Asia/Shanghai'}${extraOptions}`,
    })
    // A connection that breaks is replaced by the next query; the queries that it carried fail by themselves.
    pool.on('error', () => {})
    pool.on('connect', client => {
      client.on('error', () => {})
      frugal(client)
    })
    return pool
  }
  const writing = open(size)
  const reading = open(size + 1, ' -c default_transaction_read_only=on')
  return Object.assign(drizzle(writing), {
    reading: drizzle(reading),
    close: async () => void (await Promise.all([writing.end(), reading.end()])),
  })
}

const retryCodes = new Set(['40001', '40P01'])

/** One transaction, run again after a deadlock. */
export async function transact<T>(db: Database, run: (tx: Tx) => Promise<T>): Promise<T> {
  for (let tries = 1; ; tries++) {
    const client = await db.$client.connect()
    try {
      sendFirst(client, 'begin')
      const result = await run(txOn(client))
      const { command } = await client.query('commit')
      // A query failed, and whoever had sent it went on.
      if (command === 'ROLLBACK') throw new Error('the transaction had failed before its end')
      return result
    } catch (error) {
      await client.query('rollback').catch(() => {})
      if (tries === 5 || !retryCodes.has(databaseCode(error))) throw error
    } finally {
      client.release()
    }
  }
}

/** What is done once a transaction has been committed. */
type Then = (db: Database) => Promise<unknown>

/** One transaction, and then what it asked for meanwhile. */
export async function transactThen<T>(
  db: Database,
  task: string,
  run: (tx: Tx, after: (then: Then) => void) => Promise<T>,
  open: typeof transact = transact,
): Promise<T> {
  let afterwards: Then[] = []
  const result = await open(db, tx => {
    afterwards = []
    return run(tx, then => void afterwards.push(then))
  })
  for (const then of afterwards) then(db).catch(error => logError(`after ${task}`, error))
  return result
}

/**
 * Runs a part of a transaction that may fail: then only its own changes are undone, the log says why, and the transaction goes on.
 * Only a deadlock makes all of it run again.
 */
export async function inSavepoint<Shop extends { tx: Tx; after(then: Then): void }>(
  shop: Shop,
  task: string,
  run: (shop: Shop) => Promise<unknown>,
) {
  const afterwards: Then[] = []
  await shop.tx.execute(sql`savepoint aside`)
  try {
    await run({ ...shop, after: then => void afterwards.push(then) })
    await shop.tx.execute(sql`release savepoint aside`)
  } catch (error) {
    if (retryCodes.has(databaseCode(error))) throw error
    // Nested savepoints have the same name: this one must go before the outer one can be undone.
    await shop.tx.execute(sql`rollback to savepoint aside`)
    await shop.tx.execute(sql`release savepoint aside`)
    logError(task, error)
    return
  }
  afterwards.forEach(then => shop.after(then))
}

/** Runs on a connection that cannot write. */
export async function read<T>(db: Database, run: (tx: Tx) => Promise<T>): Promise<T> {
  const client = await db.reading.$client.connect()
  try {
    return await run(txOn(client))
  } finally {
    client.release()
  }
}

/** For a single question that only reads. */
export const singleRead = (db: Database) => db.reading as unknown as Tx

/** Sent with the first query, without waiting. If it fails, the connection is broken, and the queries after it fail too. */
const sendFirst = (client: pg.PoolClient, text: string) => void client.query(text).catch(() => {})

const txByClient = new WeakMap<pg.PoolClient, Tx>()

function txOn(client: pg.PoolClient): Tx {
  const tx = txByClient.get(client) ?? (drizzle(client) as unknown as Tx)
  txByClient.set(client, tx)
  return tx
}

/** PostgreSQL's code of an error, empty for other errors. */
export function databaseCode(error: unknown): string {
  const cause = (error as { cause?: { code?: unknown } }).cause ?? (error as { code?: unknown })
  return typeof cause.code === 'string' ? cause.code : ''
}
