// Brings the tables up to date. Each step is a file that runs once, whichever others a database has run: branches that were merged may bring earlier names.
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { sql } from 'drizzle-orm'
import { builtIn } from '../../built-in'
import { projectDir } from '../config'
import { connect, type Database } from './database'

const folder = join(projectDir, 'service/migrations')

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

async function migrate(db: Database) {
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
  const { rows } = await db.execute<{ name: string; digest: string }>(sql`select name, digest from migration`)
  const ran = new Map(rows.map(row => [row.name, row.digest]))
  for (const { name, text, digest } of steps) {
    const known = ran.get(name)
    // A step that was written anew before it landed.
    if (known && known !== digest) throw new Error(`the database has run another ${name}: start with an empty one`)
    if (known) continue
    await db.transaction(async tx => {
      await tx.execute(sql.raw(text))
      await tx.execute(sql`insert into migration (name, digest) values (${name}, ${digest})`)
    })
  }
}

/** Databases of before were told apart by another table; the first step is all that any of them has run. */
async function adopt(db: Database, first: { name: string; digest: string }) {
  const { rows } = await db.execute<{ before: string | null }>(sql`select to_regclass('drizzle.__drizzle_migrations') as before`)
  if (!rows[0]!.before) return
  await db.execute(
    sql`insert into migration (name, digest) select ${first.name}, ${first.digest} from drizzle.__drizzle_migrations limit 1 on conflict do nothing`,
  )
}
