// Prices the orders of cars, and settles them. Phones say what was changed on each unit; what was done is on record.
import type { CarCheckoutCalls, CarCheckoutQuote, CarCustomPart } from '@velmora/contract/cars/checkout'
import { CarOrderStatus } from '@velmora/contract/cars/orders'
import { CouponType, PaymentMethodId } from '@velmora/contract/codes'
import type { PricedUnit, QuotedStaff, QuotedUnit } from '@velmora/contract/sales/orders'
import { methodNames, type PaymentLine } from '@velmora/contract/sales/payment'
import { jsonText, type Id } from '@velmora/contract/wire'
import { eq, inArray } from 'drizzle-orm'
import { z } from 'zod'
import { dropUpkeep } from '../members/care/reminders'
import { buyerOf } from '../members/ledger'
import { memberRecords } from '../members/profile/record'
import { timeText } from '../platform/dates'
import { follower } from '../platform/followers'
import { calls, type Read } from '../platform/http/calls'
import { flag, id, json, lines, maybe, moment, money, oneOrTwo, text } from '../platform/input'
import { asMoney, sum } from '../platform/money'
import { refuse, type Shop } from '../platform/shop'
import { amountLine, chosenOffers, paidBill, payOf, sentChoices, sentDeposits, sentPayment } from '../sales/checkouts/input'
import { quoteOrder, unitsOf } from '../sales/checkouts/orders'
import {
  forFirstQuote,
  paidUnit,
  payingCards,
  quotedStaff,
  quotedUnit,
  settledStaff,
  settledUnit,
  takeFirst,
  withAskedFor,
  withoutEarnings,
} from '../sales/checkouts/units'
import { readChoice } from '../sales/price/choice'
import { refuseOutdated } from '../sales/settle/charge'
import { settleBill, type Settled } from '../sales/settle/settle'
import { settledBy } from '../sales/settle/write-record'
import type { Line } from '../sales/types'
import type { Staff } from '../staff/earnings'
import { commissionSettings } from '../staff/settings'
import { lockOrder, readOrder, source } from './orders'
import { car_order, type Mechanic, type PaidOrder } from './schema'

type Order = typeof car_order.$inferSelect
type SentUnit = QuotedUnit & { id: Id }

/** What was written by hand comes to. */
const byHandOf = ({ custom }: Order) => asMoney(sum(custom.map(({ price }) => price)))

const staffOf = (people: Mechanic[]): Staff[] =>
  people.map(({ staff_id, is_zd, money, typed }) => ({ staff_id, is_zd, self: 0, money: typed ? money : undefined }))

/** Each unit is a line, as it was changed on the phone; the last one is what was written by hand. */
function orderLines(order: Order, sentUnits: SentUnit[], byHand?: QuotedStaff[]): Line[] {
  const { units, staffs } = order
  const rest = [...sentUnits]
  const lines = units.map(({ product_id, staffs, asked, price }): Line => {
    // Its place may be another since then.
    const sentUnit = takeFirst(rest, unit => unit.product_id === product_id)
    const orderStaff = staffOf(staffs)
    return {
      product_id,
      number: '1',
      addons: [],
      asked,
      price: sentUnit ? sentUnit.price : price,
      typed: sentUnit ? sentUnit.typed === 1 : price !== undefined,
      staffs: sentUnit?.staffs ? withAskedFor(sentUnit.staffs, orderStaff) : orderStaff,
    }
  })
  const written = byHandOf(order)
  return Number(written)
    ? [...lines, { ...amountLine(written), staffs: byHand ? withAskedFor(byHand, staffOf(staffs)) : staffOf(staffs) }]
    : lines
}

const nothing: CarCustomPart = { price: '', old_price: '', staffs: [], use_card: null }
const withIds = (units: PricedUnit[]) => units.map((unit, place) => ({ ...unit, id: place + 1 }))

async function quoteCar(shop: Shop, sent: Read<CarCheckoutCalls['/car/commission']['sent']>): Promise<CarCheckoutQuote> {
  const { id, products = [], money: { staffs } = {}, secend, ...choices } = sent
  const order = await readOrder(shop, id)
  if (order.status === CarOrderStatus.done) refuse('该订单已结账')
  const lines =
    secend === 2 ? orderLines(order, products, staffs) : orderLines(order, forFirstQuote(products), staffs && withoutEarnings(staffs))
  const users_id = await buyerOf(shop, order.users_id)
  const bill = { ...choices, secend, from: 'car' as const, users_id, came_at: order.created_at, lines }
  const { units, quoted: _, ...quote } = await quoteOrder(shop, bill)
  const [user] = await memberRecords(shop, [order.users_id])
  const written = units[order.units.length]
  return {
    ...quote,
    revision: order.revision,
    car_number: order.car_number,
    custom: jsonText(order.custom),
    user: users_id ? user! : { ...user!, type: 0 },
    products: withIds(units.slice(0, order.units.length)),
    money: written ? { price: written.price, old_price: written.old_price, staffs: written.staffs, use_card: written.use_card } : nothing,
  }
}

async function payCar(shop: Shop, sent: Read<CarCheckoutCalls['/car/payment']['sent']>) {
  const order = await lockOrder(shop, sent.id)
  if (order.status === CarOrderStatus.done) refuseOutdated(shop, sent.payment_method, '该订单已结账')
  if (order.status !== CarOrderStatus.toPay) refuse('请先完工，再结账')
  const sentUnits = sent.products.map(({ id, ...unit }) => ({ id, ...paidUnit(unit) }))
  // Somebody has added to it, or taken off: the customer must see that first. Where his card pays, the amount due would not tell.
  const same =
    sentUnits.length === order.units.length && sentUnits.every(({ id, product_id }) => order.units[id - 1]?.product_id === product_id)
  const { old_price: byHand = byHandOf(order) } = sent.money ?? {}
  if (!same || Number(byHand) !== Number(byHandOf(order))) refuseOutdated(shop, sent.payment_method)
  const lines = orderLines(order, sentUnits, sent.money?.staffs)
  const items = order.units.length
  const unserved = [lines.slice(0, items), lines.slice(items)].some(part => part.length && part.every(({ staffs }) => !staffs.length))
  if (unserved && (await commissionSettings(shop)).staff_switch) refuse('请选择员工')
  const coupons = readChoice([sentUnits.flatMap(({ coupon }) => coupon ?? [])], 'none')
  const pay = payOf(shop, sent)
  const settled = await settleBill(shop, {
    ...chosenOffers(sent),
    from: 'car',
    users_id: await buyerOf(shop, order.users_id),
    came_at: order.created_at,
    discount: sent.discount ?? '0',
    gift: coupons,
    special: coupons,
    ...payingCards([sent.money?.use_card_id, ...sentUnits.map(({ card }) => card)]),
    ...pay,
    lines,
    sources: [{ source, id: order.id }],
    info: { ...pay.info, car_order_id: order.id, car_number: order.car_number, custom: order.custom },
  })
  await shop.tx
    .update(car_order)
    .set({
      status: CarOrderStatus.done,
      revision: order.revision + 1,
      units: order.units.map(({ product_id, asked }, place) => ({
        product_id,
        asked,
        staffs: settled.earned[place]!.map(({ staff_id, is_zd, money, typed }) => ({ staff_id, is_zd, money, typed })),
        ...(lines[place]!.typed && { price: lines[place]!.price }),
      })),
      paid: howPaid(settled, await unitsOf(shop, settled.quoted, settled.earned), items, pay.pay),
    })
    .where(eq(car_order.id, order.id))
  // A repair in between, for which nobody chose a plan, is no maintenance.
  if (order.next_upkeep_time) await dropUpkeep(shop, order.users_id, order.car_number)
  return { id: settled.record.id }
}

/** What the receipt says, and whoever looks at the order later. */
function howPaid({ record, quoted, used }: Settled, units: PricedUnit[], items: number, pay: PaymentLine[]): PaidOrder {
  // Each entry is for one unit that a card has paid, in their order.
  const cards = [...used.use_card]
  const written = units[items]
  const card = written?.use_card
  const methods = pay
    .filter(({ money }) => Number(money) > 0)
    .map(({ id, money }) => methodNames[id] + (id === PaymentMethodId.arrears ? `${asMoney(money)}元` : ''))
  const coupon = (kind: CouponType) => {
    const spent = quoted.coupons.flatMap(({ id }) => quoted.usable.find(one => one.id === id && one.type === kind) ?? [])[0]
    return spent ? { coupon: { name: spent.name } } : null
  }
  return {
    lines: units.slice(0, items).map(unit => {
      const left = unit.use_card && cards.shift()?.card_surplus_number
      const lineCoupon = quoted.usable.find(({ id }) => id === unit.use_coupon_id)
      return {
        price: unit.old_price,
        pay_price: unit.price,
        use_card_type: unit.use_card?.card_type ?? 0,
        card_surplus_number: left || 0,
        use_coupon_type: unit.use_coupon_type || 0,
        coupon: lineCoupon ? { store_coupon: { name: lineCoupon.name, bargain_price: lineCoupon.bargain_price } } : null,
      }
    }),
    total: quoted.list,
    discount: record.discount,
    deposit: record.deposit,
    real_collect: record.real_collect,
    money_reward: record.money_reward,
    money_use_card_type: card?.card_type ?? 0,
    money_use_card: card ? { card: card.card, use_money: quoted.stored.find(one => one.card === card.id)?.left ?? '0.00' } : null,
    use_card_money: card ? written.price : '0.00',
    zk_card_res: used.used_card.zhekou,
    coupon_discount: coupon(CouponType.discount),
    coupon_full_minus: coupon(CouponType.fullMinus),
    full_minius_info: quoted.offer ? { full: quoted.offer.full, minus: quoted.offer.minus } : null,
    pay_method: methods.length ? { payment_method: methods.join('、') } : null,
    money_staffs: (written?.staffs ?? []).map(({ staff_id, name, money }) => ({ id: staff_id, staff: { name }, price: money })),
    consume_remark: record.remark,
    autograph: record.autograph,
    created_at: timeText(record.created_at),
  }
}

/** After a refund the car waits for its payment again. */
export const reopenAfterRefund = follower({
  name: 'orders of cars',
  find: ({ tx }, { id }) => settledBy(tx, id, source),
  run: ({ tx }, _, orders: Id[]) =>
    tx.update(car_order).set({ status: CarOrderStatus.toPay, paid: null }).where(inArray(car_order.id, orders)),
})

const right = 'Billing'
const orderInput = { id }
const handStaff = <Staff extends z.ZodType>(staff: Staff) => z.object({ staffs: lines(staff).optional() })

export default calls<CarCheckoutCalls>({
  '/car/commission': {
    right,
    input: z.object({
      ...orderInput,
      ...sentChoices,
      money_reward_switch: flag.default(1),
      products: json(lines(quotedUnit.extend(orderInput)), []),
      money: json(handStaff(quotedStaff), {}),
      use_card: flag.default(1),
      secend: maybe(oneOrTwo),
    }),
    run: quoteCar,
  },
  '/car/payment': {
    ...paidBill,
    right,
    input: z.object({
      ...orderInput,
      ...sentChoices,
      ...sentPayment,
      ...sentDeposits,
      products: json(lines(settledUnit.extend(orderInput)), []),
      money: json(handStaff(settledStaff).extend({ use_card_id: maybe(id), old_price: money.optional() }), {}),
      remark: text(500),
      created_at: moment.transform(time => time ?? undefined),
      discount: money,
      autograph: text(500_000),
    }),
    run: payCar,
  },
})
