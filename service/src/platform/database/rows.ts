// Plain records that a store keeps for itself: units, positions, suppliers.
import type { Id } from '@velmora/contract/wire'
import { and, eq, inArray, isNull, type SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { admin } from '../schema'
import { notFound, refuse, type Shop } from '../shop'
import { isVisible } from './visible'

export const idsOf = (rows: { id: Id }[] = []): Id[] => rows.map(({ id }) => id)

/** Who wrote a row. */
export const makerColumns = { name: admin.name, is_admin: admin.is_admin }

/** What of a row goes out as it stands: a column that is added later stays in, until it is named here too. */
export const only = <Row extends object, Name extends keyof Row>(row: Row, ...names: Name[]) =>
  Object.fromEntries(names.map(name => [name, row[name]])) as Pick<Row, Name>

/** Deleted rows stay, marked, since others refer to them. */
type KeptTable = PgTable & Record<'id' | 'store_id' | 'deleted_at', PgColumn>
/** What the stores of a chain share; without it a store has its own. */
type Shared = Parameters<typeof isVisible>[1]

/** The rows that this store may see and change. */
export function ownRows(shop: Pick<Shop, 'tx' | 'store'>, table: KeptTable, shared?: Shared): SQL {
  return and(isNull(table.deleted_at), shared ? isVisible(shop, shared, table.store_id) : eq(table.store_id, shop.store))!
}

/** Refuses an id that is not this store's to name; none is fine. */
export async function checkRow(shop: Pick<Shop, 'tx' | 'store'>, table: KeptTable, id: Id | null | undefined, shared?: Shared) {
  if (id && !(await shop.tx.$count(table, and(eq(table.id, id), ownRows(shop, table, shared))))) refuse(notFound)
}

/** The same for several. */
export async function checkRows(shop: Pick<Shop, 'tx' | 'store'>, table: KeptTable, ids: Id[], shared?: Shared) {
  if (!ids.length) return
  const allowed = await shop.tx.$count(table, and(inArray(table.id, ids), ownRows(shop, table, shared)))
  if (allowed < new Set(ids).size) refuse(notFound)
}

/** Adds a row when there is no id, else changes the given fields of that row. */
export async function saveRow<T extends KeptTable>(
  shop: Shop,
  table: T,
  id: Id | undefined,
  fields: Partial<T['$inferInsert']>,
  shared?: Shared,
): Promise<Id> {
  const [saved] = id
    ? await shop.tx
        .update(table as KeptTable)
        // A form may say nothing new, which is no error.
        .set({ id, ...fields })
        .where(and(eq(table.id, id), ownRows(shop, table, shared)))
        .returning({ id: table.id })
    : await shop.tx
        .insert(table as KeptTable)
        .values({ ...fields, store_id: shop.store })
        .returning({ id: table.id })
  return (saved?.id as Id | undefined) ?? refuse(notFound)
}

export async function deleteRow(shop: Shop, table: KeptTable, id: Id, shared?: Shared): Promise<null> {
  await saveRow(shop, table, id, { deleted_at: shop.now() }, shared)
  return null
}
