// Fills an empty database from a backup, and the folders of the pictures. An older backup comes back under newer code.
import { createWriteStream, existsSync, mkdirSync, readdirSync, realpathSync } from 'node:fs'
import { cp } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import pg from 'pg'
import { from } from 'pg-copy-streams'
import { makeTables, migrateDatabase } from '../database/migrations'
import { folderKey } from '../http/uploads'
import { checkArchive, readArchive, textOf, type Entry } from './archive'
import { copyTarget, folders, type Contents, type Table } from './backup'

/** Answers whether all pictures are there, too. */
export async function restoreBackup(url: string, dataDir: string, file: string): Promise<boolean> {
  await checkArchive(file)
  const client = new pg.Client({ connectionString: url })
  client.on('error', () => {})
  await client.connect()
  const { rowCount } = await client.query(`select from pg_tables where schemaname = 'public' limit 1`)
  try {
    if (rowCount) throw new Error('the database is not empty. If a restore into it was broken off, drop it and create it anew')
    for (const folder in folders) mkdirSync(join(dataDir, folder), { recursive: true, mode: 0o700 })
    await fill(client, url, dataDir, file).catch(async error => {
      // Nothing was there before.
      await client.query('rollback; drop schema public cascade; create schema public')
      throw error
    })
    await client.query('delete from settings where store_id = 0 and key = $1', [folderKey])
    // The steps since then correct the old rows, too.
    await migrateDatabase(url)
    await copyPictures(dataDir, file)
    return await hasPictures(client, dataDir)
  } finally {
    await client.end()
  }
}

async function fill(client: pg.Client, url: string, dataDir: string, file: string) {
  let tables: Table[] = []
  let foreignKeys: { table: string; name: string; rule: string }[] = []
  const restoreEntry: Record<string, (content: Entry['content'], what: string) => Promise<unknown>> = {
    async contents(content) {
      const { steps, ...found } = JSON.parse(await textOf(content)) as Contents
      tables = found.tables
      await makeTables(url, steps)
      await client.query('begin')
      // Rows come table by table, whatever names what.
      foreignKeys = (
        await client.query(`
          select conrelid::regclass::text as table, conname as name, pg_get_constraintdef(oid) as rule
          from pg_constraint where contype = 'f' and connamespace = 'public'::regnamespace`)
      ).rows
      for (const { table, name } of foreignKeys) await client.query(`alter table ${table} drop constraint "${name}"`)
      for (const { name } of tables) await client.query(`truncate "${name}"`)
    },
    table: (content, name) =>
      pipeline(Readable.from(content), client.query(from(`copy ${copyTarget(tables.find(table => table.name === name)!)} from stdin`))),
    async sequences(content) {
      const sequences = JSON.parse(await textOf(content)) as { name: string; value: string }[]
      for (const { name, value } of sequences) await client.query('select setval($1::regclass, $2)', [`"${name}"`, value])
      for (const { table, name, rule } of foreignKeys) await client.query(`alter table ${table} add constraint "${name}" ${rule}`)
      await client.query('commit')
    },
    async picture(content, name) {
      const [folder, picture] = name.split('/')
      if (!Object.hasOwn(folders, folder!) || !/^\w+\.\w+$/.test(picture!)) return
      await pipeline(Readable.from(content), createWriteStream(join(dataDir, folder!, picture!), { mode: 0o600 }))
    },
  }
  for await (const { name, content } of readArchive(file)) {
    const [kind, what = ''] = name.split(' ')
    await restoreEntry[kind!]!(content, what)
  }
}

/** The backups that the service makes itself hold no pictures: those stand beside their folder. */
async function copyPictures(dataDir: string, file: string) {
  if (basename(dirname(file)) !== 'backups') return
  const formerDataDir = dirname(dirname(file))
  // After the loss of a database elsewhere, or with all folders brought along, they are in place.
  if (realpathSync(formerDataDir) === realpathSync(dataDir)) return
  const pictureFolders = Object.keys(folders).filter(folder => existsSync(join(formerDataDir, folder)))
  for (const folder of pictureFolders) await cp(join(formerDataDir, folder), join(dataDir, folder), { recursive: true })
}

/** Whether no row names a picture that is missing. */
async function hasPictures(client: pg.Client, dataDir: string): Promise<boolean> {
  for (const [folder, table] of Object.entries(folders)) {
    const { rowCount } = await client.query(`select from ${table} where name <> all($1) limit 1`, [readdirSync(join(dataDir, folder))])
    if (rowCount) return false
  }
  return true
}
