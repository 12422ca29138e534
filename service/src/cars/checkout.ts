// Prices the orders of cars, and settles them. Phones say what was changed on each unit; what was done is on record.
import type { CarCheckoutCalls, CarCheckoutQuote, CarCustomPart } from '@velmora/contract/cars/checkout'
import { CarOrderStatus } from '@velmora/contract/cars/orders'
import { CouponType, PaymentMethodId } from '@velmora/contract/codes'
import type { PricedUnit, QuotedUnit, SettledStaff } from '@velmora/contract/sales/orders'
import { methodNames } from '@velmora/contract/sales/payment'
import { jsonText, type Id } from '@velmora/contract/wire'
import { eq, inArray } from 'drizzle-orm'
import { z } from 'zod'
import { memberRecords } from '../members/profile/record'
import { timeText } from '../platform/dates'
import { follower } from '../platform/followers'
import { calls, type Read } from '../platform/http/calls'
import { flag, id, json, lines, maybe, money, moment, text } from '../platform/input'
import { asMoney, Decimal, sum } from '../platform/money'
import { refuse, type Shop } from '../platform/shop'
import { amountLine, chosen, paidBill, payOf, sentChoices, sentPayment } from '../sales/checkouts/input'
import { anew, paidUnit, quotedStaff, quotedUnit, settledStaff, settledUnit, withTurns } from '../sales/checkouts/units'
import { want } from '../sales/price/choice'
import { priceUnits, quoteOrder } from '../sales/price/orders'
import { settle } from '../sales/settle/settle'
import { settledBy } from '../sales/settle/write-record'
import type { Bill, Line } from '../sales/types'
import type { Staff } from '../staff/earnings'
import { lockOrder, readOrder } from './orders'
import { car_order, type Mechanic, type PaidOrder } from './schema'

const source = 'car_order'

type Order = typeof car_order.$inferSelect
type Said = QuotedUnit & { id: Id }

const staffOf = (people: Mechanic[]): Staff[] => people.map(({ staff_id, is_zd }) => ({ staff_id, is_zd, self: 0 }))

/** Each unit is a line, as it was changed on the phone; the last one is what was written by hand. */
function linesOf({ units, custom, staffs }: Order, said: Said[], byHand?: SettledStaff[]): Line[] {
  const lines = units.map(({ product_id, staffs }, place): Line => {
    const one = said.find(({ id }) => id === place + 1)
    const own = staffOf(staffs)
    return {
      ...{ product_id, number: '1', addons: [], price: one?.price, typed: one?.typed === 1 },
      staffs: one?.staffs ? withTurns(one.staffs, own) : own,
    }
  })
  const written = asMoney(sum(custom.map(({ price }) => price)))
  return Number(written)
    ? [...lines, { ...amountLine(written), staffs: byHand ? withTurns(byHand, staffOf(staffs)) : staffOf(staffs) }]
    : lines
}

const nothing: CarCustomPart = { price: '', old_price: '', staffs: [], use_card: null }
const withIds = (units: PricedUnit[]) => units.map((unit, place) => ({ ...unit, id: place + 1 }))

async function quoteCar(shop: Shop, sent: Read<CarCheckoutCalls['/car/commission']['sent']>): Promise<CarCheckoutQuote> {
  const { id, products = [], money: part = {}, secend, ...choices } = sent
  const order = await readOrder(shop, id)
  const lines = linesOf(order, secend === 2 ? products : anew(products), part.staffs)
  const { units, quoted: _, ...quote } = await quoteOrder(shop, { ...choices, secend, from: 'car', users_id: order.users_id, lines })
  const [user] = await memberRecords(shop, [order.users_id])
  const written = units[order.units.length]
  return {
    ...quote,
    ...{ revision: order.revision, car_number: order.car_number, user: user!, custom: jsonText(order.custom) },
    products: withIds(units.slice(0, order.units.length)),
    money: written ? { price: written.price, old_price: written.old_price, staffs: written.staffs, use_card: written.use_card } : nothing,
  }
}

async function payCar(shop: Shop, sent: Read<CarCheckoutCalls['/car/payment']['sent']>) {
  const order = await lockOrder(shop, sent.id)
  if (order.status === CarOrderStatus.done) refuse('该订单已结账')
  if (order.status !== CarOrderStatus.toPay) refuse('请先完工，再结账')
  const said = sent.products.map(({ id, ...unit }) => ({ id, ...paidUnit(unit) }))
  // Somebody has added to it, or taken off: the customer must see that first.
  const same = said.length === order.units.length && said.every(({ id, product_id }) => order.units[id - 1]?.product_id === product_id)
  if (!same) refuse('账单已变动，请重新结算', { reason: 'changed', data: { prices: [] } })
  const coupons = want([said.flatMap(({ coupon }) => coupon ?? [])], 'none')
  const bill: Bill = {
    ...{ ...chosen(sent), from: 'car', users_id: order.users_id, discount: sent.discount ?? '0' },
    ...{ gift: coupons, special: coupons },
    card: sent.money?.use_card_id || said.some(({ card }) => card) ? 'auto' : 'none',
    lines: linesOf(order, said, sent.money?.staffs),
  }
  const priced = await priceUnits(shop, bill)
  const pay = payOf(shop, sent)
  const settled = await settle(shop, {
    ...{ ...bill, ...pay, sources: [{ source, id: order.id }] },
    info: { ...pay.info, car_order_id: order.id, car_number: order.car_number },
  })
  const served = priced.units.slice(0, order.units.length)
  await shop.tx
    .update(car_order)
    .set({
      status: CarOrderStatus.done,
      revision: order.revision + 1,
      units: order.units.map(({ product_id }, place) => ({
        product_id,
        staffs: served[place]!.staffs.map(({ staff_id, is_zd, money }) => ({ staff_id, is_zd, money })),
      })),
      paid: howPaid(priced, settled, served.length, pay),
    })
    .where(eq(car_order.id, order.id))
  return settled
}

/** What the receipt says, and whoever looks at the order later. */
function howPaid(
  { quoted, units }: Awaited<ReturnType<typeof priceUnits>>,
  { use_card, used_card }: Awaited<ReturnType<typeof settle>>,
  items: number,
  { pay, info, created_at }: ReturnType<typeof payOf>,
): PaidOrder {
  // Each entry is for one unit that a card has paid, in their order.
  const cards = [...use_card]
  const written = units[items]
  const card = written?.use_card
  const owed = sum(pay.flatMap(({ id, money }) => (id === PaymentMethodId.arrears ? money : [])))
  const coupon = (kind: CouponType) => {
    const spent = quoted.coupons.flatMap(({ id }) => quoted.usable.find(one => one.id === id && one.type === kind) ?? [])[0]
    return spent ? { coupon: { name: spent.name } } : null
  }
  return {
    lines: units.slice(0, items).map(unit => {
      const used = unit.use_card && cards.shift()
      const own = quoted.usable.find(({ id }) => id === unit.use_coupon_id)
      return {
        price: unit.old_price,
        pay_price: unit.price,
        use_card_type: unit.use_card?.card_type ?? 0,
        card_surplus_number: used?.card_surplus_number ?? 0,
        use_coupon_type: unit.use_coupon_type || 0,
        coupon: own ? { store_coupon: { name: own.name, bargain_price: own.bargain_price } } : null,
      }
    }),
    total: quoted.list,
    discount: asMoney(new Decimal(quoted.before).minus(quoted.due)),
    real_collect: asMoney(new Decimal(quoted.due).minus(owed)),
    money_reward: quoted.reward,
    money_use_card_type: card?.card_type ?? 0,
    money_use_card: card ? { card: card.card, use_money: quoted.stored.find(one => one.card === card.id)?.left ?? '0.00' } : null,
    use_card_money: card ? written.price : '0.00',
    zk_card_res: used_card.zhekou,
    coupon_discount: coupon(CouponType.discount),
    coupon_full_minus: coupon(CouponType.fullMinus),
    full_minius_info: quoted.offer ? { full: quoted.offer.full, minus: quoted.offer.minus } : null,
    pay_method: pay.length ? { payment_method: pay.map(({ id }) => methodNames[id]).join('、') } : null,
    money_staffs: (written?.staffs ?? []).map(({ staff_id, name, money }) => ({ id: staff_id, staff: { name }, price: money })),
    consume_remark: info.remark ?? '',
    autograph: info.autograph ?? '',
    created_at: timeText(created_at),
  }
}

/** After a refund the car waits for its payment again. */
export const unpay = follower({
  name: 'orders of cars',
  find: ({ tx }, { id }) => settledBy(tx, id, source),
  run: ({ tx }, _, orders: Id[]) =>
    tx.update(car_order).set({ status: CarOrderStatus.toPay, paid: null }).where(inArray(car_order.id, orders)),
})

const right = 'Billing'
const own = { id }
const handStaff = <Staff extends z.ZodType>(staff: Staff) => z.object({ staffs: lines(staff).optional() })

export default calls<CarCheckoutCalls>({
  '/car/commission': {
    right,
    input: z.object({
      ...{ ...own, ...sentChoices },
      money_reward_switch: flag.default(1),
      products: json(lines(quotedUnit.extend(own)), []),
      money: json(handStaff(quotedStaff), {}),
      use_card: flag.default(1),
      secend: maybe(z.coerce.number().pipe(z.literal([1, 2]))),
    }),
    run: quoteCar,
  },
  '/car/payment': {
    ...{ ...paidBill, right },
    input: z.object({
      ...{ ...own, ...sentChoices, ...sentPayment },
      products: json(lines(settledUnit.extend(own)), []),
      money: json(handStaff(settledStaff).extend({ use_card_id: maybe(id) }), {}),
      remark: text(500),
      created_at: moment.transform(time => time ?? undefined),
      discount: money,
      autograph: text(500_000),
    }),
    run: payCar,
  },
})
