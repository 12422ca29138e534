import { getTableColumns, getTableName, is, SQL, sql } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import type { Tx } from './database'

interface Query<Rows> {
  execute(values: Record<string, unknown>): Promise<Rows>
}

/** What changes from one call of a prepared query to the next. */
export const placeholder = (name: string) => sql.placeholder(name)

/**
 * A query that every bill or call asks: its text is built, and the database plans it, once for each connection.
 * Whatever changes is a `placeholder`.
 */
export function prepared<Rows>(build: (tx: Tx) => Query<Rows>): (tx: Tx, values: Record<string, unknown>) => Promise<Rows> {
  const made = new WeakMap<object, Query<Rows>>()
  return (tx, values) => {
    const { client } = tx._.session as unknown as { client: object }
    const query = made.get(client) ?? build(tx)
    made.set(client, query)
    return query.execute(values)
  }
}

/** What a row gets that leaves the column out. */
function filled(column: PgColumn, table: string) {
  const { name, notNull, default: start, generatedIdentity } = column
  const sent = sql`sent.${sql.identifier(name)}`
  if (generatedIdentity) return sql`coalesce(${sent}, nextval(${`${table}_${name}_seq`}::regclass))`
  return notNull && start !== undefined ? sql`coalesce(${sent}, ${is(start, SQL) ? start : sql.param(start, column)})` : sent
}

/** However many rows there are, it is one statement for each table, prepared as above. */
function adding(answers: boolean) {
  const made = new WeakMap<PgTable, ReturnType<typeof prepared<never[]>>>()
  return async <T extends PgTable>(tx: Tx, table: T, rows: T['$inferInsert'][]): Promise<T['$inferSelect'][]> => {
    if (!rows.length) return []
    const name = getTableName(table)
    const add =
      made.get(table) ??
      prepared(tx => {
        const columns = Object.values(getTableColumns(table)).map(column => filled(column, name))
        const sent = sql`select ${sql.join(columns, sql`, `)} from jsonb_populate_recordset(null::${table}, ${placeholder('rows')}) as sent`
        const insert = tx.insert(table).select(sent.inlineParams())
        return (answers ? insert.returning().prepare(`added_${name}`) : insert.prepare(`add_${name}`)) as unknown as Query<never[]>
      })
    made.set(table, add)
    return add(tx, { rows: JSON.stringify(rows) })
  }
}

/** Adds rows that every bill leaves. */
export const addRows: <T extends PgTable>(tx: Tx, table: T, rows: T['$inferInsert'][]) => Promise<unknown> = adding(false)
/** Adds them and answers them, which takes longer. */
export const addedRows = adding(true)
