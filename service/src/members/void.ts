import type { Id } from '@velmora/contract/wire'
import { and, eq, gt, inArray } from 'drizzle-orm'
import { refuse, type Shop } from '../platform/shop'
import { records } from '../sales/schema'
import { lockCard } from './cards'
import { emptyCard } from './ledger'
import { readMember } from './record'
import { lots, member_log, users, users_card } from './schema'

/** A sale of which something is left when its card is thrown away. Its money stays with the store. */
const voidedSale = 9

/** Throws a card away, with whatever is left on it. */
export async function voidCard(shop: Shop, { id }: { id: Id }): Promise<null> {
  const { tx } = shop
  const now = shop.now()
  const { users_id, card_type, level_id, end_time } = await lockCard(shop, id)
  if (card_type === 2 && Number((await readMember(shop, users_id)).money) !== 0) refuse('储值卡还有余额，不能作废')

  if (!end_time || end_time > now) {
    const left = tx
      .select({ id: member_log.record_id })
      .from(lots)
      .innerJoin(member_log, eq(member_log.id, lots.member_log_id))
      .where(and(eq(lots.users_card_id, id), gt(lots.left, '0')))
    await tx
      .update(records)
      .set({ type: voidedSale })
      .where(and(eq(records.users_card_id, id), eq(records.type, 1), eq(records.refund, 0), card_type === 6 ? undefined : inArray(records.id, left)))
  }
  await emptyCard(shop, id, { type_name: '卡项作废' })
  await tx.update(users_card).set({ deleted_at: now }).where(eq(users_card.id, id))
  // The grade that it gave goes with it.
  if (card_type === 6) await tx.update(users).set({ level_id: null, level_finishtime: null }).where(and(eq(users.id, users_id), eq(users.level_id, level_id ?? 0)))
  return null
}
