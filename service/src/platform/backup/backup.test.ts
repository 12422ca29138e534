import { copyFileSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import fs from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { sql } from 'drizzle-orm'
import { afterAll, expect, test, vi } from 'vitest'
import { connect } from '../database/database'
import { makeTables, type Step } from '../database/migrations'
import { runJobs } from '../schedule'
import { upload } from '../schema'
import { copyDatabase, testShop } from '../testing'
import { writeBackup } from './backup'
import { backUp, forgottenBefore } from './daily'
import { restoreBackup } from './restore'

const shop = await testShop()
const { db, dataDir } = shop.service
const folder = mkdtempSync(join(tmpdir(), 'velmora-backup-'))
afterAll(() => rmSync(folder, { recursive: true }))
const url = db.$client.options.connectionString!
const place = (name: string) => {
  mkdirSync(join(folder, name))
  return join(folder, name)
}

/** Every row of every table. */
async function rowsOf(url: string) {
  const there = connect(url, 1)
  const { rows: tables } = await there.execute<{ name: string }>(
    sql`select tablename as name from pg_tables where schemaname = 'public' and tablename <> 'migration' order by tablename`,
  )
  const found: Record<string, unknown> = {}
  for (const { name } of tables) {
    const { rows } = await there.execute(
      sql`select md5(string_agg(row::text, '|' order by row::text)) as rows from ${sql.identifier(name)} row`,
    )
    found[name] = rows[0]!.rows
  }
  await there.close()
  return found
}

test('a backup brings back every row and picture, and new rows go on where the old ones ended', async () => {
  const name = '王芳\t"\\\n喜欢安静'
  const { users_id } = await shop.call('/users/post', { name: '王芳', remark: name })
  writeFileSync(join(dataDir, 'uploads/a1.png'), 'picture')
  await db.insert(upload).values({ name: 'a1.png', store_id: shop.store, admin_id: shop.id, bytes: 7 })
  const file = join(folder, 'full.backup')
  await writeBackup(url, file, dataDir)
  expect(statSync(file).mode & 0o777).toBe(0o600)

  const empty = await copyDatabase('template0')
  const home = place('full')
  expect(await restoreBackup(empty, home, file)).toBe(true)
  expect(await rowsOf(empty)).toEqual(await rowsOf(url))
  expect(readFileSync(join(home, 'uploads/a1.png'), 'utf8')).toBe('picture')
  const there = connect(empty, 1)
  const { rows } = await there.execute(sql`insert into users (store_id, name) values (${shop.store}, 'new') returning id`)
  expect(rows).toEqual([{ id: users_id + 1 }])
  await there.close()
  await expect(restoreBackup(empty, home, file)).rejects.toThrow('the database is not empty')

  const another = await copyDatabase('template0')
  const whole = readFileSync(file)
  const flipped = Buffer.from(whole)
  flipped[whole.length >> 1]! ^= 1
  const damaged = {
    cut: whole.subarray(0, -3000),
    flipped,
    unfinished: whole.subarray(0, -8),
    foreign: gzipSync('PK'.repeat(9)),
    empty: '',
  }
  for (const [name, content] of Object.entries(damaged)) {
    writeFileSync(join(folder, name), content)
    await expect(restoreBackup(another, home, join(folder, name)), name).rejects.toThrow(`${name} is damaged, or no backup`)
  }
  expect(await rowsOf(another)).toEqual({})
})

test('an older backup comes back under newer code', async () => {
  const { rows: steps } = await db.execute<Step & Record<string, unknown>>(sql`select name, digest from migration order by name`)
  const old = await copyDatabase('template0')
  await makeTables(old, steps.slice(0, 5))
  const then = connect(old, 1)
  await then.execute(sql`insert into store (nickname) values ('旧店')`)
  await then.close()
  const file = join(folder, 'old.backup')
  await writeBackup(old, file)
  const now = await copyDatabase('template0')
  expect(await restoreBackup(now, place('old'), file)).toBe(true)
  expect(Object.keys(await rowsOf(now))).toEqual(Object.keys(await rowsOf(url)))

  const unknown = connect(old, 1)
  await unknown.execute(sql`insert into migration values ('9999_later.sql', 'x')`)
  await unknown.close()
  await writeBackup(old, file)
  await expect(restoreBackup(await copyDatabase('template0'), place('later'), file)).rejects.toThrow('9999_later.sql')
})

test('one is made each day, and fourteen are kept, with the pictures that they show', async () => {
  for (let day = 1; day <= 16; day++) {
    shop.setTime(`2027-03-${String(day).padStart(2, '0')} 00:10`)
    await runJobs(shop.service, [backUp])
    // Another one was cut off by a kill.
    writeFileSync(join(dataDir, `backups/2027-03-${String(day).padStart(2, '0')}T12-00-00.backup.part`), '')
  }
  expect(await forgottenBefore(dataDir)).toEqual(new Date('2027-03-03 00:10'))
  const latest = '2027-03-16T00-10-00'
  // Its pictures stand beside its folder.
  for (const home of [place('daily'), dataDir]) {
    expect(await restoreBackup(await copyDatabase('template0'), home, join(dataDir, `backups/${latest}.backup`))).toBe(true)
    expect(readFileSync(join(home, 'uploads/a1.png'), 'utf8')).toBe('picture')
  }
  const moved = join(folder, 'moved.backup')
  copyFileSync(join(dataDir, `backups/${latest}.backup`), moved)
  expect(await restoreBackup(await copyDatabase('template0'), place('moved'), moved)).toBe(false)

  // The next one would take the room that sales need.
  const disk = await fs.statfs(dataDir)
  const nearlyFull = vi.spyOn(fs, 'statfs').mockResolvedValue({ ...disk, bavail: (64 * 2 ** 20) / disk.bsize })
  const log = vi.spyOn(console, 'error').mockReturnValue()
  shop.setTime('2027-03-17 00:10')
  await runJobs(shop.service, [backUp])
  expect(log.mock.calls).toEqual([[expect.stringMatching(/backup: the disk of .* has only 64 MB left/)]])
  expect(readdirSync(join(dataDir, 'backups')).filter(name => name > latest)).toEqual([`${latest}.backup`])
  nearlyFull.mockRestore()
  log.mockRestore()
})
