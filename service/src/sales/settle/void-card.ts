import { CardKind, ConsumptionRecordType } from '@velmora/contract/codes'
import type { VoidCardCalls } from '@velmora/contract/sales/void-card'
import type { Id } from '@velmora/contract/wire'
import { and, eq, gt, inArray } from 'drizzle-orm'
import { z } from 'zod'
import { lockCard } from '../../members/cards/cards'
import { endWait } from '../../members/cards/new-card'
import { emptyCard, moveMember } from '../../members/ledger'
import { voidedEntry } from '../../members/lots'
import { readMember } from '../../members/profile/record'
import { lots, member_log, users_card } from '../../members/schema'
import { calls } from '../../platform/http/calls'
import { id } from '../../platform/input'
import { refuse, type Shop } from '../../platform/shop'
import { records } from '../schema'
import { takeBackGrade } from './benefits'

/** Throws a card away, with whatever is left on it. Its money stays with the store. */
async function voidCard(shop: Shop, { id }: { id: Id }): Promise<null> {
  const { tx } = shop
  const now = shop.now()
  const card = await lockCard(shop, id)
  const { users_id, card_type, end_time } = card
  if (card_type === CardKind.value && Number((await readMember(shop, users_id)).money) !== 0) refuse('储值卡还有余额，不能作废')

  if (!end_time || end_time > now) await voidSales(shop, id, card_type === CardKind.equity)
  await emptyCard(shop, id, { type_name: voidedEntry })
  // Nothing may have been left on it.
  await moveMember(shop, { users_id, card: id, field: 'days', value: 0, type_name: voidedEntry })
  await tx.update(users_card).set({ deleted_at: now }).where(eq(users_card.id, id))
  // Whoever clears away an empty card takes no day from the next one.
  if (card.surplus_number > 0) await endWait(shop, card)
  // The grade that it gave goes with it.
  await takeBackGrade(shop, users_id, grade => grade.card === id)
  return null
}

/** Marks the sales of a card that is thrown away: those of which something is left, or all. */
async function voidSales({ tx }: Shop, card: Id, all: boolean) {
  const left = tx
    .select({ id: member_log.record_id })
    .from(lots)
    .innerJoin(member_log, eq(member_log.id, lots.member_log_id))
    .where(and(eq(lots.users_card_id, card), gt(lots.left, '0')))
  await tx
    .update(records)
    .set({ type: ConsumptionRecordType.voided })
    .where(
      and(
        eq(records.users_card_id, card),
        eq(records.type, ConsumptionRecordType.cardSale),
        eq(records.refund, 0),
        all ? undefined : inArray(records.id, left),
      ),
    )
}

export default calls<VoidCardCalls>({
  '/users/card/del': { writes: true, right: 'deleteCard', done: '删除成功', input: z.object({ id }), run: voidCard },
})
