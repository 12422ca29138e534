// How orders change, whoever changes them.
import { itemRights } from '@velmora/contract/rights'
import type { PostedLine, Serving } from '@velmora/contract/rooms/orders'
import type { PaymentLine } from '@velmora/contract/sales/payment'
import type { Id } from '@velmora/contract/wire'
import { and, eq, inArray, type SQL } from 'drizzle-orm'
import { pricesOf } from '../items/catalogue'
import { lockStore } from '../platform/chain'
import { follower } from '../platform/followers'
import { asMoney, sum } from '../platform/money'
import { needRight, refuse, type Shop } from '../platform/shop'
import { timeCharge } from '../sales/price/time-charge'
import { refuseOutdated } from '../sales/settle/charge'
import { settledBy } from '../sales/settle/write-record'
import { secondsUsed } from './clock'
import { checkLines, replaceLines, unitByUnit, withAdded } from './lines'
import { freeStaff, serve } from './queue'
import { chargeOf, ordersWhere, running, servedLines, type Order } from './read'
import { room_order, type StoredLine, type Technician } from './schema'

type Row = typeof room_order.$inferSelect

/** What a phone shows may have ended meanwhile, and another guest be there. `payment_method`: what has been paid for it. */
interface Seen {
  order_id?: Id
  /** Who was there: whoever is there now will do, unless this one has moved. */
  before?: Id
  payment_method?: PaymentLine[]
}

/** The order of a room, which nobody else changes until this call is done. */
export async function lockOrder(shop: Shop, room_id: Id, seen?: Seen): Promise<Order> {
  await lockStore(shop.tx, shop.store)
  return findOrder(shop, room_id, seen)
}

export async function findOrder(shop: Shop, room_id: Id, { order_id, before = order_id, payment_method }: Seen = {}): Promise<Order> {
  const [order] = await ordersWhere(shop, and(eq(room_order.room_id, room_id), running))
  if (before && before !== order?.row.id) {
    const [moved] = await ordersWhere(shop, and(eq(room_order.id, before), running))
    if (moved) refuseOutdated(shop, payment_method, `客人已转至${moved.name}，请核对`)
  }
  if (!order) return refuseOutdated(shop, payment_method, '该房台未开台，或已结账')
  if (order_id && order_id !== order.row.id) refuseOutdated(shop, payment_method, '该房台已换了客人，请核对')
  return order
}

export const updateOrder = ({ tx }: Shop, { id }: Pick<Row, 'id'>, changes: Partial<Row>) =>
  tx.update(room_order).set(changes).where(eq(room_order.id, id))

/** For whoever may set prices. What was used keeps its own; the unit that runs goes on under the new one. */
export async function changeCharges(shop: Shop, orders: SQL) {
  needRight(shop, 'preferential', ...itemRights)
  await lockStore(shop.tx, shop.store)
  for (const { rule, row } of await ordersWhere(shop, and(running, orders))) {
    const since = Math.max(0, secondsUsed(row, shop.now()) - row.charged_seconds)
    const over = since - (since % (rule?.unit_minute === 0 ? rule.minutes * 60 : 60))
    const charged = asMoney(sum([row.charged, rule ? timeCharge(rule, over) : 0]))
    await updateOrder(shop, row, { charged, charged_seconds: row.charged_seconds + over })
  }
}

interface Changes {
  /** What the phone had loaded. */
  revision?: number
  lines?: PostedLine[]
  technicians?: (Serving & { products: PostedLine[] })[]
  /** A line for each unit, so that each has its own staff. */
  byUnit?: boolean
}

/** Puts these lines and technicians in the place of those that an order has. */
export async function changeLines(shop: Shop, row: Row, sent: Changes) {
  if (sent.revision && sent.revision !== row.revision) refuse('订单已被修改，请核对后重试', { reason: 'edited' })
  const prices = await pricesOf(shop, [sent.lines ?? [], ...(sent.technicians ?? []).map(({ products }) => products)].flat())
  const changed = {
    lines: sent.lines ? replaceLines(row.lines, sent.lines, prices) : row.lines,
    technicians: sent.technicians
      ? sent.technicians.map(({ staff_id, is_zd, products }): Technician => {
          const before = row.technicians.find(one => one.staff_id === staff_id)
          return {
            staff_id,
            is_zd,
            products: replaceLines(before?.products ?? [], products, prices).map(line => ({ ...line, staffs: [] })),
          }
        })
      : row.technicians,
  }
  await checkLines(shop, servedLines(changed))
  if (sent.byUnit && sent.lines) changed.lines = unitByUnit(withAdded([], changed.lines))
  await serve(shop, row, changed)
  await updateOrder(shop, row, { ...changed, revision: row.revision + 1 })
}

/** Ends them: their staff, rooms and hand cards are free. */
export async function endOrders(shop: Shop, ids: Id[]) {
  await shop.tx.update(room_order).set({ ended_at: shop.now() }).where(inArray(room_order.id, ids))
  await freeStaff(shop, ids)
}

export async function addLines(shop: Shop, row: Row, added: StoredLine[]) {
  const prices = await pricesOf(shop, added)
  const lines = withAdded(
    row.lines,
    added.map(line => ({ ...line, asked: line.asked ?? prices(line.product_id) })),
  )
  await checkLines(shop, servedLines({ ...row, lines }))
  await updateOrder(shop, row, { lines, revision: row.revision + 1 })
}

/** The orders of the hand cards that go with a room. */
export const ordersWith = (shop: Shop, { row }: Order) => ordersWhere(shop, and(eq(room_order.with_id, row.id), running))

/** A bill that was taken back can be paid again: what it settled is open as it was, but for rooms and cards that others have by now, or that are gone. */
export const reopenOrders = follower({
  name: 'orders of rooms',
  find: ({ tx }, { id }) => settledBy(tx, id, 'room_order'),
  async run(shop, _, ids: Id[]) {
    await lockStore(shop.tx, shop.store)
    // Rooms first: a hand card goes with one only if that is open, still or again.
    const orders = await ordersWhere(shop, inArray(room_order.id, ids))
    orders.sort((a, b) => Number(b.row.room_id !== null) - Number(a.row.room_id !== null))
    const taken: Order[] = []
    for (const order of orders) {
      const { row, place } = order
      const samePlace = row.room_id ? eq(room_order.room_id, row.room_id) : eq(room_order.hand_card_id, row.hand_card_id!)
      if (place.deleted_at || (await shop.tx.$count(room_order, and(samePlace, running)))) taken.push(order)
      else {
        const hasRoom = row.with_id && (await shop.tx.$count(room_order, and(eq(room_order.id, row.with_id), running)))
        const with_id = hasRoom ? row.with_id : null
        await updateOrder(shop, row, { ended_at: null, suspend_time: row.suspend_time ?? row.ended_at, with_id })
      }
    }
    // What was on the others is paid with the room, or with whatever of the bill is open again.
    for (const order of taken) {
      const { with_id, lines } = order.row
      const open = await ordersWhere(shop, and(running, inArray(room_order.id, with_id ? [with_id, ...ids] : ids)))
      const host = (open.find(({ row }) => row.id === with_id) ?? open[0])?.row
      if (!host) continue
      const charged = asMoney(sum([host.charged, chargeOf(order, shop.now())]))
      await updateOrder(shop, host, { lines: [...host.lines, ...lines], charged, revision: host.revision + 1 })
    }
  },
})
