import { sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { copyDatabase } from '../testing'
import { connect, read, transact } from './database'

test('a service outlives its connections, those in use too', async () => {
  const url = await copyDatabase()
  const db = connect(url, 1)
  const other = connect(url, 1)
  const oneQuery = () => transact(db, tx => tx.execute(sql`select 1`))
  for (let i = 0; i < 5; i++) {
    await oneQuery().catch(() => {})
    await other.execute(
      sql`select pg_terminate_backend(pid) from pg_stat_activity where datname = current_database() and pid <> pg_backend_pid()`,
    )
    await oneQuery().catch(() => {})
    await expect(transact(db, tx => tx.execute(sql`select pg_terminate_backend(pg_backend_pid())`))).rejects.toThrow()
  }
  expect((await oneQuery()).rowCount).toBe(1)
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
