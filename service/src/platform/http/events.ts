// The event stream of browsers. Services that share a database hear through it what their browsers are to be told.
import { PassThrough } from 'node:stream'
import type { Id } from '@velmora/contract/wire'
import { sql } from 'drizzle-orm'
import type { PoolClient } from 'pg'
import type { Database, Tx } from '../database/database'

const channel = 'browsers'

/** Tells the browsers of a store, once the transaction has been committed. */
export async function tellBrowsers(tx: Tx, store: Id, message: object) {
  await tx.execute(sql`select pg_notify(${channel}, ${JSON.stringify({ store, message })})`)
}

export function eventStreams(db: Database) {
  const streams = new Map<PassThrough, Id>()
  let listener: Promise<PoolClient> | undefined

  /** Ends all streams: browsers come again, and the next one has a new connection listen. */
  async function close() {
    const client = listener
    listener = undefined
    for (const stream of streams.keys()) stream.destroy()
    await client?.then(
      client => client.release(true),
      () => {},
    )
  }

  async function listen() {
    const client = await db.$client.connect()
    client.on('error', () => void close())
    client.on('notification', ({ payload }) => {
      const { store, message } = JSON.parse(payload!)
      for (const [stream, streamStore] of streams) if (streamStore === store) stream.write(`data: ${JSON.stringify(message)}\n\n`)
    })
    await client.query(`listen ${channel}`).catch(error => {
      client.release(true)
      throw error
    })
    return client
  }

  return {
    close,
    /** `mayStay` is asked now and then, and ends the stream by failing. */
    async open(store: Id, mayStay: () => Promise<unknown>) {
      await (listener ??= listen().catch(error => {
        listener = undefined
        throw error
      }))
      const stream = new PassThrough()
      streams.set(stream, store)
      // A comment line also keeps proxies from ending a silent connection.
      const keepAlive = () => void stream.write(':\n\n')
      const timer = setInterval(() => void mayStay().then(keepAlive, () => stream.destroy()), 25_000)
      stream.on('close', () => {
        clearInterval(timer)
        streams.delete(stream)
      })
      keepAlive()
      return stream
    },
  }
}
