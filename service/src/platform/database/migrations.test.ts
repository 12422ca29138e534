import { readdirSync } from 'node:fs'
import { basename, join } from 'node:path'
import { generateDrizzleJson, generateMigration } from 'drizzle-kit/api'
import { sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { projectDir } from '../config'
import { copyDatabase } from '../testing'
import { connect } from './database'
import { migrateDatabase } from './migrations'

/** Every column, index and rule, whatever the order in which they came. */
async function tablesOf(url: string): Promise<unknown[]> {
  const db = connect(url, 1)
  const { rows } = await db.execute(sql`
    select table_name || '.' || column_name || ' ' || data_type || coalesce(numeric_precision || ',' || numeric_scale, '') || is_nullable || coalesce(column_default, '') as what
    from information_schema.columns where table_schema = 'public' and table_name <> 'migration'
    union all select indexdef from pg_indexes where schemaname = 'public' and tablename <> 'migration'
    union all select conrelid::regclass || ' ' || conname || ' ' || pg_get_constraintdef(oid) from pg_constraint
      where connamespace = 'public'::regnamespace and conrelid <> 'migration'::regclass
    order by what`)
  await db.close()
  return rows.map(({ what }) => what)
}

test('the steps lead to the tables that the schemas describe', async () => {
  const source = join(projectDir, 'service/src')
  const tables = {}
  for (const file of readdirSync(source, { recursive: true, encoding: 'utf8' })) {
    if (basename(file) === 'schema.ts') Object.assign(tables, await import(join(source, file)))
  }
  const url = await copyDatabase('template0')
  const db = connect(url, 1)
  await db.execute('create table migration (name text)')
  for (const statement of await generateMigration(generateDrizzleJson({}), generateDrizzleJson(tables))) await db.execute(statement)
  await db.close()
  expect(await tablesOf(await copyDatabase())).toEqual(await tablesOf(url))
})

test('a step that a merge has brought runs, whatever ran after it; one that was changed is refused', async () => {
  const url = await copyDatabase()
  const db = connect(url, 1)
  await db.execute(`delete from migration where name like '0030%'`)
  await db.execute('alter table outgoing drop approved')
  await migrateDatabase(url)
  expect((await db.execute('select approved from outgoing')).rowCount).toBe(0)

  await db.execute(`update migration set digest = 'another' where name like '0030%'`)
  await expect(migrateDatabase(url)).rejects.toThrow('start with an empty one')
  await db.execute(`insert into migration values ('9999_later.sql', '')`)
  await expect(migrateDatabase(url)).rejects.toThrow('does not know its step 9999_later.sql')
  await db.close()
})
