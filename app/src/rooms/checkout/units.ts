import { IndustryId } from '@velmora/contract/codes'
import { asMoney, sum } from '@velmora/contract/money'
import type { PricedHandCard, RoomUnit } from '@velmora/contract/rooms/checkouts'
import type { Id } from '@velmora/contract/wire'
import { isTrade } from '@/platform/trade'
import type { RoomBill } from '@/printing/receipt/data'

export const unitsOf = (cards: PricedHandCard[]): RoomUnit[] => cards.flatMap(({ order }) => order.product)

/** These trades count units that are alike. */
const mergesUnits = () => isTrade(IndustryId.bathing, IndustryId.drinks)

/** There, the first of several units of an item says how many there are; 0: this one says nothing. */
export function countShownOn<Unit extends { product_id: Id }>(unit: Unit, units: Unit[]): number {
  const same = mergesUnits() ? units.filter(({ product_id }) => product_id === unit.product_id) : []
  return same.length > 1 && same[0] === unit ? same.length : 0
}

type ReceiptLine = NonNullable<RoomBill['products']>[number]
const isPlain = ({ use_card, use_coupon_type, paid }: ReceiptLine) => !use_card && !use_coupon_type && !paid

/** There, a receipt has them in one line, but for those that a card or a coupon pays, or that were paid before. */
export function receiptUnits(units: RoomUnit[]): ReceiptLine[] {
  const rows: ReceiptLine[] = []
  for (const { product, use_coupon_type, ...unit } of units) {
    const plain = mergesUnits() && !use_coupon_type && isPlain(unit)
    const same = plain && rows.find(one => one.product_id === unit.product_id && isPlain(one))
    if (same) Object.assign(same, { number: same.number! + unit.number, price: asMoney(sum([same.price!, unit.price])) })
    else rows.push({ ...unit, product_id: unit.product_id!, product: product ?? {}, use_coupon_type: use_coupon_type || undefined })
  }
  return rows
}
