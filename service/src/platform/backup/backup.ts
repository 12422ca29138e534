// Writes what a service keeps into one file while it runs: all tables as they were at one moment, and the pictures.
import { createReadStream } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import pg from 'pg'
import { to } from 'pg-copy-streams'
import type { Step } from '../database/migrations'
import { jsonContent, writeArchive, type Entry } from './archive'

/** The folders of the pictures, each with the table that knows their names. */
export const folders = { uploads: 'upload', certificates: 'certificate' }

/** What stands at the beginning of a backup. */
export interface Contents {
  steps: Step[]
  tables: Table[]
}

export interface Table {
  name: string
  columns: string[]
}

export const copyTarget = ({ name, columns }: Table) => `"${name}" (${columns.map(column => `"${column}"`).join(', ')})`

/** Without the folder of the data it holds no pictures. */
export async function writeBackup(url: string, file: string, dataDir?: string) {
  const client = new pg.Client({ connectionString: url })
  client.on('error', () => {})
  await client.connect()
  try {
    await client.query('begin isolation level repeatable read, read only')
    await writeArchive(file, entriesOf(client, dataDir))
  } finally {
    await client.end().catch(() => {})
  }
}

async function* entriesOf(client: pg.Client, dataDir?: string): AsyncGenerator<Entry> {
  const { rows: steps } = await client.query<Step>('select name, digest from migration order by name')
  // Generated columns make themselves.
  const { rows: tables } = await client.query<Table>(`
    select table_name as name, json_agg(column_name order by ordinal_position) as columns
    from information_schema.columns join information_schema.tables using (table_schema, table_name)
    where table_schema = 'public' and table_type = 'BASE TABLE' and table_name <> 'migration' and is_generated = 'NEVER'
    group by table_name order by table_name`)
  yield { name: 'contents', content: jsonContent({ steps, tables } satisfies Contents) }
  for (const table of tables) yield { name: `table ${table.name}`, content: client.query(to(`copy ${copyTarget(table)} to stdout`)) }
  // After the rows, so that no number that they hold is given out again.
  const { rows: sequences } = await client.query(
    `select sequencename as name, last_value::text as value from pg_sequences where schemaname = 'public' and last_value is not null`,
  )
  yield { name: 'sequences', content: jsonContent(sequences) }
  if (!dataDir) return
  for (const folder in folders) {
    for (const name of await readdir(join(dataDir, folder)).catch(() => [])) {
      yield { name: `picture ${folder}/${name}`, content: createReadStream(join(dataDir, folder, name)) }
    }
  }
}
