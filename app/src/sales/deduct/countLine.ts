// Items of a card that pays with counts, while it is being deducted from.
import { CardKind } from '@velmora/contract/codes'
import type { MemberCardItem } from '@velmora/contract/members/cards'
import { jsonText, type Id, type Money } from '@velmora/contract/wire'
import { nextTick } from 'vue'
import { toast } from '@/platform/feedback'
import { sentStaff, type LineStaff } from '@/staff/lineStaff'
import { chargedLines } from '@/staff/useCommission'

/** An item on the card, with how many are to be deducted now. */
export interface CountLine extends MemberCardItem {
  numberadd: number | string
  staff: LineStaff[]
  /** The item's price when the bill was opened. */
  localprice: Money
}

/** How many there are of an item. `shared` is what is left for it on a card whose items share their counts. */
export function limitOf({ number, number_type }: CountLine, kind: CardKind, shared: number): number {
  if (kind === CardKind.choice) return shared
  return number_type === 1 ? number : Infinity
}

/** Sets how many are taken. What is typed beyond the limit is gone, one tap too many changes nothing. */
export async function countWithin(
  limit: number,
  wanted: number | string,
  before: number | string,
  set: (count: number | string) => void,
  refusal = '剩余次数不足',
) {
  const typed = typeof wanted === 'string'
  // The field shows what was typed, so that it takes the correction.
  set(wanted)
  await nextTick()
  const count = Number(typed ? wanted.replace(/\D/g, '') : wanted)
  set(count <= limit ? count : typed ? 0 : before)
  if (count > limit) toast(refusal)
}

/** What the employees of these lines are to be rewarded for. A box set rewards each line by itself. */
export function rewardFor(users_id: Id, card_type: CardKind, lines: CountLine[]) {
  const [{ product, card_id, numberadd, staff }] = lines as [CountLine]
  const served =
    card_type === CardKind.boxSet
      ? { event: 3, card: jsonText({ product_id: product.id, card_id, price: '0', number: Number(numberadd), staff: sentStaff(staff) }) }
      : {
          event: 1,
          products: chargedLines(
            lines.map(({ product, numberadd: number, staff }) => ({ id: product.id, price: product.price, number, staff })),
          ),
        }
  return { type: 'consume' as const, users_id, card_type, ...served }
}
