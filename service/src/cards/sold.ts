// What a member's card keeps of the type that it was sold as, so that later changes of the catalogue do not touch it.
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq } from 'drizzle-orm'
import { refuse, unknown, type Shop } from '../platform/shop'
import { isVisible } from '../platform/visible'
import { card_jobs, card_prices, card_types } from './schema'

export interface SoldCard {
  id: Id
  type: number
  name: string
  price: Money
  usable: Money
  /** For cards with a discount of their own: the general rate, and items with another rate (`type` 0) or a price (1). */
  discount: number
  product_set: { product_id: Id; type: number; radio: number | null; price: Money | null }[]
  /** What those earn who serve a box set, and whether each earns all of it (1) or they share it (2). */
  job_set: { job_id: Id; money: Money; zd_money: Money }[]
  compute_mode: number
}

export async function cardToSell(shop: Shop, id: Id): Promise<SoldCard> {
  const { tx } = shop
  const { type, name, price, usable, discount, compute_mode } = card_types
  const [card] = await tx
    .select({ id: card_types.id, type, name, price, usable, discount, compute_mode })
    .from(card_types)
    .where(and(eq(card_types.id, id), isVisible(shop, 'card', card_types.store_id)))
  if (!card) refuse(unknown)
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
  }
}
