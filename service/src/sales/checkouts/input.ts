// What the checkouts post, read as parts of a bill.
import { PaymentMethodId } from '@velmora/contract/codes'
import type { BillLine, OfferChoice, SoldLine } from '@velmora/contract/sales/bill'
import type { BillInfo, BillPayment, StaffArrRow, TakesDeposits } from '@velmora/contract/sales/checkouts'
import type { SalesCalls } from '@velmora/contract/sales/index'
import type { Id, Money } from '@velmora/contract/wire'
import { z } from 'zod'
import { readTime } from '../../platform/dates'
import type { Read } from '../../platform/http/calls'
import { code, flag, id, json, lines, maybe, moment, money, text, units, wrongNumber } from '../../platform/input'
import { refuse, type Shop } from '../../platform/shop'
import type { Staff } from '../../staff/earnings'
import { readChoice, sentChoice } from '../price/choice'
import { returnNamed } from '../settle/charge'
import type { Bill, Line, Pay } from '../types'

/** What a checkout posts, with its JSON texts read. */
export type Sent<Path extends keyof SalesCalls> = Read<SalesCalls[Path]['sent']>

/** Older phones send neither the labels of a line nor whether its price was typed. */
export const sentLine = z.object({
  id,
  number: money.refine(number => Number(number) < 100_000, wrongNumber),
  price: maybe(money),
  addons: json(lines(z.union([id, z.object({ id }).transform(label => label.id)])), []),
  typed: flag.optional(),
})

export const soldLine = sentLine.extend({ staff: lines(id).default([]) })

/** The first quote of a bill has prices from the catalogue, so none of them can have been typed. */
export const postedLine = ({ id, number, price, addons, typed }: BillLine, first = false): Line => ({
  product_id: id,
  number: String(number),
  price,
  addons,
  typed: typed === undefined ? (first ? false : undefined) : typed === 1,
  staffs: [],
})

/** A typed amount is sent as it was before any reduction. */
export const amountLine = (money: Money): Line => ({ number: '1', price: money, addons: [], typed: false, staffs: [] })

/** A switch that may come as text, or not at all. */
const zeroOrOne = z.preprocess(value => (Number(value) === 1 ? 1 : 0), z.union([z.literal(0), z.literal(1)]))

/** Those who serve a line of an open bill. Whatever else the phone knows of them goes back to it. */
export const sentPeople = lines(z.looseObject({ id, is_zd: zeroOrOne, self: zeroOrOne })).default([])

/** Who served or sold: with the item where a bill has lines. */
export const sentStaff = json(
  lines(
    z
      .object({ product_id: id.optional(), staff_id: id, is_zd: zeroOrOne, self: zeroOrOne, money: maybe(money), typed: flag.optional() })
      // What a preview said may be out of date; an amount that was emptied by hand is nothing.
      .transform(({ typed, money, ...person }) => ({ ...person, money: typed === 0 ? undefined : (money ?? (typed && '0.00')) })),
  ),
  [],
)

export const staffOf = (staff: StaffArrRow[]): Staff[] => staff.map(({ product_id: _, self = 0, ...person }) => ({ ...person, self }))

/** Gives the lines their staff, in order. Where a line does not say who served it, an employee named again for an item served its next line. */
export function withStaff(lines: Line[], staff: StaffArrRow[], named: Id[][] = []): Line[] {
  const rest = [...staff]
  const served = lines.map((line, place) => ({
    ...line,
    staffs: [...new Set(named[place])].flatMap(staff_id => {
      const at = rest.findIndex(one => one.product_id === line.product_id && one.staff_id === staff_id)
      return staffOf(at < 0 ? [{ staff_id, is_zd: 0 }] : rest.splice(at, 1))
    }),
  }))
  const open = served.filter(line => !line.staffs.length)
  const place = new Map<Id, number>()
  for (const { product_id = 0, self = 0, ...person } of rest) {
    const same = open.filter(line => line.product_id === product_id)
    let at = place.get(product_id) ?? 0
    if (same[at]?.staffs.some(({ staff_id }) => staff_id === person.staff_id)) at++
    place.set(product_id, at)
    same[at]?.staffs.push({ ...person, self })
  }
  return served
}

export const sentPay = json(
  lines(
    z.object({
      id: code(PaymentMethodId, wrongNumber),
      money,
      charge_id: id.optional(),
    }),
  ),
  [],
)

/** What every checkout may add to its record. */
export const sentInfo = {
  remark: text(500),
  order_no: text(50),
  images: text(5000),
  autograph: text(500_000),
  car_number: text(20),
  created_at: moment,
}

/** Without a text it is now. */
export const timeOf = ({ now }: Shop, text: string | null | undefined): Date => readTime(text) ?? now()

/** A bill for which the customer chose nothing. */
export const nothingChosen = {
  card: 'none',
  gift: 'none',
  special: 'none',
  coupon: 'none',
  full_minus: 'none',
  reward: false,
  discount: '0.00',
} as const

export const payOf = (shop: Shop, sent: Read<BillInfo & BillPayment & TakesDeposits>): Pay => ({
  pay: sent.payment_method ?? [],
  use_balance: false,
  due: sent.due,
  deposits: sent.deposits,
  created_at: timeOf(shop, sent.created_at),
  sources: [],
  info: { remark: sent.remark, order_no: sent.order_no, images: sent.images, autograph: sent.autograph, car_number: sent.car_number },
})

/** A call that takes `payment_method` begins with this: what a customer paid by scan for a bill that had been booked before goes back. */
export const paidBill = { writes: true, whenRefused: returnNamed } as const
/** How a bill is paid, and the amount that the screen shows. */
export const sentPayment = { payment_method: sentPay, due: money.optional() }
export const sentDeposits = { deposits: json(lines(id), []).optional() }
/** What a customer chose of coupons and offers. */
export const sentChoices = {
  coupon_discount_id: sentChoice,
  coupon_full_minus_id: sentChoice,
  full_minus_id: sentChoice,
  money_reward_switch: flag,
}
export const sentCounts = json(lines(z.object({ id, number: units })), [])

export const chosenOffers = (sent: OfferChoice): Pick<Bill, 'coupon' | 'full_minus' | 'reward'> => ({
  coupon: readChoice([sent.coupon_discount_id, sent.coupon_full_minus_id], 'none'),
  full_minus: readChoice([sent.full_minus_id], 'none'),
  reward: sent.money_reward_switch === 1,
})

interface Servers {
  staff_arr?: StaffArrRow[]
  staff_arr_all?: StaffArrRow[]
}

/** The lines with their staff, or the typed amount with those who served the whole bill. */
export function billLines(products: SoldLine[] = [], amount: Money = '0', { staff_arr = [], staff_arr_all = [] }: Servers): Line[] {
  const sold = products.filter(({ number }) => Number(number) > 0)
  const lines = sold.map(line => postedLine(line))
  const named = sold.map(({ staff = [] }) => staff)
  if (lines.length) return withStaff(lines, staff_arr, named)
  return Number(amount) > 0 ? [{ ...amountLine(amount), staffs: staffOf(staff_arr_all) }] : refuse('请输入消费金额')
}
