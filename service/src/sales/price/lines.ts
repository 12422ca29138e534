// The lines of a bill while it is priced, and what one unit of them costs.
import { CardKind, CouponType, OwnPriceKind, ProductKind } from '@velmora/contract/codes'
import type { Id } from '@velmora/contract/wire'
import { cents, Decimal, sum } from '../../platform/money'
import { rulesOf } from '../rules'
import type { Bill, Item, Label, Line, MemberCoupon, Payer } from '../types'
import type { Facts, Card, Grade, Member, OwnPrice } from './facts'

export interface Reduction {
  id: Id
  off: Decimal
}

/** Units of one line that have the same price and the same payer. */
export interface Row {
  line: Line
  index: number
  item?: Item
  labels: Label[]
  number: Decimal
  /** Of one unit: the list price, what its labels add to it, and the price before coupons. */
  list: Decimal
  extra: Decimal
  price: Decimal
  typed: boolean
  /** What the grade took off one unit, or the item's own price for members. */
  graded: Decimal
  vip: Decimal
  /** The coupons that lowered it, each by one unit. */
  coupons: Reduction[]
  /** Paid before, or by counts: no money is due for it. */
  settled: boolean
  use_card?: Payer
}

export const zero = new Decimal(0)

/** What is to be paid for a row. */
export const amount = (row: Row) => row.price.times(row.number).minus(sum(row.coupons.map(coupon => coupon.off)))

/** A line at its list price. */
export function atListPrice(line: Line, index: number, facts: Pick<Facts, 'items' | 'labels'>): Row {
  const found = line.product_id === undefined ? undefined : facts.items.get(line.product_id)
  const item = found && { ...found, ...line.asked, ...(line.spent && { attr_name: line.spent }) }
  const labels = line.addons.flatMap(id => facts.labels.get(id) ?? [])
  const extra = sum(labels.map(label => label.price))
  const list = line.box ? zero : cents(extra.plus(line.charge ?? item?.price ?? line.price ?? 0))
  const number = new Decimal(line.number)
  return {
    line,
    index,
    item,
    labels,
    number,
    list,
    extra,
    price: list,
    typed: false,
    graded: zero,
    vip: zero,
    coupons: [],
    settled: line.paid ?? false,
  }
}

/** The price that this member pays, or his card, unless somebody typed another. */
export function unitPrice(
  row: Row,
  bill: Bill,
  member: Member | undefined,
  payer: Card | undefined,
): Pick<Row, 'price' | 'typed' | 'graded' | 'vip'> {
  const automatic =
    payer?.card_type === CardKind.discount ? { price: cardPrice(row, payer), graded: zero, vip: zero } : memberPrice(row, bill, member)
  if (row.line.price === undefined) return { ...automatic, typed: false }
  const posted = new Decimal(row.line.price)
  const typed =
    row.line.typed ?? (row.item !== undefined && ![automatic.price, ...otherPrices(row, bill, member)].some(price => price.eq(posted)))
  return typed ? { price: posted, graded: zero, vip: zero, typed } : { ...automatic, typed }
}

function memberPrice(row: Row, bill: Bill, member: Member | undefined) {
  if (row.line.agreed) return { price: new Decimal(row.line.agreed), graded: zero, vip: zero }
  const grade = rulesOf(bill).withoutCard && member?.grade?.zk_switch ? undefined : member?.grade
  const gradePrice = grade && ownPrice(row, grade.items)
  if (!gradePrice && member && row.item?.vip_price) {
    const price = cents(row.extra.plus(row.item.vip_price))
    return { price, graded: zero, vip: row.list.minus(price) }
  }
  const price = gradePrice ?? (grade ? atRate(row, generalRate(row, grade)) : row.list)
  return { price, graded: row.list.minus(price), vip: zero }
}

const generalRate = (row: Row, grade: Grade) =>
  !row.item ? grade.zd_radio : row.item.type === ProductKind.goods ? grade.goods_radio : grade.service_radio

/** What a unit costs that this card with its own discount pays. */
export const cardPrice = (row: Row, card: Card) =>
  ownPrice(row, card.prices) ?? (card.only && !card.only.includes(row.item?.id ?? 0) ? row.list : atRate(row, card.discount))

const atRate = (row: Row, radio: number) => cents(row.list.times(radio).div(100))

function ownPrice(row: Row, prices: Map<Id, OwnPrice>): Decimal | undefined {
  const override = row.item && prices.get(row.item.id)
  return override && (override.type === OwnPriceKind.price ? cents(row.extra.plus(override.price!)) : atRate(row, override.radio!))
}

/** Prices that an earlier quote may have given a line: sent back, they were not typed. */
function otherPrices(row: Row, bill: Bill, member: Member | undefined): Decimal[] {
  const cards = (member?.cards ?? []).filter(card => card.card_type === CardKind.discount)
  const coupons = (member?.coupons ?? []).filter(coupon => lowersOneUnit(coupon) && isFor(coupon, row))
  return [row.list, memberPrice(row, bill, member).price, ...cards.map(card => cardPrice(row, card)), ...coupons.map(couponPrice)]
}

/** Gift and special-price coupons lower one unit of a line, the others what is left of the bill. */
export const lowersOneUnit = (coupon: MemberCoupon) => coupon.type === CouponType.gift || coupon.type === CouponType.specialPrice
export const isFor = (coupon: MemberCoupon, row: Row) => coupon.products.some(product => product.id === row.item?.id)
/** What a line's coupon leaves to pay for a unit. */
export const couponPrice = (coupon: MemberCoupon) => new Decimal(coupon.type === CouponType.gift ? 0 : coupon.bargain_price)
