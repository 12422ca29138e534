// The records that a bill is priced by. However long the bill is, each question is asked once.
import { CardKind } from '@velmora/contract/codes'
import { and, eq, gt, isNull, lte, ne, or, sql } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { firstImage, labels, product, shownName } from '../../items/schema'
import { coupon, coupon_product, full_minus } from '../../marketing/schema'
import { level_items, levels, lots, users, users_card, users_card_product, users_coupon } from '../../members/schema'
import { gradeLasts } from '../../members/standing'
import type { Tx } from '../../platform/database/database'
import { placeholder, prepared } from '../../platform/database/prepared'
import { isVisible } from '../../platform/database/visible'

const among = (column: PgColumn, name: string) => sql`${column} = any(${placeholder(name)})`
const ordered = sql`${placeholder('ordered')}::boolean`
const caller = (tx: Tx) => ({ tx, store: placeholder('store') })

/** Valid now, or when the bill was opened. */
const isValid = (start: PgColumn, end: PgColumn) =>
  or(
    ...['now', 'opened'].map(moment =>
      and(or(isNull(start), lte(start, placeholder(moment))), or(isNull(end), gt(end, placeholder(moment)))),
    ),
  )

/** Counts that this member holds are good wherever he is served, whether or not that store has the item by now. */
const soldTo = (holder: string) => sql`exists (
  select from ${lots} as sold join ${users_card_product} as held on held.users_card_id = sold.users_card_id
  where sold.users_id = ${placeholder(holder)} and sold.field = 'number' and sold."left" > 0
    and held.product_id = ${product.id} and coalesce(sold.users_card_product_id, held.id) = held.id)`

export const findItems = prepared(tx => {
  const { id, type, name, attr_name, price, vip_price, cost } = product
  return tx
    .select({ id, type, name, attr_name, image: firstImage(), price, vip_price, cost })
    .from(product)
    .where(and(among(id, 'ids'), or(isVisible(caller(tx), 'product', product.store_id), ordered, soldTo('holder'))))
    .prepare('quote_items')
})

export const findLabels = prepared(tx => {
  const { id, name, price } = labels
  return tx
    .select({ id, name, price })
    .from(labels)
    .where(and(among(id, 'ids'), or(isVisible(caller(tx), 'product', labels.store_id), ordered)))
    .prepare('quote_labels')
})

/** A member with his grade, one row for each of the items for which the grade has a price of its own. */
export const findBuyer = prepared(tx => {
  const { money, valid_date, money_reward } = users
  return tx
    .select({ money, valid_date, money_reward, grade: levels, own: level_items })
    .from(users)
    .leftJoin(levels, and(eq(levels.id, users.level_id), isNull(levels.deleted_at), gradeLasts(placeholder('came'))))
    .leftJoin(level_items, and(eq(level_items.level_id, levels.id), among(level_items.product_id, 'ids')))
    .where(and(eq(users.id, placeholder('id')), isNull(users.deleted_at), isVisible(caller(tx), 'users', users.store_id)))
    .prepare('quote_member')
})

/** Cards of these kinds, and those that were chosen: all with the items that are on the bill, box sets with all of theirs. */
export const findCards = prepared(tx => {
  const { users_card_id, product_id } = users_card_product
  return tx
    .select({ card: users_card, item: users_card_product })
    .from(users_card)
    .leftJoin(
      users_card_product,
      and(eq(users_card_id, users_card.id), or(among(product_id, 'ids'), eq(users_card.card_type, CardKind.boxSet))),
    )
    .where(
      and(
        eq(users_card.users_id, placeholder('id')),
        isNull(users_card.deleted_at),
        or(among(users_card.card_type, 'kinds'), among(users_card.id, 'chosen')),
      ),
    )
    .orderBy(users_card.id, users_card_product.id)
    .prepare('quote_cards')
})

/** Coupons that the member can still spend, one row for each of their items. */
export const findCoupons = prepared(tx => {
  const { used_at, deleted_at, start_time, expire_time } = users_coupon
  return tx
    .select({ held: users_coupon, coupon, product: { id: product.id, name: shownName() } })
    .from(users_coupon)
    .innerJoin(coupon, eq(coupon.id, users_coupon.coupon_id))
    .leftJoin(coupon_product, eq(coupon_product.coupon_id, coupon.id))
    .leftJoin(product, eq(product.id, coupon_product.product_id))
    .where(and(eq(users_coupon.users_id, placeholder('id')), isNull(used_at), isNull(deleted_at), isValid(start_time, expire_time)))
    .orderBy(users_coupon.id)
    .prepare('quote_coupons')
})

export const findOffers = prepared(tx => {
  const { id, full, minus, start_time, end_time } = full_minus
  return tx
    .select({ id, full, minus, start_time, end_time })
    .from(full_minus)
    .where(
      and(
        eq(full_minus.store_id, placeholder('store')),
        ne(full_minus.status, 2),
        isNull(full_minus.deleted_at),
        isValid(start_time, end_time),
      ),
    )
    .orderBy(id)
    .prepare('quote_offers')
})
