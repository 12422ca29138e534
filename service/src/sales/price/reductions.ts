// What coupons and offers take off a bill.
import { CouponType } from '@velmora/contract/codes'
import { cents, Decimal, sum } from '../../platform/money'
import { rulesOf, type Rules } from '../rules'
import type { Bill, MemberCoupon, Want } from '../types'
import { amount, couponPrice, isFor, lowersOneUnit, type Reduction, type Row } from './lines'

export const total = (rows: Row[], of: (row: Row) => Decimal) => cents(sum(rows.map(of)))

/** The largest reduction, then the one with the lowest id. */
export function choose<T extends Reduction>(all: T[], want: Want, { instead }: Bill): T | undefined {
  const reached = all.filter(one => one.off.gt(0)).sort((a, b) => b.off.cmp(a.off) || a.id - b.id)
  if (want === 'none') return
  if (want === 'best') return reached[0]
  return reached.find(one => want.includes(one.id)) ?? (instead && reached[0])
}

/** What a coupon would take off if it were the only one. `open`: the lines that money pays; `unpaid`: those that no card pays, of which `rest` is due. */
export function reduction(coupon: MemberCoupon, rest: Decimal, unpaid: Row[], open: Row[]): Decimal {
  if (lowersOneUnit(coupon))
    return Decimal.max(0, ...open.filter(row => isFor(coupon, row)).map(row => row.price.minus(couponPrice(coupon))))
  if (coupon.type === CouponType.fullMinus) return rest.gte(coupon.full) ? Decimal.min(coupon.reduce, rest) : new Decimal(0)
  const base = coupon.products.length
    ? Decimal.min(
        rest,
        total(
          unpaid.filter(row => isFor(coupon, row)),
          amount,
        ),
      )
    : rest
  return cents(base.times(100 - coupon.discount).div(100))
}

/** Spends gift or special-price coupons, each on the dearest unit that no other coupon has lowered. */
export function lowerLines(rows: Row[], coupons: MemberCoupon[], want: Want, bill: Bill): Row[] {
  const all = [...coupons].sort((a, b) => couponPrice(a).cmp(couponPrice(b)) || a.id - b.id)
  const spend = (some: MemberCoupon[]) => some.reduce((rows, coupon) => lowerUnit(rows, coupon, rulesOf(bill)), rows)
  if (want === 'none') return rows
  if (want === 'best') return spend(all)
  const lowered = spend(all.filter(coupon => want.includes(coupon.id)))
  return lowered === rows && bill.instead ? spend(all) : lowered
}

function lowerUnit(rows: Row[], coupon: MemberCoupon, { showsCoupons, finalPrices }: Rules): Row[] {
  const units = (row: Row) => row.number.minus(row.coupons.length)
  const mayLower = (row: Row) => !row.settled && !(finalPrices && row.typed) && units(row).gte(1) && isFor(coupon, row)
  const [dearest] = rows.filter(mayLower).sort((a, b) => b.price.cmp(a.price))
  const off = dearest?.price.minus(couponPrice(coupon))
  if (!dearest || !off?.gt(0)) return rows
  const lowered = { ...dearest, coupons: [...dearest.coupons, { id: coupon.id, off }] }
  const others = dearest.number.minus(1)
  // Where its price is shown, the unit gets a row of its own.
  const instead =
    showsCoupons && others.gt(0)
      ? [
          { ...lowered, number: new Decimal(1) },
          { ...dearest, number: others },
        ]
      : [lowered]
  return rows.flatMap(row => (row === dearest ? instead : row))
}
