// A shop of its own for every test file: a fresh database, a clock that tests move, and the real calls.
import { randomBytes } from 'node:crypto'
import { appendFileSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Calls, Data, Sent } from '@velmora/contract'
import { menuTree, type Right } from '@velmora/contract/rights'
import type { ApiResponse, Id } from '@velmora/contract/wire'
import { desc, eq, sql } from 'drizzle-orm'
import type { PgTable } from 'drizzle-orm/pg-core'
import { afterAll, expect, inject, vi } from 'vitest'
import { acts, handlers, hooks, routes } from '../areas'
import { forgetCounts } from '../members/profile/list'
import { lockStore } from './chain'
import { connect, transact, type Database, type Tx } from './database/database'
import { openHttp, type Service } from './http/http'
import { startSession } from './http/session'
import { openShop } from './open-shop'
import { connectOutside } from './outside/connect'
import { followPayments } from './outside/in-app'
import { returnPayments } from './outside/payments'
import { payment, sandbox_charge } from './outside/schema'
import { admin, store } from './schema'
import type { Shop, SignedIn } from './shop'

declare module 'vitest' {
  interface ProvidedContext {
    /** A connection text with DATABASE in place of the database's name. */
    postgres: string
  }
}

export const template = 'velmora_template'

/** A database of one's own, made like another: an empty one with all tables unless another is named. */
export async function copyDatabase(like = template): Promise<string> {
  const url = (name: string) => inject('postgres').replace('DATABASE', name)
  const name = `test_${randomBytes(6).toString('hex')}`
  const server = connect(url('postgres'), 1)
  await server.execute(sql.raw(`create database ${name} template ${like} strategy file_copy`))
  await server.close()
  return url(name)
}

export interface TestUser {
  id: Id
  token: string
  store: Id
  /** The whole reply of a call. */
  reply<P extends keyof Calls>(path: P, sent?: Sent<P>, headers?: Record<string, string>): Promise<ApiResponse<Data<P>>>
  /** The data of a call that must succeed. */
  call<P extends keyof Calls>(path: P, sent?: Sent<P>, headers?: Record<string, string>): Promise<Data<P>>
}

export interface TestShop extends TestUser {
  service: Service
  http: ReturnType<typeof openHttp>
  /** An operator who holds these rights only. */
  operator(...rights: Right[]): Promise<TestUser>
  /** The administrator in another store: a new one of this chain, or of somebody else. */
  branch(): Promise<TestUser>
  stranger(): Promise<TestUser>
  /** Runs an area's own function as the administrator, in one transaction. */
  inside<T>(run: (shop: SignedIn) => Promise<T>): Promise<T>
  /** Begins these calls while the store is locked: all of them wait before the first goes on. */
  atOnce<T>(...calls: (() => Promise<T>)[]): Promise<T[]>
  /** The same while nobody can write to this table, though all can read it. */
  atOnceIn<T>(table: PgTable, ...calls: (() => Promise<T>)[]): Promise<T[]>
  /** Until so many calls wait for what another one has locked. */
  waiting(calls: number): Promise<void>
  /** Asks the sandbox, or plays somebody outside, as testers do on its page. */
  sandbox<T>(path: string, sent?: object): Promise<T>
  /** A customer pays what he has ordered last. */
  payLastOrder(): Promise<void>
  /** Another minute has passed: what no notice told is asked for, and money goes back. */
  followPayments(): Promise<void>
  setTime(time: string): void
}

const shapes = new Set<string>()
/** One reply of each shape is held to the contract once all tests have run: `scripts/replies.mjs`. */
function keepReply(path: string, data: unknown) {
  const { REPLIES } = process.env
  const shape = path + JSON.stringify(data, (_, value) => (typeof value === 'object' ? value : typeof value))
  if (!REPLIES || shapes.has(shape)) return
  shapes.add(shape)
  appendFileSync(join(REPLIES, String(process.pid)), `${path}\t${JSON.stringify(data)}\n`)
}

export async function testShop(connectOthers = (db: Database) => connectOutside('sandbox', db)): Promise<TestShop> {
  // Other test files have run in this process, each with a store of the same id.
  forgetCounts()
  const db = connect(await copyDatabase())
  const dataDir = mkdtempSync(join(tmpdir(), 'velmora-'))
  let time: Date | undefined
  const service: Service = {
    db,
    dataDir,
    hooks: { ...hooks },
    outside: connectOthers(db),
    deskKey: 'test',
    now: () => time ?? new Date(),
  }
  const http = openHttp(service, handlers, acts, routes)
  await http.ready()
  afterAll(async () => {
    await http.close()
    await db.close()
    rmSync(dataDir, { recursive: true, force: true })
  })

  const addStore = async (parent_id: Id | null = null) =>
    (await db.insert(store).values({ nickname: '测试店', parent_id, industry_id: 2, mobile: '13800000000' }).returning())[0]!.id

  const user = async (store_id: Id, rights?: Right[]): Promise<TestUser> => {
    const menus = menuTree
      .flatMap(group => group.children!)
      .filter(item => rights?.includes(item.route as Right))
      .map(item => String(item.id))
    const [made] = await db
      .insert(admin)
      .values({ store_id, username: randomBytes(6).toString('hex'), name: '测试', password_hash: '', is_admin: rights ? 0 : 1, menus })
      .returning()
    return signedInAs(made!.id, await transact(db, tx => startSession(tx, made!.id, service.now())), store_id)
  }

  const signedInAs = (id: Id, token: string, store_id: Id): TestUser => {
    const reply = async (path: string, sent: object = {}, headers: Record<string, string> = {}) => {
      const get = path.startsWith('GET ')
      const answer = await http.inject({
        method: get ? 'GET' : 'POST',
        url: `/api${get ? path.slice(4) : path}`,
        ...(get ? { query: sent as Record<string, string> } : { payload: sent }),
        headers: { apitoken: token, storeid: String(store_id), ...headers },
      })
      const said = answer.json()
      if (said.code === 0) keepReply(path, said.data)
      return said
    }
    return {
      id,
      token,
      store: store_id,
      reply: reply as TestUser['reply'],
      call: (async (path: string, sent?: object, headers?: Record<string, string>) => {
        const { code, msg, data } = await reply(path, sent, headers)
        if (code !== 0) throw new Error(`${path}: ${code} ${msg}`)
        return data
      }) as TestUser['call'],
    }
  }

  const waiting = async (calls: number) => {
    const locked = sql`select count(*)::int as count from pg_stat_activity where datname = current_database() and wait_event_type = 'Lock'`
    const count = async () => (await db.execute(locked)).rows[0]!.count
    await expect.poll(count, { message: 'calls that wait for a lock' }).toBe(calls)
  }

  const whileLocked = async <T>(lock: (tx: Tx) => Promise<unknown>, calls: (() => Promise<T>)[]) => {
    const replies = await transact(db, async tx => {
      await lock(tx)
      const begun = calls.map(call => call())
      await waiting(calls.length)
      return begun
    })
    return Promise.all(replies)
  }

  const sandbox: TestShop['sandbox'] = async (path, sent) => {
    const headers = { 'sandbox-key': service.deskKey }
    return (await http.inject({ method: sent ? 'POST' : 'GET', url: `/sandbox/${path}`, payload: sent, headers })).json()
  }

  const home = await user(await addStore())
  return {
    ...home,
    service,
    http,
    operator: (...rights) => user(home.store, rights),
    branch: async () => signedInAs(home.id, home.token, await addStore(home.store)),
    stranger: async () => user(await addStore()),
    async inside(run) {
      let after: Parameters<Shop['after']>[0][] = []
      const result = await transact(db, async tx => {
        after = []
        const shop: SignedIn = {
          ...openShop(service, home.store, tx, then => void after.push(then)),
          admin: { id: home.id, store_id: home.store, name: '测试', is_admin: 1, staff_id: null },
        }
        return run(shop)
      })
      await Promise.all(after.map(then => then(db)))
      return result
    },
    atOnce: (...calls) => whileLocked(tx => lockStore(tx, home.store), calls),
    atOnceIn: (table, ...calls) => whileLocked(tx => tx.execute(sql`lock table ${table} in exclusive mode`), calls),
    waiting,
    sandbox,
    async payLastOrder() {
      const [last] = await db.select({ id: payment.id }).from(payment).orderBy(desc(payment.id)).limit(1)
      // The provider hears of an order once that is written.
      await vi.waitFor(async () => expect(await db.$count(sandbox_charge, eq(sandbox_charge.id, last!.id))).toBe(1), 10_000)
      await sandbox(`charge/${last!.id}`, { status: 'paid' })
    },
    async followPayments() {
      await followPayments.run(service)
      await returnPayments.run(service)
    },
    setTime: text => void (time = new Date(text)),
  }
}
