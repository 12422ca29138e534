// What members get back of each bill.
import { OfferStatus } from '@velmora/contract/marketing/offers'
import { and, desc, eq, gt, isNull, lte, or } from 'drizzle-orm'
import { moveMember } from '../members/ledger'
import { placeholder, prepared } from '../platform/database/prepared'
import { follower } from '../platform/followers'
import { asMoney, Decimal } from '../platform/money'
import { consumed } from './presents'
import { rebate } from './schema'

/** The best that the bill reaches. Cards and top-ups are no consumption yet, and reach none. */
const findRebate = prepared(tx => {
  const { store_id, full, give, start_time, end_time, status, deleted_at } = rebate
  return tx
    .select({ give, consumed: consumed.mapWith(String) })
    .from(rebate)
    .where(
      and(
        eq(store_id, placeholder('store')),
        eq(status, OfferStatus.on),
        isNull(deleted_at),
        or(isNull(start_time), lte(start_time, placeholder('at'))),
        or(isNull(end_time), gt(end_time, placeholder('at'))),
        gt(give, '0'),
        lte(full, consumed),
      ),
    )
    .orderBy(desc(give))
    .limit(1)
    .prepare('rebate')
})

export const giveRebate = follower({
  name: 'rebate',
  find: async ({ tx }, { id, store_id, users_id, created_at }) =>
    users_id ? findRebate(tx, { bill: id, store: store_id, at: created_at }) : undefined,
  async run(shop, { id: record_id, users_id, created_at }, [best]) {
    const back = asMoney(new Decimal(best!.consumed).times(best!.give).div(100))
    if (Number(back))
      await moveMember(shop, { users_id: users_id!, field: 'money_reward', value: back, type_name: '消费返利', record_id, created_at })
  },
})
