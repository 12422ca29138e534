// Locks that outlast a transaction. They end with the process that holds them, however it ends.
import { setTimeout as sleep } from 'node:timers/promises'
import type { PoolClient } from 'pg'
import type { Database } from './database'

export type Locks = ReturnType<typeof openLocks>

export function openLocks(db: Database) {
  /** One connection holds all of them, so within this process the names are kept apart here. */
  let connection: Promise<PoolClient> | undefined
  const held = new Map<string, Promise<void>>()

  async function connect() {
    const client = await db.$client.connect()
    client.once('error', () => {
      if (!connection) return
      connection = undefined
      client.release(true)
    })
    return client
  }

  async function ask(action: 'try_advisory_lock' | 'advisory_unlock', name: string): Promise<boolean> {
    connection ??= connect().catch(error => {
      connection = undefined
      throw error
    })
    const { rows } = await (await connection).query(`select pg_${action}(hashtextextended($1, 0)) as done`, [name])
    return rows[0].done
  }

  return {
    /** Waits until nobody holds this name; call the answer to let go. */
    async take(name: string): Promise<() => void> {
      while (held.has(name)) await held.get(name)
      let endWait!: () => void
      held.set(name, new Promise(resolve => (endWait = resolve)))
      const release = () => {
        held.delete(name)
        endWait()
      }
      try {
        while (!(await ask('try_advisory_lock', name))) await sleep(100)
      } catch (error) {
        release()
        throw error
      }
      return () =>
        void ask('advisory_unlock', name)
          .catch(() => {})
          .then(release)
    },
    async close() {
      const last = connection
      connection = undefined
      ;(await last?.catch(() => undefined))?.release(true)
    },
  }
}
