import { CardKind } from '@velmora/contract/codes'
import type { Id } from '@velmora/contract/wire'
import { and, eq } from 'drizzle-orm'
import { refuse, type Shop } from '../../platform/shop'
import { voidSales } from '../../sales/settle/void-sales'
import { emptyCard, moveMember } from '../ledger'
import { readMember } from '../profile/record'
import { users, users_card } from '../schema'
import { lockCard } from './cards'

/** Throws a card away, with whatever is left on it. Its money stays with the store. */
export async function voidCard(shop: Shop, { id }: { id: Id }): Promise<null> {
  const { tx } = shop
  const now = shop.now()
  const { users_id, card_type, level_id, end_time } = await lockCard(shop, id)
  if (card_type === CardKind.value && Number((await readMember(shop, users_id)).money) !== 0) refuse('储值卡还有余额，不能作废')

  if (!end_time || end_time > now) await voidSales(shop, id, card_type === CardKind.equity)
  const type_name = '卡项作废'
  await emptyCard(shop, id, { type_name })
  // Nothing may have been left on it.
  await moveMember(shop, { users_id, card: id, field: 'days', value: 0, type_name })
  await tx.update(users_card).set({ deleted_at: now }).where(eq(users_card.id, id))
  // The grade that it gave goes with it.
  if (card_type === CardKind.equity) {
    await tx
      .update(users)
      .set({ level_id: null, level_finishtime: null })
      .where(and(eq(users.id, users_id), eq(users.level_id, level_id ?? 0)))
  }
  return null
}
