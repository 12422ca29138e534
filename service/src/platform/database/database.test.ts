import { sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { copyDatabase } from '../testing'
import { connect, transact } from './database'

test('a service outlives its connections, those in use too', async () => {
  const url = await copyDatabase()
  const db = connect(url, 1)
  const other = connect(url, 1)
  const one = () => transact(db, tx => tx.execute(sql`select 1`))
  for (let i = 0; i < 5; i++) {
    await one().catch(() => {})
    await other.execute(
      sql`select pg_terminate_backend(pid) from pg_stat_activity where datname = current_database() and pid <> pg_backend_pid()`,
    )
    await one().catch(() => {})
    await expect(transact(db, tx => tx.execute(sql`select pg_terminate_backend(pg_backend_pid())`))).rejects.toThrow()
  }
  expect((await one()).rowCount).toBe(1)
  await Promise.all([db.close(), other.close()])
})
