import type { PricedHandCard, RoomUnit } from '@velmora/contract/rooms/checkouts'
import type { Id } from '@velmora/contract/wire'
import { countOf } from '@/items/choose/useCart'
import { countsAlike } from '@/platform/trade'

export const unitsOf = (cards: PricedHandCard[]): RoomUnit[] => cards.flatMap(({ order }) => order.product)

/** In some trades the first of several units of an item says how many there are; 0: this one says nothing. */
export function countShownOn<Unit extends { product_id: Id; number: number }>(unit: Unit, units: Unit[]): number {
  const same = countsAlike() ? units.filter(({ product_id }) => product_id === unit.product_id) : []
  return same.length > 1 && same[0] === unit ? countOf(same) : 0
}
