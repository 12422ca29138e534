import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { sql } from 'drizzle-orm'
import { expect, test, vi } from 'vitest'
import { eventStreams } from '../http/events'
import { copyDatabase } from '../testing'
import { connect, read, transact, type Database } from './database'
import { openLocks } from './locks'
import { ownServer, startPostgres } from './postgres'

const breakOthers = (db: Database) =>
  db.execute(sql`select pg_terminate_backend(pid) from pg_stat_activity where datname = current_database() and pid <> pg_backend_pid()`)

test('a service outlives its connections, those in use too', async () => {
  const url = await copyDatabase()
  const db = connect(url, 1)
  const other = connect(url, 1)
  const oneQuery = () => transact(db, tx => tx.execute(sql`select 1`))
  for (let i = 0; i < 5; i++) {
    await oneQuery().catch(() => {})
    await breakOthers(other)
    await oneQuery().catch(() => {})
    await expect(transact(db, tx => tx.execute(sql`select pg_terminate_backend(pg_backend_pid())`))).rejects.toThrow()
  }
  expect((await oneQuery()).rowCount).toBe(1)
  await Promise.all([db.close(), other.close()])
})

test('what a service keeps connections for goes on after each break, and holds up nobody who ends it', async () => {
  const url = await copyDatabase()
  const [db, other] = [connect(url, 2), connect(url, 1)]
  const [locks, streams] = [openLocks(db), eventStreams(db)]
  const listen = () => streams.open(1, async () => {})
  const allGivenBack = () => expect.poll(() => db.$client.totalCount).toBe(0)
  for (let i = 0; i < 3; i++) {
    ;(await locks.take('post'))()
    const stream = await listen()
    await breakOthers(other)
    await allGivenBack()
    expect(stream.destroyed).toBe(true)
  }
  db.$client.once('acquire', client => client.query('select pg_terminate_backend(pg_backend_pid())').catch(() => {}))
  await expect(listen()).rejects.toThrow()
  await allGivenBack()

  await listen()
  await locks.take('post')
  await Promise.all([streams.close(), locks.close()])
  await Promise.all([db.close(), other.close()])
})

test('a transaction whose question failed is never taken for done; a question that comes often finds what has changed', async () => {
  const db = connect(await copyDatabase(), 1)
  await expect(transact(db, tx => tx.execute(sql`select ${1} / 0`).catch(() => {}))).rejects.toThrow('failed before')

  await db.execute(sql`create table purse (money numeric)`)
  const found = []
  for (let i = 0; i < 8; i++) {
    await transact(db, tx => tx.execute(sql`insert into purse values (${i})`))
    found.push((await read(db, tx => tx.execute(sql`select from purse where money <> ${-1}`))).rowCount)
  }
  expect(found).toEqual([1, 2, 3, 4, 5, 6, 7, 8])
  await expect(read(db, tx => tx.execute(sql`delete from purse where money >= ${0}`))).rejects.toThrow()
  await db.close()
})

test('a database that is killed while it starts is started again at once', async () => {
  const dir = mkdtempSync(join(tmpdir(), 'velmora-killed-'))
  chmodSync(dir, 0o711)
  const killer = setInterval(() => {
    const file = join(dir, 'database/postmaster.pid')
    const pid = existsSync(file) && parseInt(readFileSync(file, 'utf8'))
    if (!pid) return
    clearInterval(killer)
    process.kill(pid, 'SIGKILL')
  }, 1)
  await (await startPostgres(dir)).stop()
  rmSync(dir, { recursive: true })
})

test('who ends the database and its service at once leaves neither running', async () => {
  const dir = mkdtempSync(join(tmpdir(), 'velmora-ended-'))
  chmodSync(dir, 0o711)
  const log = vi.spyOn(console, 'error').mockReturnValue()
  const server = await ownServer(dir, 'test', () => {})
  const file = join(dir, 'database/postmaster.pid')
  process.kill(parseInt(readFileSync(file, 'utf8')), 'SIGINT')
  await expect.poll(() => String(log.mock.calls), { interval: 1 }).toContain('is started again')
  await server.stop()
  // One that was on its way would have come by now.
  await sleep(500)
  expect(existsSync(file)).toBe(false)
  log.mockRestore()
  rmSync(dir, { recursive: true })
})
