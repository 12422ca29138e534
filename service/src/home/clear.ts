// Empties stores. Which rows are theirs, and in which order they can go, the database itself says: a new area needs no line here.
import type { Id } from '@velmora/contract/wire'
import { and, getTableName, inArray, is, notInArray, or, sql, Table, type SQL } from 'drizzle-orm'
import { levels, users } from '../members/schema'
import { inChain } from '../platform/chain'
import type { Tx } from '../platform/database/database'
import { idsOf } from '../platform/database/rows'
import { giveUpUploads } from '../platform/http/uploads'
import { advance } from '../platform/outside/payments'
import { payment, review } from '../platform/outside/schema'
import { admin, request_keys, settings, store, upload } from '../platform/schema'
import type { Shop } from '../platform/shop'
import { records } from '../sales/schema'
import { keepEarnings } from '../staff/pay/prizes'

/** Kept always, beside what areas keep: accounts, settings, and money that others still have to settle. */
const always = [admin, settings, request_keys, upload, payment, review]

/** A column that names rows of another table. */
interface Link {
  from: string
  column: string
  to: string
  key: string
  /** It cannot be null. */
  needed: boolean
}

const name = sql.identifier

/** Which rows of a table go with the stores, which tables are kept, and which columns refer to which tables. */
export async function storeRows(shop: Shop, stores: Id[]) {
  const { tx, hooks } = shop
  const keptTables: string[] = []
  const keptRows = new Map<string, SQL>()
  for (const kept of [...always, ...hooks.keptOnClearing]) {
    if (is(kept, Table)) keptTables.push(getTableName(kept))
    else keptRows.set(getTableName(kept.from), kept.where)
  }
  const memberOwned = hooks.memberOwned.map(table => getTableName(table))
  const { rows: links } = await tx.execute<Link & Record<string, unknown>>(sql`
    select conrelid::regclass::text as "from", own.attname as "column", confrelid::regclass::text as "to", other.attname as key,
      own.attnotnull as needed
    from pg_constraint
    join pg_attribute own on own.attrelid = conrelid and own.attnum = conkey[1]
    join pg_attribute other on other.attrelid = confrelid and other.attnum = confkey[1]
    where contype = 'f' order by own.attnum`)
  const { rows: columns } = await tx.execute<{ table: string; column: string }>(sql`
    select table_name as table, column_name as column from information_schema.columns
    where table_schema = 'public' and column_name in ('store_id', 'deleted_at') and table_name not in ${keptTables}`)
  const hasColumn = (table: string, column: string) => columns.some(found => found.table === table && found.column === column)
  const above = (table: string) => links.filter(({ from, to }) => from === table && to !== table)
  const within = ({ column, key, to }: Link, rows: SQL) => sql`${name(column)} in (select ${name(key)} from ${name(to)} where ${rows})`

  /** Members of these stores whom others of the chain know: what they own is hidden with them, not deleted. */
  async function knownElsewhere(): Promise<Id[]> {
    const others = await tx
      .select({ id: store.id })
      .from(store)
      .where(and(inChain(shop), notInArray(store.id, stores)))
    if (!others.length) return []
    const naming = links.filter(({ from, to }) => to === 'users' && hasColumn(from, 'store_id'))
    const ids = idsOf(others)
    const references = naming.map(
      ({ from, column }) =>
        sql`exists (select from ${name(from)} other where other.${name(column)} = users.id and other.store_id in ${ids})`,
    )
    const { rows } = await tx.execute<{ id: Id }>(sql`select id from users where store_id in ${stores} and (${or(...references)})`)
    return idsOf(rows)
  }
  const knownMembers = await knownElsewhere()

  /** What has to be settled stays with its lines. */
  function staying(table: string): SQL | undefined {
    return or(
      keptRows.get(table),
      ...above(table)
        .filter(({ needed }) => needed)
        .map(link => {
          const rows = staying(link.to)
          return rows && within(link, rows)
        }),
    )
  }

  /** A row is the store's by itself, or because it is part of one that is. What a member owns is his, wherever he got it. */
  function storeCondition(table: string): SQL | undefined {
    if (keptTables.includes(table)) return
    if (memberOwned.includes(table)) {
      const holder = above(table).find(({ to }) => to === 'users' || memberOwned.includes(to))!
      return within(
        holder,
        holder.to === 'users' ? sql`store_id in ${stores} and id <> all(${sql.param(knownMembers)}::bigint[])` : storeCondition(holder.to)!,
      )
    }
    const [owner] = above(table)
    const owned = !hasColumn(table, 'store_id') && owner && storeCondition(owner.to)
    const rows = hasColumn(table, 'store_id') ? sql`store_id in ${stores}` : owned ? within(owner!, owned) : undefined
    const kept = rows && staying(table)
    return kept ? sql`${rows} and (${kept}) is not true` : rows
  }
  return { links, hasColumn, storeCondition, keptTables, memberOwned }
}

/**
 * Before stores are emptied or closed. Every bill begins with its member, so this lock keeps all bills waiting before they have written
 * anything: and others who empty stores. Who is just paying online is waited for; what nothing has used by then goes back.
 */
export async function holdBills({ tx }: Pick<Shop, 'tx'>, stores: Id[]) {
  await tx.execute(sql`lock table ${users} in exclusive mode`)
  await advance({ tx }, 'give up', inArray(payment.store_id, stores))
}

/** Call `holdBills` first. */
export async function clearStores(shop: Shop, stores: Id[]) {
  const { tx } = shop
  const now = shop.now()
  await keepEarnings(shop, stores)
  const { links, hasColumn, storeCondition, memberOwned } = await storeRows(shop, stores)
  const tables = inOrder((await tableNames(tx)).filter(storeCondition), links)
  // Nobody writes meanwhile, so the database need not look for references row by row.
  await tx.execute(sql`lock table ${sql.join(tables.map(name), sql`, `)} in share row exclusive mode`)
  const checks = (role: string) =>
    tx.execute(
      sql`select set_config('session_replication_role', ${role}, true) where has_parameter_privilege('session_replication_role', 'set')`,
    )
  await checks('replica')
  for (const table of tables) {
    const incoming = links.filter(link => link.to === table)
    for (const { column } of incoming.filter(link => link.from === table))
      await tx.execute(sql`update ${name(table)} set ${name(column)} = null where ${storeCondition(table)}`)
    // A member's log stays true without the bill that it names.
    if (table === getTableName(records)) {
      for (const { from, column, key } of incoming.filter(link => memberOwned.includes(link.from)))
        await tx.execute(
          sql`update ${name(from)} set ${name(column)} = null where ${name(column)} in (select ${name(key)} from ${name(table)} where ${storeCondition(table)})`,
        )
    }
    const named = incoming.map(
      ({ from, column, key }) =>
        sql`and not exists (select from ${name(from)} other where other.${name(column)} = ${name(table)}.${name(key)})`,
    )
    await tx.execute(sql`delete from ${name(table)} where ${storeCondition(table)} ${sql.join(named, sql` `)}`)
    if (!hasColumn(table, 'deleted_at')) continue
    // Rows that others refer to are only marked as deleted, except a grade that a member of theirs has.
    const had =
      table === getTableName(levels) && sql`and not exists (select from ${users} where level_id = levels.id and deleted_at is null)`
    await tx.execute(
      sql`update ${name(table)} set deleted_at = ${now.toISOString()} where ${storeCondition(table)} and deleted_at is null ${had || sql``}`,
    )
  }
  // What members of others own is in no store's books any more.
  for (const table of memberOwned) await tx.execute(sql`update ${name(table)} set store_id = 0 where store_id in ${stores}`)
  await checks('origin')
  for (const store of stores) await giveUpUploads(tx, store, now)
}

export const tableNames = async (tx: Tx) =>
  (await tx.execute<{ name: string }>(sql`select tablename as name from pg_tables where schemaname = 'public'`)).rows.map(
    ({ name }) => name,
  )

/** Tables that refer to others are emptied before them. */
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
