import type { Id } from '@velmora/contract/wire'
import { and, eq, or, sql, type Placeholder, type SQL } from 'drizzle-orm'
import { alias, type PgColumn } from 'drizzle-orm/pg-core'
import { store } from '../schema'
import type { Tx } from './database'
import { prepared } from './prepared'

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

const own = alias(store, 'own')
const first = alias(store, 'first')

function stores(shop: Caller, what: keyof typeof switches) {
  const shares = switches[what]
  const head = sql`coalesce(${own.parent_id}, ${own.id})`
  // What a closed branch shared stays: its customers go on to the others.
  const sharing = and(eq(own[shares], 1), eq(store[shares], 1), or(eq(store.id, head), eq(store.parent_id, head)))
  return shop.tx
    .select({ id: store.id })
    .from(own)
    .innerJoin(store, or(eq(store.id, own.id), sharing))
    .where(eq(own.id, shop.store))
}

const planned = (what: keyof typeof switches) =>
  prepared(tx => stores({ tx, store: sql.placeholder('store') }, what).prepare(`visible_${what}`))
const found = { users: planned('users'), product: planned('product'), card: planned('card'), commission: planned('commission') }

/** The stores whose rows this store may use: itself and, while it shares, the stores of its chain that share too. */
export async function visible(shop: { tx: Tx; store: Id }, what: keyof typeof switches): Promise<Id[]> {
  return (await found[what](shop.tx, { store: shop.store })).map(row => row.id)
}

/** The same as a condition: the row belongs to such a store, or is built in for all. */
export const isVisible = (shop: Caller, what: keyof typeof switches, store_id: PgColumn): SQL =>
  sql`(${store_id} = 0 or ${eq(store_id, shop.store)} or ${store_id} in ${stores(shop, what)})`

/** Whose settings hold in this store: those of its chain's head store while both share. */
export const leading = (shop: Caller, what: keyof typeof switches) =>
  shop.tx
    .select({
      id: sql`case when ${own[switches[what]]} = 1 and ${first[switches[what]]} = 1 then ${first.id} else ${own.id} end`.mapWith(own.id),
    })
    .from(own)
    .innerJoin(first, eq(first.id, sql`coalesce(${own.parent_id}, ${own.id})`))
    .where(eq(own.id, shop.store))
