// Prices the orders of rooms and hand cards, and settles them. Phones say what was changed on each unit; what was consumed is on record.
import { CardKind } from '@velmora/contract/codes'
import type {
  BoxCardSlot,
  HandCardQuote,
  PricedHandCard,
  QuotedCardUnit,
  QuotedHandCard,
  RoomCheckoutCalls,
  RoomUnit,
} from '@velmora/contract/rooms/checkouts'
import { timeLine } from '@velmora/contract/rooms/orders'
import type { PricedUnit, QuotedUnit, UnitStaff } from '@velmora/contract/sales/orders'
import type { PaymentLine } from '@velmora/contract/sales/payment'
import { minute } from '@velmora/contract/time'
import type { Id } from '@velmora/contract/wire'
import { and, inArray } from 'drizzle-orm'
import { z } from 'zod'
import { memberCards } from '../members/cards/cards'
import { memberRecords } from '../members/profile/record'
import { lockStore } from '../platform/chain'
import { idsOf } from '../platform/database/rows'
import { readTime, seconds } from '../platform/dates'
import { calls, type Read } from '../platform/http/calls'
import { flag, id, json, lines, maybe, moment, money, oneOrTwo, text } from '../platform/input'
import { refuse, type Shop } from '../platform/shop'
import { chosenOffers, nothingChosen, paidBill, payOf, sentChoices, sentDeposits, sentPayment } from '../sales/checkouts/input'
import { quoteOrder } from '../sales/checkouts/orders'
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
  type PaidUnit,
} from '../sales/checkouts/units'
import { readChoice } from '../sales/price/choice'
import { chargedMinutes } from '../sales/price/time-charge'
import { refuseOutdated } from '../sales/settle/charge'
import { settle } from '../sales/settle/settle'
import type { Bill, Line } from '../sales/types'
import type { Staff } from '../staff/earnings'
import { endOrders, findOrder, lockOrder, ordersWith, updateOrder } from './change'
import { secondsUsed } from './clock'
import { cardClosed, cardsWhere } from './hand-cards'
import { sameAddons, shownStaff, unitByUnit, withAdded } from './lines'
import { chargeOf, isBoxSet, ordersWhere, roomBill, running, type Order } from './read'
import { hand_card, room_order, type StoredLine } from './schema'

type Sent<Path extends keyof RoomCheckoutCalls> = Read<RoomCheckoutCalls[Path]['sent']>

const staffOf = ({ staffs }: StoredLine): Staff[] => staffs.map(one => ({ ...one, self: 0 }))

const soldUnits = (order: Order) => unitByUnit(order.served.filter(line => !isBoxSet(line)))

const minutesText = (seconds: number) => `${Math.floor(seconds / 60)}分钟`

/** Each unit is a line, and so is the time. */
function unitsOf(order: Order, until: Date): Line[] {
  const units = soldUnits(order).map((line): Line => ({
    product_id: line.product_id,
    number: String(line.number),
    addons: line.addons,
    staffs: staffOf(line),
    asked: line.asked,
    typed: line.price !== undefined,
    price: line.paid ?? line.price,
    paid: line.paid !== undefined,
  }))
  const charge = chargeOf(order, until)
  const { charged, charged_seconds } = order.row
  const used = secondsUsed(order.row, until)
  // Another room or price before: without that nobody could explain the sum.
  const before = charged_seconds && charged_seconds < used ? `，前${minutesText(charged_seconds)}${charged}元` : ''
  // A bill can have the time of the room and of several cards.
  const card = order.row.hand_card_id ? `手牌${order.name}，` : ''
  const spent = card + minutesText(used) + before
  if (order.rule || Number(charge)) units.push({ product_id: timeLine, number: '1', addons: [], staffs: [], typed: false, charge, spent })
  return units
}

/** The services that box sets will pay. */
const slotsOf = (order: Order): Staff[][] => unitByUnit(order.served.filter(isBoxSet)).map(staffOf)

/** The units as they were changed on the phone, and whether it showed these very ones. */
function withSentChanges(units: Line[], sentUnits: QuotedUnit[]): { lines: Line[]; same: boolean } {
  const left = [...sentUnits]
  let same = sentUnits.length === units.length
  const lines = units.map(unit => {
    const sent = takeFirst(left, one => one.product_id === unit.product_id && (!one.addons || sameAddons(idsOf(one.addons), unit.addons)))
    if (!sent) return unit
    same &&= (sent.number ?? Number(unit.number)) === Number(unit.number)
    const { price, typed } = sent
    const staffs = sent.staffs ? withAskedFor(sent.staffs, unit.staffs) : unit.staffs
    if (unit.paid) return { ...unit, staffs }
    // Nobody knows what the time cost a moment ago: its price was typed only if the phone says so.
    const kept = typed === undefined ? (unit.charge === undefined ? undefined : false) : typed === 1
    return { ...unit, price, typed: kept, staffs }
  })
  return { lines, same: same && !left.length }
}

const cameAt = (parts: { order: Order }[]) => new Date(Math.min(...parts.map(({ order }) => Number(order.row.created_at))))

// Quotes

const quotedCard = z.object({
  id,
  current_order_id: maybe(id),
  order: z
    .object({
      product: lines(
        quotedUnit.extend({ use_card: z.object({ id }).nullish(), use_coupon_id: maybe(id), real_consume: text(20).optional() }),
      ).optional(),
    })
    .nullish(),
})

interface QuoteRequest {
  users_id?: Id
  parts: { order: Order; sentUnits: QuotedUnit[] }[]
  boxes?: Line[]
  secend?: 1 | 2
}

/** Prices orders together, and answers the units of each. */
async function quoteParts(
  shop: Shop,
  from: 'room' | 'hand',
  { parts, boxes = [], users_id, secend, ...choices }: QuoteRequest & Partial<Sent<'/room/consume/dealOrder'>>,
) {
  const now = shop.now()
  const lines = parts.map(
    ({ order, sentUnits }) => withSentChanges(unitsOf(order, now), secend === 2 ? sentUnits : forFirstQuote(sentUnits)).lines,
  )
  const {
    units,
    quoted: _,
    ...quote
  } = await quoteOrder(shop, {
    ...choices,
    secend,
    from,
    users_id,
    came_at: cameAt(parts),
    lines: [...lines.flat(), ...boxes],
  })
  const [member] = await memberRecords(shop, users_id ? [users_id] : [])
  const priced = (unit: PricedUnit, line: Line): RoomUnit => ({
    ...unit,
    product_id: line.product_id!,
    paid: line.paid ? 1 : 0,
    real_consume: line.charge === undefined ? '' : String(seconds(now)),
  })
  let at = 0
  return {
    units: lines.map(orderLines => orderLines.map(line => priced(units[at++]!, line))),
    boxes: units.slice(at),
    quote: { ...quote, user_type: member?.type ?? 0 },
  }
}

async function withUnits(shop: Shop, orders: Order[], units: RoomUnit[][]): Promise<PricedHandCard[]> {
  const ids = orders.map(({ row }) => row.hand_card_id!)
  const cards = ids.length ? await cardsWhere(shop, inArray(hand_card.id, ids)) : []
  return orders.map((_, at) => {
    const card = cards.find(({ id }) => id === ids[at])!
    return { ...card, order: { ...card.order!, product: units[at]! } }
  })
}

async function quoteRoom(shop: Shop, sent: Sent<'/room/consume/dealOrder'>) {
  const { consume_id, order_id, users_id, products = [], taohe = [], hand_card = [], ...choices } = sent
  const order = await findOrder(shop, consume_id, { order_id })
  const cards = await ordersWith(shop, order)
  const slots = slotsOf(order).map((staffs, at) => {
    const { card_id = 0, is_used, staffs: typedStaff } = taohe[at] ?? {}
    return { card_id, close: is_used === 1, staffs: typedStaff ? withAskedFor(typedStaff, staffs) : staffs }
  })
  const { units, boxes, quote } = await quoteParts(shop, 'room', {
    ...choices,
    users_id: users_id || undefined,
    parts: [{ order, sentUnits: products }, ...cards.map(card => ({ order: card, sentUnits: sentUnitsOf(hand_card, card) }))],
    boxes: slots
      .filter(({ card_id }) => card_id)
      .map(({ card_id, close, staffs }) => ({ number: '1', addons: [], box: card_id, close, staffs })),
  })
  const [roomUnits = [], ...others] = units
  return {
    ...quote,
    products: roomUnits,
    taohe: slots.map(({ card_id, staffs }): BoxCardSlot => ({
      card_id,
      staffs: card_id ? boxes.shift()!.staffs : staffs.map(one => withoutMoney(one, order)),
      real_consume: '',
    })),
    hand_card: await withUnits(shop, cards, others),
  }
}

function withoutMoney({ staff_id, is_zd, self }: Staff, { names }: Order): UnitStaff {
  const name = shownStaff({ staff_id, is_zd }, names).staff_name
  return { id: staff_id, staff_id, name, is_zd, self, money: '0.00', typed: 0, commission: { name, money: '0.00', achievement: '0.00' } }
}

/** The card of an order, unless the phone still shows the guest before. */
const shownCard = (cards: QuotedHandCard[], { row }: Order) =>
  cards.find(({ id, current_order_id = row.id }) => id === row.hand_card_id && current_order_id === row.id)

const sentUnitsOf = (cards: QuotedHandCard[], order: Order): QuotedCardUnit[] => shownCard(cards, order)?.order?.product ?? []

/** In the order in which they were sent. */
async function ordersOf(shop: Shop, cards: QuotedHandCard[], pay?: PaymentLine[]): Promise<Order[]> {
  if (!cards.length) refuse('未选择手牌！')
  const orders = await ordersWhere(shop, and(running, inArray(room_order.hand_card_id, idsOf(cards))))
  return cards.map(card => orders.find(order => shownCard([card], order)) ?? refuseOutdated(shop, pay, cardClosed))
}

async function quoteCards(shop: Shop, { user_id, hand_cards = [], ...choices }: Sent<'/room/handcard/commission'>): Promise<HandCardQuote> {
  const orders = await ordersOf(shop, hand_cards)
  // Until they are priced, phones send the lines as the card has them.
  const parts = orders.map(order => ({ order, sentUnits: sentUnitsOf(hand_cards, order).filter(({ price }) => price !== undefined) }))
  // This checkout offers no choice, so that the best holds; whatever was typed is kept.
  const { units, quote } = await quoteParts(shop, 'hand', {
    ...choices,
    parts,
    secend: 2,
    users_id: user_id || undefined,
    coupon_discount_id: 0,
    full_minus_id: 0,
  })
  return { ...quote, hand_card: await withUnits(shop, orders, units) }
}

// Settlements

/** Time is charged up to the quote that the customer was shown, unless that is long ago. */
function chargedUntil({ now }: Shop, units: PaidUnit[]): Date {
  const quoted = readTime(units.find(({ real_consume }) => real_consume)?.real_consume)
  const age = quoted ? now().getTime() - quoted.getTime() : -1
  return quoted && age >= 0 && age <= 30 * minute ? quoted : now()
}

/** What has been paid of its time stays so, whatever time costs later: also the rest of a unit that has begun. */
function timeAsBilled({ row, rule }: Order, until: Date) {
  const used = secondsUsed(row, until)
  const paid = rule ? chargedMinutes(rule, used - row.charged_seconds) * 60 : 0
  return {
    suspend_time: row.suspend_time && row.suspend_time < until ? row.suspend_time : until,
    charged: chargeOf({ row, rule }, until),
    charged_seconds: Math.max(used, row.charged_seconds + paid),
  }
}

/** After a refund its time and units cost what was agreed on, and those earn by them who were named on the bill. */
const asBilled = (order: Order, billed: Line[], until: Date) => ({
  ...timeAsBilled(order, until),
  lines: withAdded(
    order.served.filter(isBoxSet),
    soldUnits(order).map((unit, place) => {
      const { price, typed, staffs } = billed[place]!
      return { ...unit, staffs: staffs.map(({ staff_id, is_zd, money }) => ({ staff_id, is_zd, money })), price: typed ? price : undefined }
    }),
  ),
  technicians: [],
  revision: order.row.revision + 1,
})

async function settleParts(
  shop: Shop,
  parts: { order: Order; sentUnits: PaidUnit[] }[],
  bill: Omit<Parameters<typeof settle>[1], 'lines' | 'card' | 'gift' | 'special' | 'sources'>,
  boxes: Line[] = [],
) {
  const sentUnits = parts.flatMap(part => part.sentUnits)
  const until = chargedUntil(shop, sentUnits)
  const lines = parts.map(({ order, sentUnits }) => withSentChanges(unitsOf(order, until), sentUnits))
  // Somebody has added to it, or taken off: the customer must see that first.
  if (lines.some(({ same }) => !same)) refuseOutdated(shop, bill.pay)
  const coupons = readChoice([sentUnits.flatMap(({ coupon }) => coupon ?? [])], 'none')
  const orders = parts.map(({ order }) => order.row.id)
  const settled = await settle(shop, {
    ...bill,
    came_at: cameAt(parts),
    lines: [...lines.flatMap(part => part.lines), ...boxes],
    ...payingCards(sentUnits.map(({ card }) => card)),
    gift: coupons,
    special: coupons,
    sources: orders.map(id => ({ source: 'room_order', id })),
  })
  await endOrders(shop, orders)
  for (const [place, { order }] of parts.entries()) await updateOrder(shop, order.row, asBilled(order, lines[place]!.lines, until))
  return settled
}

async function settleRoom(shop: Shop, sent: Sent<'/room/consume/order'>) {
  const { consume_id, users_id, products = [], taohe = [], handCardProducts = [], discount, extra, payment_method } = sent
  const order = await lockOrder(shop, consume_id, sent)
  // Another phone may have put another member on the bill: this one's cards do not pay for him.
  if (users_id !== undefined && (users_id || null) !== (await roomBill(shop, order)).users_id)
    refuseOutdated(shop, payment_method, '该房台已更换会员，请核对')
  const cards = await ordersWith(shop, order)
  const gone = handCardProducts.find(line => !cards.some(({ name }) => name === line.hand_card))
  if (gone) refuseOutdated(shop, payment_method, `手牌${gone.hand_card}已关牌或已结账`)
  const slots = slotsOf(order)
  if (taohe.length !== slots.length) refuseOutdated(shop, payment_method, '请选择套盒卡')
  const pay = payOf(shop, sent)
  return settleParts(
    shop,
    [
      { order, sentUnits: products.map(paidUnit) },
      ...cards.map(card => ({ order: card, sentUnits: handCardProducts.filter(line => line.hand_card === card.name).map(paidUnit) })),
    ],
    {
      ...nothingChosen,
      ...pay,
      ...chosenOffers(sent),
      from: 'room',
      users_id: users_id || undefined,
      discount: discount ?? '0',
      info: { ...pay.info, extra },
    },
    slots.map((staffs, at): Line => {
      const { use_card_id, close, staff_arr = [] } = taohe[at]!
      return { number: '1', addons: [], box: use_card_id, close: close === 1, staffs: withAskedFor(staff_arr, staffs) }
    }),
  )
}

async function settleCards(shop: Shop, sent: Sent<'/room/handcard/payment'>) {
  await lockStore(shop.tx, shop.store)
  const { hand_cards = [] } = sent
  const orders = await ordersOf(shop, hand_cards, sent.payment_method)
  const paid = ({ use_card, use_coupon_id, ...unit }: QuotedCardUnit): PaidUnit => ({
    ...unit,
    card: use_card?.id,
    coupon: use_coupon_id || undefined,
  })
  const parts = orders.map(order => ({ order, sentUnits: sentUnitsOf(hand_cards, order).map(paid) }))
  const bill: Omit<Bill, 'lines' | 'card' | 'gift' | 'special'> = {
    from: 'hand',
    users_id: sent.user_id || undefined,
    coupon: 'best',
    full_minus: 'best',
    reward: false,
    discount: sent.discount ?? '0',
  }
  const pay = payOf(shop, sent)
  const extra = `手牌${orders.map(({ name }) => name).join('、')}`
  return settleParts(shop, parts, { ...pay, ...bill, info: { ...pay.info, extra } })
}

async function boxSets(shop: Shop, { users_id }: { users_id: Id }) {
  const { list } = await memberCards(shop, { users_id, limit: 1000 })
  return (
    list
      .filter(card => card.card_type === CardKind.boxSet && card.surplus_number > 0 && !card.is_expire)
      // Screens take one for the other: here both name the member's card.
      .map(card => ({ ...card, card_id: card.id, number_type: card.products[0]?.number_type ?? 1 }))
  )
}

const right = 'roomConsume'
const settlement = {
  ...sentPayment,
  ...sentDeposits,
  remark: text(500),
  created_at: moment.transform(time => time ?? undefined),
  discount: money,
  autograph: text(500_000),
}
const memberOrGuest = maybe(id)

export default calls<RoomCheckoutCalls>({
  '/room/consume/dealOrder': {
    right,
    input: z.object({
      ...sentChoices,
      money_reward_switch: flag.default(1),
      consume_id: id,
      order_id: maybe(id),
      users_id: memberOrGuest,
      products: json(lines(quotedUnit), []),
      taohe: json(lines(z.object({ card_id: z.coerce.number(), is_used: maybe(flag), staffs: lines(quotedStaff).optional() })), []),
      hand_card: json(lines(quotedCard), []),
      use_card: flag.default(1),
      secend: oneOrTwo.optional(),
    }),
    run: quoteRoom,
  },
  '/room/consume/cardList': { right, input: z.object({ users_id: id }), run: boxSets },
  '/room/consume/order': {
    ...paidBill,
    right,
    input: z.object({
      ...settlement,
      ...sentChoices,
      consume_id: id,
      order_id: maybe(id),
      users_id: z.union([z.literal(''), memberOrGuest]),
      products: json(lines(settledUnit), []),
      taohe: json(lines(z.object({ use_card_id: id, close: maybe(flag), staff_arr: lines(settledStaff).optional() })), []),
      handCardProducts: json(lines(settledUnit.extend({ hand_card: text(20) }), 5000), []),
      extra: text(100),
    }),
    run: settleRoom,
  },
  '/room/handcard/commission': {
    right,
    input: z.object({
      user_id: memberOrGuest,
      hand_cards: json(lines(quotedCard), []),
      use_card: flag.default(1),
      money_reward_switch: flag,
      secend: oneOrTwo.optional(),
    }),
    run: quoteCards,
  },
  '/room/handcard/payment': {
    ...paidBill,
    right,
    input: z.object({ ...settlement, user_id: memberOrGuest, hand_cards: json(lines(quotedCard), []) }),
    run: settleCards,
  },
})
