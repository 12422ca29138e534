import type { Id } from '@velmora/contract/wire'
import { and, eq, sql } from 'drizzle-orm'
import type { Tx } from './database/database'
import { placeholder, prepared } from './database/prepared'
import { settings } from './schema'

const savedSetting = prepared(tx =>
  tx
    .select({ value: settings.value })
    .from(settings)
    .where(and(eq(settings.store_id, placeholder('store')), eq(settings.key, placeholder('key'))))
    .prepare('setting'),
)

/** A store's setting, with these values for whatever has not been saved. */
export async function readSetting<T extends object>(shop: { tx: Tx; store: Id }, key: string, otherwise: T): Promise<T> {
  const [found] = await savedSetting(shop.tx, { store: shop.store, key })
  return { ...otherwise, ...(found?.value as Partial<T> | undefined) }
}

/** Saves some fields of a setting; the others stay. */
export async function saveSetting(shop: { tx: Tx; store: Id }, key: string, value: Record<string, unknown>) {
  await shop.tx
    .insert(settings)
    .values({ store_id: shop.store, key, value })
    .onConflictDoUpdate({ target: [settings.store_id, settings.key], set: { value: sql`${settings.value} || excluded.value` } })
}
