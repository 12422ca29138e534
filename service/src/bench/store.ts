// A service with a large store, asked as the app asks it, and beside it a bare connection.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { ApiResponse, Id } from '@velmora/contract/wire'
import pg from 'pg'
import { handlers, hooks } from '../areas'
import { connect, transact } from '../platform/database/database'
import { migrateDatabase } from '../platform/database/migrations'
import { openHttp } from '../platform/http/http'
import { hashPassword, startSession } from '../platform/http/session'
import { connectOutside } from '../platform/outside/connect'
import { admin, store } from '../platform/schema'

/** The last evening of a month: the home screen adds up two whole ones. */
export const now = new Date(2026, 11, 31, 18)
export const cashiers = 8
export const password = 'bench'

export type Bench = Awaited<ReturnType<typeof openStore>>

export async function openStore(url: string) {
  await migrateDatabase(url)
  const db = connect(url)
  let asked = 0
  for (const pool of [db.$client, db.reading.$client])
    pool.on('connect', client => {
      const query = client.query.bind(client) as (...question: unknown[]) => unknown
      client.query = ((...question: unknown[]) => {
        asked++
        return query(...question)
      }) as typeof client.query
    })
  const dataDir = mkdtempSync(join(tmpdir(), 'velmora-bench-'))
  const http = openHttp({ db, outside: connectOutside('sandbox', db), dataDir, now: () => now, hooks }, handlers)
  const bare = new pg.Client({ connectionString: url, pipeline: true })
  await bare.connect()

  const [shop] = await db.insert(store).values({ nickname: '大店', industry_id: 2, mobile: '13800000000' }).returning()
  const { id } = shop!
  const password_hash = await hashPassword(password)
  const people = Array.from({ length: cashiers }, (_, i) => ({ store_id: id, username: `cashier${i}`, password_hash, is_admin: 1 }))
  const admins = await db.insert(admin).values(people).returning()
  const tokens = await Promise.all(admins.map(one => transact(db, tx => startSession(tx, one.id, now))))

  const ask = async <Row extends object>(text: string, values: unknown[] = []): Promise<Row[]> => (await bare.query<Row>(text, values)).rows

  let posts = 0
  return {
    db,
    http,
    store: id,
    ask,
    /** How many statements the service has sent so far. */
    asked: () => asked,
    async call<T>(path: string, body: object = {}, cashier = 0): Promise<T> {
      const headers = { apitoken: tokens[cashier]!, storeid: String(id), 'request-key': `${id}-${posts++}` }
      const reply = await http.inject({ method: 'POST', url: `/api${path}`, payload: body, headers })
      const { code, msg, data } = reply.json<ApiResponse<T>>()
      if (code < 0) throw new Error(`${path}: ${msg}`)
      return data
    },
    async close() {
      await http.close()
      await db.close()
      await bare.end()
      rmSync(dataDir, { recursive: true })
    },
  }
}

export const idsOf = async ({ ask, store }: Bench, table: 'users' | 'product', limit: number): Promise<Id[]> =>
  (await ask<{ id: Id }>(`select id::int from ${table} where store_id = $1 order by id limit ${limit}`, [store])).map(({ id }) => id)
