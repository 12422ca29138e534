// A large store, and what each frequent call costs beside the bare SQL that it needs.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { ApiResponse } from '@velmora/contract/wire'
import { sql } from 'drizzle-orm'
import pg from 'pg'
import { handlers } from '../areas'
import { connect, transact } from '../platform/database/database'
import { migrateDatabase } from '../platform/database/migrations'
import { openHttp, type Service } from '../platform/http/http'
import { hashPassword, samePassword, startSession } from '../platform/http/session'
import { connectOutside } from '../platform/outside'
import { admin, store } from '../platform/schema'
import { createDatabase, testServer } from '../platform/testing-server'
import { billFigures } from './bills'
import { fillStore } from './fill'

export interface Bench {
  call<T>(path: string, body?: object): Promise<T>
  /** One connection, for the bare statements. */
  bare: pg.Client
  /** The statement by which every call knows who makes it, and where. */
  enter(): Promise<unknown>
  store: number
}

export interface Figure {
  name: string
  ours(): Promise<unknown>
  bare(): Promise<unknown>
}

const median = (times: number[]) => times.sort((a, b) => a - b)[Math.floor(times.length / 2)]!

async function time(run: () => Promise<unknown>, times: number): Promise<number> {
  const taken = []
  for (let i = 0; i < times; i++) {
    const start = performance.now()
    await run()
    taken.push(performance.now() - start)
  }
  return median(taken)
}

const server = await testServer([])
await createDatabase(server, 'bench')
await migrateDatabase(server.url('bench'))
const db = connect(server.url('bench'))
const dataDir = mkdtempSync(join(tmpdir(), 'velmora-bench-'))
const service: Service = { db, outside: connectOutside('sandbox', db), dataDir, now: () => new Date() }
const http = openHttp(service, handlers)

const [shop] = await db.insert(store).values({ nickname: '大店', industry_id: 2, mobile: '13800000000' }).returning()
const { id } = shop!
const [who] = await db
  .insert(admin)
  .values({ store_id: id, username: 'bench', password_hash: await hashPassword('bench'), is_admin: 1 })
  .returning()
const token = await transact(db, tx => startSession(tx, who!.id, new Date()))
const bare = new pg.Client({ connectionString: server.url('bench') })
await bare.connect()

const bench: Bench = {
  store: id,
  bare,
  enter: () =>
    bare.query(
      'select * from session join admin on admin.id = session.admin_id join store on store.id = $1 where store.deleted_at is null limit 1',
      [id],
    ),
  async call<T>(path: string, body: object = {}) {
    const reply = await http.inject({
      method: 'POST',
      url: `/api${path}`,
      payload: body,
      headers: { apitoken: token, storeid: String(id) },
    })
    const { code, msg, data } = reply.json<ApiResponse<T>>()
    if (code < 0) throw new Error(`${path}: ${msg}`)
    return data
  },
}

let visits = 0
/** Each time from elsewhere: one place may not try that often. */
async function signIn() {
  const remoteAddress = `10.0.${visits >> 8}.${visits++ & 255}`
  const reply = await http.inject({
    method: 'POST',
    url: '/api/login/password',
    payload: { account: 'bench', password: 'bench' },
    remoteAddress,
  })
  if (reply.json<ApiResponse>().code !== 0) throw new Error(reply.body)
}

/** Both sides check the password, which is slow on purpose. */
async function bareSignIn() {
  const { rows } = await bare.query(`select * from admin join store on store.id = store_id where username = 'bench'`)
  await samePassword('bench', rows[0].password_hash)
  await bare.query('insert into session (token_hash, admin_id, seen_at) values ($1, $2, now())', [`bare ${visits++}`, who!.id])
}

console.log('Filling a store…')
const figures = [{ name: 'sign-in', ours: signIn, bare: bareSignIn }, ...(await fillStore(bench)), ...(await billFigures(bench))]
await db.execute(sql`vacuum analyze`)

// As in a service that has run for a while.
for (const { ours, bare } of figures) {
  await time(ours, 300)
  await time(bare, 50)
}

console.log(`${'call'.padEnd(28)}${'ours ms'.padStart(10)}${'bare ms'.padStart(10)}${'ratio'.padStart(8)}`)
for (const figure of figures) {
  // In turns, so that both meet the same machine.
  const rounds = []
  for (let round = 0; round < 5; round++) rounds.push([await time(figure.ours, 40), await time(figure.bare, 40)] as const)
  const [ours, plain] = [median(rounds.map(([a]) => a)), median(rounds.map(([, b]) => b))]
  console.log(
    `${figure.name.padEnd(28)}${ours.toFixed(2).padStart(10)}${plain.toFixed(2).padStart(10)}${(ours / plain).toFixed(2).padStart(8)}`,
  )
}
await http.close()
await db.close()
await bare.end()
rmSync(dataDir, { recursive: true })
server.stop()
