// What a bill costs. Each step works on what the one before left;
// every unit price and every step's result is rounded half up to cents.
import { CardKind, CouponType } from '@velmora/contract/codes'
import { asMoney, Decimal, sum } from '../../platform/money'
import { rulesOf } from '../rules'
import type { Bill, Payer, Quote, QuoteLine } from '../types'
import type { Facts } from './facts'
import { amount, atListPrice, lowersOneUnit, unitPrice, type Row } from './lines'
import { payByCounts, payByUnits, payer, payTogether } from './paying-cards'
import { choose, lowerLines, reduction, total } from './reductions'

export function priceBill(bill: Bill, facts: Facts): Quote {
  const quote = reckon(bill, facts)
  if (facts.coupon_scope || !quote.lines.some(line => line.use_card)) return quote
  return reckon(bill, { ...facts, member: { ...facts.member!, coupons: [] } })
}

function reckon(bill: Bill, facts: Facts): Quote {
  const member = bill.guest ? undefined : facts.member
  const cards = member?.cards ?? []
  const balance = cards.find(card => card.card_type === CardKind.value)
  // Stored value pays a bill as a whole, with one card; elsewhere cards pay line by line.
  const billCard =
    rulesOf(bill).cards !== 'whole' ? undefined : bill.card === 'balance' ? balance : cards.find(card => card.id === bill.card)
  const coupons = (member?.coupons ?? []).filter(coupon => rulesOf(bill).cards !== 'whole' || !lowersOneUnit(coupon))

  const listed = bill.lines.map((line, index) => atListPrice(line, index, facts))
  const counted = payByCounts(listed, bill, cards)
  const charged = counted.filter(row => !row.line.paid)
  const list = total(charged, row => row.list.times(row.number))
  let rows = counted.map(row => (row.settled ? row : { ...row, ...unitPrice(row, bill, member, billCard) }))
  const ofType = (type: CouponType) => coupons.filter(coupon => coupon.type === type)
  rows = lowerLines(rows, ofType(CouponType.gift), bill.gift, bill)
  rows = lowerLines(rows, ofType(CouponType.specialPrice), bill.special, bill)

  let stored: Quote['stored'] = []
  if (bill.card === 'auto' && rulesOf(bill).cards !== 'counts') [rows, stored] = payByUnits(rows, cards)
  const open = rows.filter(row => !row.settled)
  const unpaid = open.filter(row => !row.use_card)
  if (billCard) stored = payTogether(billCard, total(unpaid, amount))
  const used = sum(stored.map(card => card.money))
  const rest = total(unpaid, amount).minus(billCard ? used : 0)

  const lowering = coupons.map(coupon => ({ ...coupon, off: reduction(coupon, rest, unpaid, open) }))
  const forBill = lowering.filter(coupon => !lowersOneUnit(coupon))
  const coupon = choose(forBill, bill.coupon, bill)
  const afterCoupon = rest.minus(coupon?.off ?? 0)

  const offers = rulesOf(bill).strictOffers && !member ? [] : facts.offers.filter(offer => rest.gt(0) && rest.gte(offer.full))
  const reached = offers.map(offer => ({ ...offer, off: Decimal.min(offer.minus, afterCoupon) }))
  const offer = choose(reached, bill.full_minus, bill)
  const afterOffer = afterCoupon.minus(offer?.off ?? 0)

  const most = bill.reward === true ? afterOffer : bill.reward || 0
  const reward = Decimal.min(member?.money_reward ?? 0, most, afterOffer)
  const before = afterOffer.minus(reward)
  const paysAll = billCard && used.gt(0) ? payer(billCard) : undefined
  return {
    lines: rows.map((row, place) => quoteLine(row, bill, paysAll, rows[place - 1]?.index === row.index)),
    list: asMoney(list),
    level: asMoney(total(open, row => row.price.times(row.number))),
    graded: lowered(open, 'graded'),
    vip: lowered(open, 'vip'),
    used: asMoney(used),
    stored,
    rest: asMoney(rest),
    coupons: [...rows.flatMap(row => row.coupons), ...(coupon ? [coupon] : [])].map(({ id, off }) => ({ id, off: asMoney(off) })),
    offer: offer && { ...offer, off: asMoney(offer.off) },
    offers,
    usable: coupons.filter((_, place) => lowering[place]!.off.gt(0)),
    reward: asMoney(reward),
    memberHad: { reward: member?.money_reward ?? '0.00', balance: balance?.use_money ?? '0.00' },
    beforeDiscount: asMoney(before),
    due: asMoney(before.minus(Decimal.min(bill.discount, before))),
  }
}

function lowered(rows: Row[], by: 'graded' | 'vip') {
  const off = total(rows, row => row[by].times(row.number))
  return asMoney(Decimal.max(0, off))
}

function quoteLine(row: Row, bill: Bill, paysAll: Payer | undefined, continued: boolean): QuoteLine {
  const { line, index, item, labels, number, list, typed, settled, coupons, use_card = settled ? undefined : paysAll } = row
  // What is settled keeps the price that was shown.
  const price = settled && (line.paid || line.typed !== false) ? new Decimal(line.price ?? list) : row.price
  return {
    ...line,
    index,
    item,
    labels,
    number: number.toString(),
    old_price: asMoney(list),
    level_price: asMoney(price),
    price: asMoney(rulesOf(bill).showsCoupons ? price.minus(sum(coupons.map(coupon => coupon.off))) : price),
    // Else the next quote would show its list price again.
    typed: typed || (settled && !line.paid && line.typed === true),
    // Amounts typed for the staff of a line count once, however many cards pay it.
    staffs: continued
      ? line.staffs.map(staff => ({ ...staff, money: staff.money && '0.00', achievement: staff.achievement && '0.00' }))
      : line.staffs,
    coupon: coupons[0]?.id,
    use_card,
  }
}
