import type { Id } from '@velmora/contract/wire'
import { eq, sql, type SQL } from 'drizzle-orm'
import type { Tx } from './database/database'
import { store } from './schema'
import type { Shop } from './shop'

const head = sql<Id>`coalesce(${store.parent_id}, ${store.id})`

/** The head store of the current store's chain. */
export async function headStore({ tx, store: storeId }: Shop): Promise<typeof store.$inferSelect> {
  const [found] = await tx
    .select()
    .from(store)
    .where(eq(store.id, tx.select({ id: head }).from(store).where(eq(store.id, storeId))))
  return found!
}

/** The current store, as its customers know it. */
export async function storeName({ tx, store: storeId }: Shop): Promise<string> {
  const [found] = await tx.select({ name: store.nickname }).from(store).where(eq(store.id, storeId))
  return found!.name
}

/** The stores of the current store's chain, deleted ones too. */
export const inChain = (shop: { tx: Pick<Tx, 'select'>; store: Id }): SQL =>
  eq(head, shop.tx.select({ id: head }).from(store).where(eq(store.id, shop.store)))

/** Lets changes of one store wait for each other. */
export const lockStore = async (tx: Tx, id: Id) =>
  void (await tx.select({ id: store.id }).from(store).where(eq(store.id, id)).for('no key update'))

/** Lets changes of one chain wait for each other. */
export async function lockChain(shop: Shop) {
  const { id } = await headStore(shop)
  await lockStore(shop.tx, id)
  return id
}
