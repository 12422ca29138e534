// Brings the tables up to date. Each step is a file that runs once, whichever others a database has run: branches that were merged may bring earlier names.
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { sql } from 'drizzle-orm'
import { builtIn } from '../../built-in'
import { projectDir } from '../config'
import { connect, type Database } from './database'

const folder = join(projectDir, 'service/migrations')

/** The first that lets an ordinary role leave out reference checks. */
const oldestServer = 15

/** A step that a database has run. */
export interface Step {
  name: string
  digest: string
}

/** Services that start together take turns. */
export async function migrateDatabase(url: string) {
  const db = connect(url, 1)
  try {
    await db.execute(sql`select pg_advisory_lock(2)`)
    await migrate(db)
    await builtIn(db)
  } finally {
    await db.close()
  }
}

/** Makes the tables as another database had them, which had run these steps. */
export async function makeTables(url: string, steps: Step[]) {
  const db = connect(url, 1)
  try {
    await migrate(db, steps)
  } finally {
    await db.close()
  }
}

async function migrate(db: Database, onlyThese?: Step[]) {
  await checkVersion(db)
  await db.execute(
    sql`create table if not exists migration (name text primary key, digest text not null, applied_at timestamptz not null default now())`,
  )
  const steps = readdirSync(folder)
    .filter(name => name.endsWith('.sql'))
    .sort()
    .map(name => {
      const text = readFileSync(join(folder, name), 'utf8')
      return { name, text, digest: createHash('sha256').update(text).digest('hex') }
    })
  await adopt(db, steps[0]!)
  const { rows } = await db.execute<Step & Record<string, unknown>>(sql`select name, digest from migration`)
  const ran = [...rows, ...(onlyThese ?? [])]
  const unknownStep = ran.find(({ name }) => !steps.some(step => step.name === name))
  if (unknownStep) throw new Error(`the database is newer than this version, which does not know its step ${unknownStep.name}`)
  // A step that was written anew before it landed.
  const changedStep = ran.find(({ name, digest }) => steps.some(step => step.name === name && step.digest !== digest))
  if (changedStep) throw new Error(`the database has run another ${changedStep.name}: start with an empty one`)
  const wanted = onlyThese ? steps.filter(({ name }) => onlyThese.some(step => step.name === name)) : steps
  for (const { name, text, digest } of wanted) {
    if (rows.some(row => row.name === name)) continue
    await db.transaction(async tx => {
      await tx.execute(sql.raw(text))
      await tx.execute(sql`insert into migration (name, digest) values (${name}, ${digest})`)
    })
  }
}

async function checkVersion(db: Database) {
  const { rows } = await db.execute<{ version: number }>(sql`select current_setting('server_version_num')::int / 10000 as version`)
  const { version } = rows[0]!
  if (version < oldestServer) throw new Error(`PostgreSQL ${oldestServer} or newer is needed, and this is ${version}`)
}

/** Databases of before were told apart by another table; the first step is all that any of them has run. */
async function adopt(db: Database, first: { name: string; digest: string }) {
  const { rows } = await db.execute<{ before: string | null }>(sql`select to_regclass('drizzle.__drizzle_migrations') as before`)
  if (!rows[0]!.before) return
  await db.execute(
    sql`insert into migration (name, digest) select ${first.name}, ${first.digest} from drizzle.__drizzle_migrations limit 1 on conflict do nothing`,
  )
}
