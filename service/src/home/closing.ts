// The ends of a store: its data, or the whole account.
import { and, eq, inArray, isNull, or } from 'drizzle-orm'
import { confirmPassword } from '../account/sign-in'
import { countAnew } from '../members/list'
import { admin, store } from '../platform/schema'
import { endSessions } from '../platform/session'
import type { Shop, Steps } from '../platform/shop'
import { clearStore } from './clear'

export async function emptyStore(steps: Steps<Shop>, sent: { password: string }): Promise<null> {
  await confirmPassword(steps, sent)
  return steps.transact(async shop => {
    await clearStore(shop.tx, shop.store, shop.now())
    countAnew(shop)
    return null
  })
}

/** Ends the account with its stores, whoever works in them, and all their data. */
export async function closeAccount(steps: Steps<Shop>, sent: { password: string }): Promise<null> {
  await confirmPassword(steps, sent)
  return steps.transact(async ({ tx, admin: { store_id }, now }) => {
    const deleted_at = now()
    const closed = await tx
      .update(store)
      .set({ deleted_at })
      .where(and(or(eq(store.id, store_id), eq(store.parent_id, store_id)), isNull(store.deleted_at)))
      .returning({ id: store.id })
    const stores = closed.map(({ id }) => id)
    for (const id of stores) await clearStore(tx, id, deleted_at)
    const people = await tx.update(admin).set({ deleted_at, mobile: '', password_hash: '' }).where(inArray(admin.store_id, stores)).returning({ id: admin.id })
    for (const { id } of people) await endSessions(tx, id)
    return null
  })
}
