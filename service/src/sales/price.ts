// What a bill costs. Each step works on what the one before left;
// every unit price and every step's result is rounded half up to cents.
import type { Id } from '@velmora/contract/wire'
import { asMoney, cents, Decimal, sum } from '../platform/money'
import type { Book } from './book'
import { payByCounts, payByUnits, payer } from './paying-cards'
import { amount, couponPrice, isFor, listed, onLine, unitPrice, type Row } from './rows'
import type { Bill, MemberCoupon, Payer, Quote, QuoteLine, Want } from './types'

export function priceBill(bill: Bill, book: Book): Quote {
  const quote = reckon(bill, book)
  if (book.coupon_scope || !quote.lines.some(line => line.use_card)) return quote
  return reckon(bill, { ...book, member: { ...book.member!, coupons: [] } })
}

function reckon(bill: Bill, book: Book): Quote {
  const member = bill.guest ? undefined : book.member
  const cards = member?.cards ?? []
  // Stored value pays a bill as a whole, with one card; elsewhere cards pay line by line.
  const chosen = bill.from === 'stored' ? cards.find(card => (bill.card === 'balance' ? card.card_type === 2 : card.id === bill.card)) : undefined
  const coupons = (member?.coupons ?? []).filter(coupon => bill.from !== 'stored' || !onLine(coupon))

  let rows = bill.lines.map((line, index) => listed(line, index, book))
  const list = total(rows.filter(row => !row.line.paid), row => row.list.times(row.number))

  rows = payByCounts(rows, bill, cards).map(row => (row.settled ? row : { ...row, ...unitPrice(row, bill, member, chosen) }))

  const spent = [...lowerLines(rows, coupons, 2, bill.gift, bill), ...lowerLines(rows, coupons, 4, bill.special, bill)]

  let stored: Quote['stored'] = []
  if (bill.card === 'auto' && bill.from !== 'batch') [rows, stored] = payByUnits(rows, cards)
  const open = rows.filter(row => !row.settled)
  const unpaid = open.filter(row => !row.use_card)
  let rest = total(unpaid, amount)
  if (chosen) {
    const money = Decimal.min(rest, chosen.use_money)
    stored = [{ card: chosen.id, money: asMoney(money), left: asMoney(new Decimal(chosen.use_money).minus(money)) }]
    rest = rest.minus(money)
  }

  const lowering = coupons.map(coupon => ({ ...coupon, off: reduction(coupon, rest, unpaid, open) }))
  const coupon = choose(lowering.filter(coupon => !onLine(coupon)), bill.coupon, bill)
  const afterCoupon = rest.minus(coupon?.off ?? 0)

  const offers = bill.from === 'laundry' && !member ? [] : book.offers.filter(offer => rest.gt(0) && rest.gte(offer.full))
  const offer = choose(offers.map(offer => ({ ...offer, off: Decimal.min(offer.minus, afterCoupon) })), bill.full_minus, bill)
  const afterOffer = afterCoupon.minus(offer?.off ?? 0)

  const reward = bill.reward && member ? Decimal.min(member.money_reward, afterOffer) : new Decimal(0)
  const before = afterOffer.minus(reward)
  return {
    lines: rows.map((row, place) => quoteLine(row, bill, chosen && Number(chosen.use_money) ? payer(chosen) : undefined, rows[place - 1]?.index === row.index)),
    list: asMoney(list),
    level: asMoney(total(open, row => row.price.times(row.number))),
    graded: asMoney(Decimal.max(0, total(open, row => row.graded.times(row.number)))),
    used: asMoney(sum(stored.map(card => card.money))),
    stored,
    rest: asMoney(rest),
    coupons: [...spent, ...(coupon ? [coupon] : [])].map(({ id, off }) => ({ id, off: asMoney(off) })),
    offer: offer && { ...offer, off: asMoney(offer.off) },
    offers,
    usable: coupons.filter((_, place) => lowering[place]!.off.gt(0)),
    reward: asMoney(reward),
    holds: { reward: member?.money_reward ?? '0.00', balance: cards.find(card => card.card_type === 2)?.use_money ?? '0.00' },
    before: asMoney(before),
    due: asMoney(before.minus(Decimal.min(bill.discount, before))),
  }
}

const total = (rows: Row[], of: (row: Row) => Decimal) => cents(sum(rows.map(of)))

interface Reduction {
  id: Id
  off: Decimal
}

/** The largest reduction, then the one with the lowest id. */
function choose<T extends Reduction>(all: T[], want: Want, { instead }: Bill): T | undefined {
  const [best, ...others] = [...all].filter(one => one.off.gt(0)).sort((a, b) => b.off.cmp(a.off) || a.id - b.id)
  if (want === 'none' || !best) return
  return want === 'best' ? best : ([best, ...others].find(one => want.includes(one.id)) ?? (instead && best))
}

/** What a coupon would take off the bill if it were the only one. */
function reduction(coupon: MemberCoupon, rest: Decimal, unpaid: Row[], open: Row[]): Decimal {
  if (onLine(coupon)) return Decimal.max(0, ...open.filter(row => isFor(coupon, row)).map(row => row.price.minus(couponPrice(coupon))))
  if (coupon.type === 1) return rest.gte(coupon.full) ? Decimal.min(coupon.reduce, rest) : new Decimal(0)
  const base = coupon.products.length ? Decimal.min(rest, total(unpaid.filter(row => isFor(coupon, row)), amount)) : rest
  return cents(base.times(100 - coupon.discount).div(100))
}

/** Checkouts that show in a line's price what its coupon took off. */
const couponsShow = new Set(['room', 'hand', 'car', 'laundry'])

/** Spends gift or special-price coupons, each on the dearest unit that no other coupon has lowered. */
function lowerLines(rows: Row[], coupons: MemberCoupon[], type: number, want: Want, bill: Bill): Reduction[] {
  const all = coupons.filter(coupon => coupon.type === type).sort((a, b) => couponPrice(a).cmp(couponPrice(b)) || a.id - b.id)
  const spend = (coupon: MemberCoupon) => {
    const [row] = rows.filter(row => !row.settled && row.free > 0 && isFor(coupon, row)).sort((a, b) => b.price.cmp(a.price))
    const off = row?.price.minus(couponPrice(coupon))
    if (!row || !off?.gt(0)) return []
    const unit = couponsShow.has(bill.from) && row.number.gt(1) ? split(rows, row) : row
    unit.off = unit.off.plus(off)
    unit.free--
    unit.coupon = coupon.id
    return { id: coupon.id, off }
  }
  if (want === 'none') return []
  if (want === 'best') return all.flatMap(spend)
  const spent = all.filter(coupon => want.includes(coupon.id)).flatMap(spend)
  return spent.length || !bill.instead ? spent : all.flatMap(spend)
}

/** Makes one unit a row of its own. */
function split(rows: Row[], row: Row): Row {
  const unit = { ...row, number: new Decimal(1), free: 1 }
  rows.splice(rows.indexOf(row), 0, unit)
  row.number = row.number.minus(1)
  row.free--
  return unit
}

function quoteLine(row: Row, bill: Bill, paysAll: Payer | undefined, continued: boolean): QuoteLine {
  const { line, index, item, labels, coupon, use_card = row.settled ? undefined : paysAll } = row
  // What is settled keeps the price that was shown.
  const shown = row.settled && (line.paid || line.typed !== false) ? (line.price ?? row.list) : row.price
  return {
    ...line,
    index,
    item,
    labels,
    number: row.number.toString(),
    old_price: asMoney(row.list),
    level_price: asMoney(shown),
    price: asMoney(coupon && couponsShow.has(bill.from) ? row.price.minus(row.off) : shown),
    typed: row.typed,
    // Amounts typed for the staff of a line count once, however many cards pay it.
    staffs: continued ? line.staffs.map(staff => ({ ...staff, money: staff.money && '0.00', achievement: staff.achievement && '0.00' })) : line.staffs,
    coupon,
    use_card,
  }
}
