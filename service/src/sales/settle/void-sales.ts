import { ConsumptionRecordType } from '@velmora/contract/codes'
import type { Id } from '@velmora/contract/wire'
import { and, eq, gt, inArray } from 'drizzle-orm'
import { lots, member_log } from '../../members/schema'
import type { Shop } from '../../platform/shop'
import { records } from '../schema'

/** Marks the sales of a card that is thrown away: those of which something is left, or all. */
export async function voidSales({ tx }: Shop, card: Id, all: boolean) {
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
