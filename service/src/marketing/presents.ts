// What the partner in an alliance gives to customers who have met the condition.
import { CardSaleKind, ConsumptionRecordType } from '@velmora/contract/codes'
import { and, eq, gt, isNull, lte, ne, or, sql } from 'drizzle-orm'
import { card_types } from '../cards/schema'
import { giveCoupons } from '../members/coupons'
import { isUsed } from '../members/lots'
import { memberWithNumber } from '../members/profile/save'
import { member_log, users } from '../members/schema'
import { inSavepoint } from '../platform/database/database'
import { placeholder, prepared } from '../platform/database/prepared'
import { follower } from '../platform/followers'
import { store } from '../platform/schema'
import type { Shop } from '../platform/shop'
import { giveCard } from '../sales/checkouts/card-sale'
import { records } from '../sales/schema'
import { undoBill } from '../sales/settle/refund'
import { coupon, union_activity, union_gift, union_present } from './schema'

/** What the bill adds to what the member has consumed, and the card of the catalogue that it sold. */
export const consumed = sql`(
  select coalesce(sum(${member_log.value}), 0) from ${member_log} where ${member_log.record_id} = ${placeholder('bill')} and ${member_log.field} = 'consume')`
const bought = sql`(
  select (${records.card} ->> 'id')::bigint from ${records}
  where ${records.id} = ${placeholder('bill')} and ${records.type} = ${sql.raw(String(ConsumptionRecordType.cardSale))} and ${records.open_type} = ${sql.raw(String(CardSaleKind.card))})`

/** Those that the bill has earned. What the partner has given up since he agreed is left out. */
const findPresents = prepared(tx =>
  tx
    .select({ present: union_present, from: union_activity.union_store_id, by: store.nickname, name: users.name, mobile: users.mobile })
    .from(union_activity)
    .innerJoin(union_present, eq(union_present.activity_id, union_activity.id))
    .innerJoin(store, eq(store.id, union_activity.store_id))
    .innerJoin(users, eq(users.id, placeholder('member')))
    .leftJoin(coupon, eq(coupon.id, union_present.coupon_id))
    .leftJoin(card_types, eq(card_types.id, union_present.card_id))
    .where(
      and(
        eq(union_activity.store_id, placeholder('store')),
        eq(union_activity.status, 1),
        lte(union_activity.start_time, placeholder('at')),
        gt(union_activity.end_time, placeholder('at')),
        or(
          and(eq(union_activity.type, 1), lte(union_activity.value, consumed)),
          and(eq(union_activity.type, 2), eq(union_activity.card_id, bought)),
        ),
        ne(users.mobile, ''),
        isNull(coupon.deleted_at),
        isNull(card_types.deleted_at),
      ),
    )
    .orderBy(union_present.id)
    .prepare('alliance_presents'),
)

/** Nobody of the partner's store has done it. */
const inPartner = (shop: Shop, store: number): Shop => ({ ...shop, store, admin: { id: null } })

export const givePresents = follower({
  name: 'presents of partners',
  find: async ({ tx }, { id, store_id, users_id, created_at }) =>
    users_id ? findPresents(tx, { bill: id, store: store_id, member: users_id, at: created_at }) : undefined,
  async run(shop, bill, presents) {
    // One that cannot be given keeps nobody from the others; several cards are given one by one.
    const each = presents.flatMap(found => Array<typeof found>(found.present.card_id ? found.present.number : 1).fill(found))
    for (const { present, from, by, ...customer } of each) {
      await inSavepoint(inPartner(shop, from), `present ${present.id} after bill ${bill.id}`, async there => {
        const member = await memberWithNumber(there, customer)
        const { coupon_id, card_id, number } = present
        if (coupon_id) return giveCoupons(there, member, [{ id: coupon_id, number }], 'record', bill.id)
        const { id: record_id } = await giveCard(there, member, card_id!, `异业联盟：${by}赠送`)
        return there.tx.insert(union_gift).values({ store_id: from, record_id, sale_id: bill.id })
      })
    }
  },
})

const findGifts = prepared(tx =>
  tx
    .select({ id: union_gift.record_id, store: union_gift.store_id })
    .from(union_gift)
    .innerJoin(records, and(eq(records.id, union_gift.record_id), eq(records.refund, 0)))
    .where(eq(union_gift.sale_id, placeholder('bill')))
    .orderBy(union_gift.record_id)
    .prepare('alliance_gifts'),
)

/** The cards go as they came; coupons go with the bill by themselves. What has been used stays. */
export const takeBackPresents = follower({
  name: 'presents of partners',
  find: ({ tx }, { id }) => findGifts(tx, { bill: id }),
  async run(shop, _bill, gifts) {
    for (const { id, store } of gifts) {
      if (!(await isUsed(shop.tx, id))) await inSavepoint(inPartner(shop, store), `card sale ${id}`, there => undoBill(there, id))
    }
  },
})
