// Empties a store. Which rows are a store's, and in which order they can go, the database itself says: a new area needs no line here.
import type { Id } from '@velmora/contract/wire'
import { sql, type SQL } from 'drizzle-orm'
import type { Tx } from '../platform/database/database'
import { leaveUploads } from '../platform/http/uploads'

/** Accounts and settings stay, and so does money that others still have to settle. */
const kept = [
  'admin',
  'push_phone',
  'request_keys',
  'settings',
  'scan_payments',
  'in_app_payment',
  'online_ledger',
  'payout_account',
  'withdrawal',
  'phone_credit',
  'merchant_account',
  'certificate',
  'invite',
  'app_suggestion',
  'upload',
]

/** A column that names rows of another table. */
interface Link {
  from: string
  column: string
  to: string
  key: string
}

const name = sql.identifier

export async function clearStore(tx: Tx, store: Id, now: Date) {
  const { rows: links } = await tx.execute<Link & Record<string, unknown>>(sql`
    select conrelid::regclass::text as "from", own.attname as "column", confrelid::regclass::text as "to", other.attname as key
    from pg_constraint
    join pg_attribute own on own.attrelid = conrelid and own.attnum = conkey[1]
    join pg_attribute other on other.attrelid = confrelid and other.attnum = confkey[1]
    where contype = 'f' order by own.attnum`)
  const { rows: columns } = await tx.execute<{ table: string; column: string }>(sql`
    select table_name as table, column_name as column from information_schema.columns
    where table_schema = 'public' and column_name in ('store_id', 'deleted_at') and table_name not in ${kept}`)
  const has = (table: string, column: string) => columns.some(found => found.table === table && found.column === column)

  /** Which rows of a table are the store's: by themselves, or because they are part of one that is. */
  function own(table: string): SQL | undefined {
    if (has(table, 'store_id')) return sql`store_id = ${store}`
    const owner = links.find(({ from, to }) => from === table && to !== table)
    const owned = owner && own(owner.to)
    return owned && sql`${name(owner.column)} in (select ${name(owner.key)} from ${name(owner.to)} where ${owned})`
  }

  const tables = inOrder(
    [...new Set([...links.flatMap(({ from, to }) => [from, to]), ...columns.map(({ table }) => table)])].filter(own),
    links,
  )
  // Nobody writes meanwhile, so the database need not look for references row by row.
  await tx.execute(sql`lock table ${sql.join(tables.map(name), sql`, `)} in share row exclusive mode`)
  const checks = (role: string) =>
    tx.execute(sql`select set_config('session_replication_role', ${role}, true) where current_setting('is_superuser') = 'on'`)
  await checks('replica')
  for (const table of tables) {
    const to = links.filter(link => link.to === table)
    for (const { column } of to.filter(link => link.from === table))
      await tx.execute(sql`update ${name(table)} set ${name(column)} = null where ${own(table)}`)
    const named = to.map(
      ({ from, column, key }) =>
        sql`and not exists (select from ${name(from)} other where other.${name(column)} = ${name(table)}.${name(key)})`,
    )
    await tx.execute(sql`delete from ${name(table)} where ${own(table)} ${sql.join(named, sql` `)}`)
    // What bills of other stores name goes out of sight.
    if (has(table, 'deleted_at'))
      await tx.execute(sql`update ${name(table)} set deleted_at = ${now.toISOString()} where ${own(table)} and deleted_at is null`)
  }
  await checks('origin')
  await leaveUploads(tx, store, now)
}

/** Whatever names another row goes before it. */
function inOrder(tables: string[], links: Link[]): string[] {
  const next = tables.filter(table => !links.some(({ from, to }) => to === table && from !== table && tables.includes(from)))
  return next.length
    ? [
        ...next,
        ...inOrder(
          tables.filter(table => !next.includes(table)),
          links,
        ),
      ]
    : tables
}
