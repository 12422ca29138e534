// Which of a member's cards pays for which units of a bill.
import { CardKind, CountLimit } from '@velmora/contract/codes'
import type { Id } from '@velmora/contract/wire'
import { asMoney, Decimal } from '../../platform/money'
import { rulesOf } from '../rules'
import type { Bill, Payer, Quote } from '../types'
import type { Card } from './facts'
import { amount, cardPrice, zero, type Row } from './lines'

/** Kinds whose counts pay by themselves, in this order; box sets pay only where one was chosen. */
const automaticKinds: CardKind[] = [CardKind.duration, CardKind.count, CardKind.choice]

export function payByCounts(rows: Row[], bill: Bill, cards: Card[]): Row[] {
  const rank = (card: Card) => automaticKinds.indexOf(card.card_type)
  const counts = [...cards].sort((a, b) => rank(a) - rank(b) || Number(a.end_time) - Number(b.end_time) || a.id - b.id).flatMap(countsOn)
  const mayPay = ({ line, item }: Row, { card, product_id }: Count) => {
    if (line.box) return card.id === line.box
    // Whoever charges nothing, such as for work that is done again, spares the card, too.
    const free = line.typed && Number(line.price) === 0
    const kindPays =
      bill.card === 'auto' ? !free && automaticKinds.includes(card.card_type) : rulesOf(bill).cards === 'counts' && card.id === bill.card
    return kindPays && product_id === item?.id
  }

  return rows.flatMap(row => {
    if (row.settled) return row
    const paid: Row[] = []
    let rest = row.number
    for (const { card, product_id, purse } of counts.filter(count => mayPay(row, count))) {
      const units = Decimal.min(rest.floor(), purse.left)
      if (!units.gt(0)) continue
      purse.left -= units.toNumber()
      rest = rest.minus(units)
      const use_card = { ...payer(card), item: card.card_type === CardKind.choice ? undefined : product_id }
      // A box set was paid for as a whole: its services have no price of their own.
      const free = card.card_type === CardKind.boxSet && { list: zero, price: zero }
      paid.push({ ...row, ...free, number: units, settled: true, use_card })
    }
    return rest.gt(0) || !paid.length ? [...paid, { ...row, number: rest }] : paid
  })
}

export const payer = ({ id, card_type }: Card): Payer => ({ id, card_type })

interface Count {
  card: Card
  product_id: Id
  purse: { left: number }
}

function countsOn(card: Card): Count[] {
  const shared = { left: card.surplus_number }
  return card.items.map(({ product_id, number, number_type }) => ({
    card,
    product_id,
    purse: card.card_type === CardKind.choice ? shared : { left: number_type === CountLimit.endless ? Infinity : number },
  }))
}

/** Stored value pays whole units: the card whose own price is lowest first, the balance last. */
export function payByUnits(rows: Row[], cards: Card[]): [Row[], Quote['stored']] {
  const cardsOfKind = (kind: CardKind) =>
    cards.filter(card => card.card_type === kind).map(card => ({ card, left: new Decimal(card.use_money) }))
  const discountCards = cardsOfKind(CardKind.discount)
  const balance = cardsOfKind(CardKind.value)

  const paid = rows.flatMap(row => {
    if (row.settled || amount(row).isZero()) return row
    // Add-on services, which are no item, have no price on a card.
    const priced = row.typed && !row.item ? [] : discountCards.map(purse => ({ purse, row: atCardPrice(row, purse.card) }))
    priced.sort((a, b) => amount(a.row).cmp(amount(b.row)) || a.purse.card.id - b.purse.card.id)
    const ways = [...priced, ...balance.map(purse => ({ purse, row }))]

    const parts: Row[] = []
    const size = row.number.isInteger() ? new Decimal(1) : row.number
    let rest = row.number
    for (const { purse, row } of ways) {
      const each = amount({ ...row, number: size })
      const units = each.isZero() ? rest.div(size) : Decimal.min(rest.div(size), purse.left.div(each).floor())
      if (!units.gt(0)) continue
      purse.left = purse.left.minus(each.times(units))
      rest = rest.minus(units.times(size))
      parts.push({ ...row, number: units.times(size), use_card: payer(purse.card) })
    }
    return rest.gt(0) ? [...parts, { ...row, number: rest }] : parts
  })
  return [paid, [...discountCards, ...balance].filter(({ card, left }) => left.lt(card.use_money)).map(paidBy)]
}

const paidBy = ({ card, left }: { card: Card; left: Decimal }) => ({
  card: card.id,
  money: asMoney(new Decimal(card.use_money).minus(left)),
  left: asMoney(left),
})

/** A unit at the card's price, unless somebody typed another, or its coupon makes it cheaper. */
function atCardPrice(row: Row, card: Card): Row {
  const priced = { ...row, price: cardPrice(row, card), graded: zero, vip: zero, coupons: [] }
  return row.typed || (row.coupons.length && amount(row).lte(amount(priced))) ? row : priced
}

/** One card pays as much of what is due as it holds. */
export function payTogether(card: Card, due: Decimal): Quote['stored'] {
  const left = new Decimal(card.use_money).minus(Decimal.min(due, card.use_money))
  return [paidBy({ card, left })]
}
