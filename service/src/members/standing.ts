// What sales leave on the member himself: his grade, until when his balance is good, and when he was here.
import type { Id } from '@velmora/contract/wire'
import { eq, sql, type SQL } from 'drizzle-orm'
import type { Tx } from '../platform/database/database'
import { users } from './schema'

type Standing = Pick<typeof users.$inferSelect, 'level_id' | 'level_finishtime' | 'valid_date'>

export async function standingOf(tx: Tx, users_id: Id): Promise<Standing> {
  const { level_id, level_finishtime, valid_date } = users
  const [found] = await tx.select({ level_id, level_finishtime, valid_date }).from(users).where(eq(users.id, users_id))
  return found!
}

export async function setStanding(tx: Tx, users_id: Id, standing: Partial<Standing>) {
  await tx.update(users).set(standing).where(eq(users.id, users_id))
}

/** A card was sold to him, or its sale was taken back. */
export async function countCardSale(tx: Tx, users_id: Id, by: 1 | -1) {
  await tx
    .update(users)
    .set({ users_card_number: sql`greatest(${users.users_card_number} + ${by}::int, 0)` })
    .where(eq(users.id, users_id))
}

export async function setLastVisit(tx: Tx, users_id: Id, dissipate_date: SQL) {
  await tx.update(users).set({ dissipate_date }).where(eq(users.id, users_id))
}
