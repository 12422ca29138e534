// Empties a store. Which rows are a store's, and in which order they can go, the database itself says: a new area needs no line here.
import type { Id } from '@velmora/contract/wire'
import { getTableName, is, or, sql, Table, type SQL } from 'drizzle-orm'
import type { Tx } from '../platform/database/database'
import { leaveUploads } from '../platform/http/uploads'
import { in_app_payment, review } from '../platform/outside/schema'
import { admin, request_keys, settings, upload } from '../platform/schema'
import type { Shop, Together } from '../platform/shop'

/** Accounts and settings stay whatever areas keep, and so does money that others still have to settle. */
const always = [admin, settings, request_keys, upload, in_app_payment, review]

/** A column that names rows of another table. */
interface Link {
  from: string
  column: string
  to: string
  key: string
}

const name = sql.identifier

/** Which rows of a table go with the store, which tables stay whole, and what names what. */
export async function storeRows(tx: Tx, store: Id, keeps: Together['keeps']) {
  const whole: string[] = []
  const some = new Map<string, SQL>()
  for (const kept of [...always, ...keeps]) {
    if (is(kept, Table)) whole.push(getTableName(kept))
    else some.set(getTableName(kept.from), kept.where)
  }
  const { rows: links } = await tx.execute<Link & Record<string, unknown>>(sql`
    select conrelid::regclass::text as "from", own.attname as "column", confrelid::regclass::text as "to", other.attname as key
    from pg_constraint
    join pg_attribute own on own.attrelid = conrelid and own.attnum = conkey[1]
    join pg_attribute other on other.attrelid = confrelid and other.attnum = confkey[1]
    where contype = 'f' order by own.attnum`)
  const { rows: columns } = await tx.execute<{ table: string; column: string }>(sql`
    select table_name as table, column_name as column from information_schema.columns
    where table_schema = 'public' and column_name in ('store_id', 'deleted_at') and table_name not in ${whole}`)
  const has = (table: string, column: string) => columns.some(found => found.table === table && found.column === column)
  const above = (table: string) => links.filter(({ from, to }) => from === table && to !== table)
  const within = ({ column, key, to }: Link, rows: SQL) => sql`${name(column)} in (select ${name(key)} from ${name(to)} where ${rows})`

  /** What has to be settled stays with its lines. */
  function staying(table: string): SQL | undefined {
    return or(
      some.get(table),
      ...above(table).map(link => {
        const rows = staying(link.to)
        return rows && within(link, rows)
      }),
    )
  }

  /** A row is the store's by itself, or because it is part of one that is. */
  function own(table: string): SQL | undefined {
    if (whole.includes(table)) return
    const [owner] = above(table)
    const owned = !has(table, 'store_id') && owner && own(owner.to)
    const rows = has(table, 'store_id') ? sql`store_id = ${store}` : owned ? within(owner!, owned) : undefined
    const kept = rows && staying(table)
    return kept ? sql`${rows} and (${kept}) is not true` : rows
  }
  return { links, has, own, whole }
}

export async function clearStore({ tx, together }: Pick<Shop, 'tx' | 'together'>, store: Id, now: Date) {
  const { links, has, own } = await storeRows(tx, store, together.keeps)
  const tables = inOrder((await tableNames(tx)).filter(own), links)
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

export const tableNames = async (tx: Tx) =>
  (await tx.execute<{ name: string }>(sql`select tablename as name from pg_tables where schemaname = 'public'`)).rows.map(
    ({ name }) => name,
  )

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
