// Which of a member's cards pays for which units of a bill.
import type { Id } from '@velmora/contract/wire'
import { asMoney, Decimal } from '../platform/money'
import type { Card } from './book'
import { amount, cardPrice, type Row } from './rows'
import type { Bill, Payer, Quote } from './types'

/** Kinds whose counts pay by themselves, in this order; box sets pay only where one was chosen. */
const byThemselves = [3, 1, 7]

export function payByCounts(rows: Row[], bill: Bill, cards: Card[]): Row[] {
  const place = (card: Card) => byThemselves.indexOf(card.card_type)
  const counts = [...cards]
    .sort((a, b) => place(a) - place(b) || Number(a.end_time) - Number(b.end_time) || a.id - b.id)
    .flatMap(countsOn)
  const mayPay = (row: Row) => (count: Count) =>
    row.line.box
      ? count.card.id === row.line.box
      : count.product_id === row.item?.id && (bill.card === 'auto' ? place(count.card) >= 0 : bill.from === 'count' && count.card.id === bill.card)

  return rows.flatMap(row => {
    if (row.settled) return row
    const paid: Row[] = []
    let rest = row.number
    for (const count of counts.filter(mayPay(row))) {
      const units = Decimal.min(rest.floor(), count.purse.left)
      if (!units.gt(0)) continue
      count.purse.left -= units.toNumber()
      rest = rest.minus(units)
      const { id, card_type } = count.card
      paid.push({ ...row, number: units, settled: true, use_card: { id, card_type, item: card_type === 7 ? undefined : count.product_id } })
    }
    return rest.gt(0) || !paid.length ? [...paid, { ...row, number: rest, free: rest.floor().toNumber() }] : paid
  })
}

/** A card that pays with stored value. */
export const payer = ({ id, card_type }: Card): Payer => ({ id, card_type })

interface Count {
  product_id: Id
  card: Card
  purse: { left: number }
}

function countsOn(card: Card): Count[] {
  const shared = { left: card.surplus_number }
  return card.items.map(({ product_id, number, number_type }) => ({
    product_id,
    card,
    purse: card.card_type === 7 ? shared : { left: number_type === 2 ? Infinity : number },
  }))
}

/** Stored value pays whole units: the card with the lowest price of its own first, the balance last. */
export function payByUnits(rows: Row[], cards: Card[]): [Row[], Quote['stored']] {
  const purses = cards.filter(card => card.card_type === 2 || card.card_type === 4).map(card => ({ card, left: new Decimal(card.use_money) }))
  const balance = purses.filter(({ card }) => card.card_type === 2)
  const own = purses.filter(({ card }) => card.card_type === 4)

  const paid = rows.flatMap(row => {
    if (row.settled || amount(row).isZero()) return row
    // Typed prices and coupons hold whoever pays. Only the balance pays add-on services, which are no item.
    const fixed = row.typed || row.coupon !== undefined
    const priced = own.map(purse => ({ purse, row: fixed ? row : { ...row, price: cardPrice(row, purse.card), graded: new Decimal(0) } }))
    priced.sort((a, b) => a.row.price.cmp(b.row.price) || a.purse.card.id - b.purse.card.id)
    const ways = [...(row.typed && !row.item ? [] : priced), ...balance.map(purse => ({ purse, row }))]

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
  const used = purses.filter(({ card, left }) => left.lt(card.use_money))
  return [paid, used.map(({ card, left }) => ({ card: card.id, money: asMoney(new Decimal(card.use_money).minus(left)), left: asMoney(left) }))]
}
