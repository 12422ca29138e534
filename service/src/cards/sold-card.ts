// What a member's card keeps of the type that it was sold as, so that later changes of the catalogue do not touch it.
import { CardKind, type CountLimit, type GradeTerm, type OwnPriceKind, type ProductKind } from '@velmora/contract/codes'
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, isNull, ne } from 'drizzle-orm'
import { product, shownName } from '../items/schema'
import { coupon } from '../marketing/schema'
import { levels } from '../members/schema'
import { ownRows } from '../platform/database/rows'
import { refuse, type Shop } from '../platform/shop'
import { card_coupons, card_items, card_jobs, card_prices, card_types } from './schema'

export interface SoldCard {
  id: Id
  type: CardKind
  name: string
  price: Money
  usable: Money
  /** For cards with a discount of their own: the general rate, and items with a rate or a price of theirs. */
  discount: number
  product_set: { product_id: Id; type: OwnPriceKind; radio: number | null; price: Money | null }[]
  /** 1: the general rate holds for everything; 2: only for the card's items. */
  apply_product: number
  /** What those earn who serve a box set, and whether each earns all of it (1) or they share it (2). */
  job_set: { job_id: Id; money: Money; zd_money: Money }[]
  compute_mode: number
  /** Counts that any of its items may use. */
  number: number
  items: SoldItem[]
  coupons: { id: Id; number: number }[]
  level_id: Id | null
  level_name: string | null
  duration: number
  /** 1 days, 2 months, 3 years. */
  duration_unit: number
  duration_type: GradeTerm
}

export interface SoldItem {
  id: Id
  name: string
  type: ProductKind
  price: Money
  number: number
  number_type: CountLimit
}

export async function cardToSell(shop: Shop, id: Id): Promise<SoldCard> {
  const { tx } = shop
  const { type, name, price, usable, discount, apply_product, compute_mode, duration, duration_unit, duration_type } = card_types
  const columns = {
    type,
    name,
    price,
    usable,
    discount,
    apply_product,
    compute_mode,
    level_id: levels.id,
    duration,
    duration_unit,
    duration_type,
    number: card_types.number,
    level_name: levels.name,
  }
  const [card] = await tx
    .select({ id: card_types.id, ...columns })
    .from(card_types)
    .leftJoin(levels, and(eq(levels.id, card_types.level_id), isNull(levels.deleted_at)))
    .where(and(eq(card_types.id, id), ne(card_types.store_id, 0), ownRows(shop, card_types, 'card')))
  if (!card) refuse('该卡项已删除')
  if (card.type === CardKind.equity && !card.level_id) refuse('该卡项的会员等级已删除')
  const { number, number_type } = card_items
  return {
    ...card,
    product_set: await tx
      .select({ product_id: card_prices.product_id, type: card_prices.type, radio: card_prices.radio, price: card_prices.price })
      .from(card_prices)
      .where(eq(card_prices.card_id, id)),
    job_set: await tx
      .select({ job_id: card_jobs.job_id, money: card_jobs.money, zd_money: card_jobs.zd_money })
      .from(card_jobs)
      .where(eq(card_jobs.card_id, id)),
    items: await tx
      .select({ id: product.id, name: shownName(), type: product.type, price: product.price, number, number_type })
      .from(card_items)
      .innerJoin(product, eq(product.id, card_items.product_id))
      .where(eq(card_items.card_id, id))
      .orderBy(card_items.product_id),
    // One that the store has given up is no longer part of the card.
    coupons: await tx
      .select({ id: coupon.id, number: card_coupons.number })
      .from(card_coupons)
      .innerJoin(coupon, eq(coupon.id, card_coupons.coupon_id))
      .where(and(eq(card_coupons.card_id, id), isNull(coupon.deleted_at))),
  }
}
