// What a receipt says of the cards that paid.
import { CardKind } from '@velmora/contract/codes'
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, inArray } from 'drizzle-orm'
import { card_types } from '../../cards/schema'
import { users_card, users_card_product } from '../../members/schema'
import { idsOf } from '../../platform/database/rows'
import { refuse, type Shop } from '../../platform/shop'
import type { Quote, QuoteLine } from '../types'

export interface CardsUsed {
  /** Each unit that a card paid, and how many counts are left. */
  use_card: { card_id: Id; card_type: CardKind; product_id: Id; card_surplus_number: number; card: { card: { name: string } } }[]
  /** The balance, and the cards that have a discount of their own. */
  used_card: { yue: Taken; zhekou: (Taken & { name: string })[] }
}

interface Taken {
  use_money: Money
  balance: Money
}

export const paidByCounts = ({ use_card }: QuoteLine) =>
  use_card !== undefined && use_card.card_type !== CardKind.value && use_card.card_type !== CardKind.discount

/** Each is a line of the receipt. */
const mostUnits = 10_000

export async function cardsUsed({ tx }: Shop, lines: QuoteLine[], { stored }: Quote): Promise<CardsUsed> {
  const paid = lines.flatMap(({ use_card, item, number }) =>
    use_card ? { ...use_card, product_id: item?.id ?? use_card.item ?? 0, number: Number(number) } : [],
  )
  if (paid.reduce((sum, { number }) => sum + number, 0) > mostUnits) refuse(`一单最多用卡支付${mostUnits}件，请分开结账`)
  const rows = paid.length
    ? await tx
        .select({ card: users_card, name: card_types.name, item: users_card_product })
        .from(users_card)
        .innerJoin(card_types, eq(card_types.id, users_card.card_id))
        .leftJoin(
          users_card_product,
          and(
            eq(users_card_product.users_card_id, users_card.id),
            inArray(
              users_card_product.product_id,
              paid.map(one => one.product_id),
            ),
          ),
        )
        .where(inArray(users_card.id, idsOf(paid)))
    : []
  const find = (id: Id, product_id?: Id) =>
    rows.find(({ card, item }) => card.id === id && (!product_id || item?.product_id === product_id))
  const nameOf = (id: Id) => find(id)?.card.card.name ?? find(id)?.name ?? ''

  const taken = stored.map(({ card, money, left }) => ({
    type: find(card)?.card.card_type,
    name: nameOf(card),
    use_money: money,
    balance: left,
  }))
  const balance = taken.find(({ type }) => type === CardKind.value)
  return {
    use_card: paid.flatMap(({ id, card_type, product_id, number }) => {
      const left = (card_type === CardKind.choice ? undefined : find(id, product_id)?.item?.number) ?? find(id)?.card.surplus_number ?? 0
      return Array.from({ length: Math.ceil(number) }, () => ({
        card_id: id,
        card_type,
        product_id,
        card_surplus_number: left,
        card: { card: { name: nameOf(id) } },
      }))
    }),
    used_card: {
      yue: { use_money: balance?.use_money ?? '0.00', balance: balance?.balance ?? '0.00' },
      zhekou: taken.filter(({ type }) => type === CardKind.discount).map(({ name, use_money, balance }) => ({ name, use_money, balance })),
    },
  }
}
