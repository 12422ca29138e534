// Orders with everything that is known of them, as phones see them.
import type { HandCard } from '@velmora/contract/rooms/hand-cards'
import { boxSetLine, type OrderLine, type PostedLine, type RoomOrder } from '@velmora/contract/rooms/orders'
import type { Timing } from '@velmora/contract/rooms/places'
import type { BillingRule } from '@velmora/contract/rooms/rules'
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, isNull, sql, type SQL } from 'drizzle-orm'
import { buyerOf } from '../members/ledger'
import { timeText } from '../platform/dates'
import { asMoney, sum } from '../platform/money'
import type { Shop } from '../platform/shop'
import { timeCharge } from '../sales/price/time-charge'
import { clockOf, minutesOf, secondsUsed } from './clock'
import { namesFor, shownLine, shownStaff, timeLineOf, unpaidTotal, type Names } from './lines'
import { hand_card, price_config, room, room_bill, room_order, ruleColumns, type StoredLine } from './schema'

type Row = typeof room_order.$inferSelect
export type Place = Pick<
  typeof room.$inferSelect,
  'id' | 'duration' | 'duration_type' | 'hour' | 'minute' | 'price_config_id' | 'deleted_at'
>

export interface Order {
  row: Row
  /** The room or the hand card. */
  place: Place
  name: string
  rule: BillingRule | null
  names: Names
  /** All lines; those of technicians with them. */
  served: StoredLine[]
}

export const running = isNull(room_order.ended_at)

export const servedLines = ({ lines, technicians }: Pick<Row, 'lines' | 'technicians'>): StoredLine[] => [
  ...lines,
  ...technicians.flatMap(({ products, ...who }) => products.map(line => ({ ...line, staffs: [who] }))),
]

/** Orders of this store, the oldest first. */
export async function ordersWhere(shop: Pick<Shop, 'tx' | 'store'>, condition: SQL | undefined): Promise<Order[]> {
  const rows = await shop.tx
    .select({ row: room_order, room, card: hand_card, rule: ruleColumns })
    .from(room_order)
    .leftJoin(room, eq(room.id, room_order.room_id))
    .leftJoin(hand_card, eq(hand_card.id, room_order.hand_card_id))
    .leftJoin(price_config, eq(price_config.id, sql`coalesce(${room.price_config_id}, ${hand_card.price_config_id})`))
    .where(and(eq(room_order.store_id, shop.store), condition))
    .orderBy(room_order.id)
  const served = rows.map(({ row }) => servedLines(row))
  const people = [...rows.flatMap(({ row }) => row.technicians), ...served.flat().flatMap(line => line.staffs)]
  const names = await namesFor(shop, served.flat(), people)
  return rows.map(({ row, room, card, rule }, at) => ({
    row,
    place: (room ?? card)!,
    name: room?.name ?? card!.number,
    rule: rule as BillingRule | null,
    names,
    served: served[at]!,
  }))
}

/** The bill of a room's order, and who pays it. */
export async function roomBill(shop: Shop, { row }: Order) {
  const { id, remark, users_id } = room_bill
  const [bill] = await shop.tx.select({ id, remark, users_id }).from(room_bill).where(eq(id, row.bill_id!))
  return { ...bill!, users_id: (await buyerOf(shop, bill!.users_id)) ?? null }
}

/** What its time costs up to a moment: in each room by that room's rule. */
export function chargeOf({ rule, row }: Pick<Order, 'rule' | 'row'>, until: Date): Money {
  const used = secondsUsed(row, row.ended_at && row.ended_at < until ? row.ended_at : until)
  return asMoney(sum([row.charged, rule ? timeCharge(rule, used - row.charged_seconds) : 0]))
}

/** `cards`: orders of the hand cards that go with it. Their guests are served side by side. */
function clockFor(order: Order, now: Date, cards: Order[] = []) {
  const minutes = [order, ...cards].map(({ served, names }) => minutesOf(served, names.durations))
  return clockOf(order.row, order.place, Math.max(...minutes), now)
}

export const allLines = ({ served, names }: Order): OrderLine[] => served.map((line, at) => shownLine(line, at, names))
export const totalOf = (order: Order, now: Date): Money => asMoney(unpaidTotal(allLines(order)).plus(chargeOf(order, now)))

const posted = ({ product_id, number, addons, staffs, paid }: StoredLine): PostedLine => ({
  product_id,
  number,
  addons: addons.map(id => ({ id })),
  staff: staffs,
  paid: paid === undefined ? 0 : 1,
})

/** The order of a room, and those of the hand cards that go with it. */
export function roomOrder(order: Order, now: Date, cards: Order[]): RoomOrder {
  const { row, names } = order
  const { id, room_id, bill_id, revision, lines, technicians } = row
  const shownLines = (some: StoredLine[]) => some.map((line, at) => shownLine(line, at, names))
  return {
    id,
    room_id: room_id!,
    consume_id: bill_id!,
    revision,
    ...clockFor(order, now, cards),
    start_time_str: timeText(row.start_time),
    total: totalOf(order, now),
    charge: chargeOf(order, now),
    products: shownLines(lines),
    artificers: technicians.map(one => ({
      ...shownStaff(one, names),
      mobile: names.staffs.get(one.staff_id)?.mobile ?? '',
      products: shownLines(one.products),
    })),
    post_data: {
      room_id: room_id!,
      revision,
      products: lines.map(posted),
      artificers: technicians.map(({ products, ...who }) => ({ ...who, products: products.map(posted) })),
    },
  }
}

type Card = typeof hand_card.$inferSelect

export const timingOf = (place: Omit<Place, 'id' | 'deleted_at'>, rule: BillingRule | null): Timing => ({
  duration: place.duration ? 1 : 0,
  duration_type: place.duration_type ? 1 : 0,
  hour: place.hour,
  minute: place.minute,
  price_config_id: rule?.id ?? null,
  price_config: rule,
})

export function handCard(card: Card, rule: BillingRule | null, order: Order | undefined, now: Date): HandCard {
  const cardInfo = { id: card.id, number: card.number, ...timingOf(card, rule) }
  if (!order) return { ...cardInfo, updated_at: '', current_order_id: 0, order: null }
  const { id, revision, suspend_time, created_at } = order.row
  const clock = clockFor(order, now)
  const lines = allLines(order)
  const charge = chargeOf(order, now)
  return {
    ...cardInfo,
    updated_at: timeText(created_at),
    current_order_id: id,
    order: {
      id,
      revision,
      ...clock,
      created_at: timeText(created_at),
      timer_status: suspend_time ? 1 : 0,
      pause_time: clock.suspend_time,
      product: rule || Number(charge) ? [...lines, timeLineOf(charge, lines.length, order.names)] : lines,
    },
  }
}

export const isBoxSet = (line: { product_id: Id }) => line.product_id === boxSetLine
