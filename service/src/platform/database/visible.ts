import type { Id } from '@velmora/contract/wire'
import { and, eq, isNotNull, isNull, ne, or, sql, type Placeholder, type SQL } from 'drizzle-orm'
import { alias, type PgColumn } from 'drizzle-orm/pg-core'
import { store } from '../schema'
import type { Tx } from './database'
import { placeholder, prepared } from './prepared'

const switches = {
  users: 'users_switch',
  product: 'product_switch',
  card: 'card_switch',
  commission: 'commission_switch',
} as const

interface Caller {
  tx: Tx
  store: Id | Placeholder
}

const ownStore = alias(store, 'own')
const headStore = alias(store, 'first')

function stores(shop: Caller, what: keyof typeof switches) {
  const shares = switches[what]
  const head = sql`coalesce(${ownStore.parent_id}, ${ownStore.id})`
  // What a closed branch shared stays: its customers go on to the others.
  const sharing = and(eq(ownStore[shares], 1), eq(store[shares], 1), or(eq(store.id, head), eq(store.parent_id, head)))
  return shop.tx
    .select({ id: store.id })
    .from(ownStore)
    .innerJoin(store, or(eq(store.id, ownStore.id), sharing))
    .where(eq(ownStore.id, shop.store))
}

const planned = (what: keyof typeof switches) =>
  prepared(tx => stores({ tx, store: placeholder('store') }, what).prepare(`visible_${what}`))
const queries = { users: planned('users'), product: planned('product'), card: planned('card'), commission: planned('commission') }

/** The stores whose rows this store may use: itself and, while it shares, the stores of its chain that share too. */
export async function visible(shop: { tx: Tx; store: Id }, what: keyof typeof switches): Promise<Id[]> {
  return (await queries[what](shop.tx, { store: shop.store })).map(row => row.id)
}

/** What a store and others that are open share. */
export async function shares({ tx, store: storeId }: { tx: Tx; store: Id }): Promise<Record<keyof typeof switches, boolean>> {
  const both = (what: keyof typeof switches) => {
    const shared = switches[what]
    return sql<boolean>`coalesce(bool_or(${ownStore[shared]} = 1 and ${store[shared]} = 1), false)`
  }
  const head = sql`coalesce(${ownStore.parent_id}, ${ownStore.id})`
  const [found] = await tx
    .select({ users: both('users'), product: both('product'), card: both('card'), commission: both('commission') })
    .from(ownStore)
    .innerJoin(store, and(ne(store.id, ownStore.id), isNull(store.deleted_at), or(eq(store.id, head), eq(store.parent_id, head))))
    .where(eq(ownStore.id, storeId))
  return found!
}

/**
 * The same as a condition: the row belongs to such a store, or is built in for all. For a row that is the store's own nothing else is
 * looked up, and a list is read from an index by `store_id`, whatever other chains have.
 */
export const isVisible = (shop: Caller, what: keyof typeof switches, store_id: PgColumn): SQL =>
  sql`(${eq(store_id, shop.store)} or ${store_id} = any(array(${stores(shop, what)}) || '{0}'::bigint[]))`

/** Whose settings hold in this store: those of its chain's head store while both share. */
export const settingsStore = (shop: Caller, what: keyof typeof switches) =>
  shop.tx
    .select({
      id: sql`case when ${ownStore[switches[what]]} = 1 and ${headStore[switches[what]]} = 1 then ${headStore.id} else ${ownStore.id} end`.mapWith(
        ownStore.id,
      ),
    })
    .from(ownStore)
    .innerJoin(headStore, eq(headStore.id, sql`coalesce(${ownStore.parent_id}, ${ownStore.id})`))
    .where(eq(ownStore.id, shop.store))

/** Whose members a store answers for: its own, and for a chain's first store those of branches that have closed. */
export const answersFor = ({ tx, store: storeId }: { tx: Tx; store: Id }, store_id: PgColumn): SQL => {
  const closed = and(eq(store.parent_id, storeId), isNotNull(store.deleted_at), eq(store.users_switch, 1))
  const stores = tx.select({ id: store.id }).from(store).where(closed)
  return sql`${store_id} = any(array(${stores}) || ${storeId}::bigint)`
}
