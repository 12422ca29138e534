// Items of a card that pays with counts, while it is being deducted from.
import { CardKind, CardThatPays, CountLimit } from '@velmora/contract/codes'
import type { MemberCardItem } from '@velmora/contract/members/cards'
import { jsonText, type Id, type Money } from '@velmora/contract/wire'
import { toast } from '@/platform/feedback'
import { sentStaff, type LineStaff } from '@/staff/lineStaff'
import { chargedLines } from '@/staff/useCommission'

/** An item on the card, with how many are to be deducted now. */
export interface CountLine extends MemberCardItem {
  numberadd: number
  staff: LineStaff[]
  /** The item's price when the bill was opened. */
  localprice: Money
}

/** An item of which nothing is taken yet. */
export const newCountLine = (item: MemberCardItem): CountLine => ({ ...item, numberadd: 0, staff: [], localprice: item.product.price })

/** How many there are of an item. `shared` is what is left for it on a card whose items share their counts. */
export function limitOf({ number, number_type }: CountLine, kind: CardKind, shared: number): number {
  if (kind === CardKind.choice) return shared
  return number_type === CountLimit.endless ? Infinity : number
}

/** How many are taken. What is typed beyond the limit is gone, one tap too many changes nothing. One fewer is always right: another phone may have left less than that. */
export function countWithin(limit: number, wanted: number | string, before: number, refusal = '剩余次数不足'): number {
  if (Number(wanted) <= limit || (typeof wanted === 'number' && wanted < before)) return Number(wanted)
  toast(refusal)
  return typeof wanted === 'string' ? 0 : before
}

/** What the employees of these lines are to be rewarded for. A box set rewards each line by itself. */
export function rewardFor(users_id: Id, card_type: CardKind, lines: CountLine[]) {
  const [{ product, card_id, numberadd, staff }] = lines as [CountLine]
  const served =
    card_type === CardKind.boxSet
      ? {
          event: CardThatPays.boxSet,
          card: jsonText({ product_id: product.id, card_id, price: '0', number: numberadd, staff: sentStaff(staff) }),
        }
      : {
          event: CardThatPays.counts,
          // Of several cards with the same item, each may have cost something else.
          card_id,
          products: chargedLines(
            lines.map(({ product, numberadd: number, staff }) => ({ id: product.id, price: product.price, number, staff })),
          ),
        }
  return { type: 'consume' as const, users_id, card_type, ...served }
}
