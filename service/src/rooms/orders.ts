// What runs in rooms, from the opening to the checkout.
import type { OrderCalls, PostedLine, RoomBillEntry, RoomBillRow, ShownRoom } from '@velmora/contract/rooms/orders'
import type { Flag, Id, PagedList, PageQuery } from '@velmora/contract/wire'
import { and, eq, exists, inArray, not } from 'drizzle-orm'
import { z } from 'zod'
import { memberRecords, readMember } from '../members/profile/record'
import { lockStore } from '../platform/chain'
import { pageOf } from '../platform/database/lists'
import { idsOf } from '../platform/database/rows'
import { dateText, timeText } from '../platform/dates'
import { calls, type Read } from '../platform/http/calls'
import { count, flag, id, json, lines, maybe, page, readIds, text } from '../platform/input'
import { asMoney, sum } from '../platform/money'
import { notFound, refuse, type Shop } from '../platform/shop'
import { chargeAlike } from '../sales/price/time-charge'
import { refuseOutdated } from '../sales/settle/charge'
import { addLines, changeLines, endOrders, findOrder, lockOrder, ordersWith, updateOrder } from './change'
import { pauseColumns, secondsUsed } from './clock'
import { cardClosed, cardsWith } from './hand-cards'
import { replaceLines, sentLine, serving } from './lines'
import { roomInfo } from './places'
import { restartStaff } from './queue'
import { allLines, chargeOf, ordersWhere, roomBill, roomOrder, running, totalOf, type Order } from './read'
import { room_bill, room_order } from './schema'

const sentRoom = z.object({
  room_id: id,
  edit: flag,
  id: maybe(id),
  revision: count.optional(),
  products: lines(sentLine).optional(),
  artificers: lines(serving.extend({ products: lines(sentLine).default([]) })).optional(),
})

const posted = z.object({
  rooms: json(lines(sentRoom), []),
  id: maybe(id),
  users_id: maybe(count),
  remark: text(500).optional(),
  hand_card_id: text(10_000).optional(),
  hand_card_orders: text(10_000).optional(),
})

export async function postOrders(
  shop: Shop,
  { rooms, users_id, remark, hand_card_id, hand_card_orders, ...sent }: Read<OrderCalls['/room/consume/post']['sent']>,
) {
  const { tx, store, now } = shop
  if (!rooms.length) refuse('请选择房台')
  await lockStore(tx, store)
  if (users_id) await readMember(shop, users_id)
  const orders = []
  let bill: Id | undefined = sent.id || undefined
  for (const one of rooms) {
    const changes = { revision: one.revision, lines: one.products, technicians: one.artificers }
    if (one.edit) {
      const { row } = await findOrder(shop, one.room_id, { order_id: one.id })
      if (changes.lines || changes.technicians || hand_card_id !== undefined) await changeLines(shop, row, changes)
      bill = row.bill_id!
      orders.push(row.id)
      continue
    }
    const place = await roomInfo(shop, one.room_id)
    if (place.status !== 1) refuse(`${place.name}已停用`)
    if (place.room_consume) refuse(`${place.name}已开台`)
    bill = bill
      ? await checkBill(shop, bill)
      : (await tx.insert(room_bill).values({ store_id: store, created_at: now() }).returning())[0]!.id
    const [row] = await tx
      .insert(room_order)
      .values({ store_id: store, room_id: one.room_id, bill_id: bill, start_time: now(), created_at: now() })
      .returning()
    await changeLines(shop, row!, { ...changes, revision: undefined })
    orders.push(row!.id)
  }
  const member = users_id === 0 ? null : users_id || undefined
  if (member !== undefined || remark !== undefined)
    await tx.update(room_bill).set({ users_id: member, remark }).where(eq(room_bill.id, bill!))
  if (hand_card_id !== undefined)
    await takeCards(shop, orders[0]!, readIds(hand_card_id), hand_card_orders ? readIds(hand_card_orders) : undefined)
  return { id: bill! }
}

async function checkBill({ tx, store }: Shop, id: Id): Promise<Id> {
  const [bill] = await tx
    .select({ id: room_bill.id })
    .from(room_bill)
    .where(and(eq(room_bill.id, id), eq(room_bill.store_id, store)))
  return bill?.id ?? refuse(notFound)
}

/** These hand cards, and no others, go with an order. `seen`: their own orders, as the phone knows them. */
async function takeCards(shop: Shop, order: Id, cards: Id[], seen?: Id[]) {
  const { tx } = shop
  const found = cards.length ? await ordersWhere(shop, and(running, inArray(room_order.hand_card_id, cards))) : []
  const open = seen ? found.filter(({ row }) => seen.includes(row.id)) : found
  if (open.length < cards.length) refuseOutdated(shop, [], cardClosed)
  const taken = open.find(({ row }) => row.with_id && row.with_id !== order)
  if (taken) refuse(`手牌${taken.name}已在其他房台使用`)
  await tx
    .update(room_order)
    .set({ with_id: null })
    .where(and(eq(room_order.with_id, order), running))
  const ids = open.map(({ row }) => row.id)
  if (ids.length) await tx.update(room_order).set({ with_id: order }).where(inArray(room_order.id, ids))
}

async function openRoom(shop: Shop, { id, order_id }: { id: Id; order_id?: Id }) {
  const order = await findOrder(shop, id, { before: order_id })
  const { id: bill_id, users_id, remark } = await roomBill(shop, order)
  const [user] = await memberRecords(shop, users_id ? [users_id] : [])
  return {
    room: await roomInfo(shop, id),
    room_consume: roomOrder(order, shop.now(), await ordersWith(shop, order)),
    consume: { id: bill_id, users_id: users_id ?? ('' as const), remark, user: user ?? null },
    hand_card: await cardsWith(shop, order.row.id),
  }
}

const billEntry = (order: Order, now: Date): RoomBillEntry => ({
  room: { id: order.place.id, name: order.name, room_consume: order.row.ended_at ? 0 : order.row.id },
  products: allLines(order),
  total: totalOf(order, now),
})

/** What is still open of a bill counts. */
const billTotal = (rooms: RoomBillEntry[]) => asMoney(sum(rooms.filter(({ room }) => room.room_consume).map(({ total }) => total)))

async function billInfo(shop: Shop, { id }: { id: Id }) {
  const orders = await ordersWhere(shop, eq(room_order.bill_id, await checkBill(shop, id)))
  const rooms = orders.map(order => billEntry(order, shop.now()))
  return { info: { rooms, total: billTotal(rooms) } }
}

async function listBills(shop: Shop, { status, ...sent }: PageQuery & { status?: Flag }): Promise<PagedList<RoomBillRow>> {
  const open = exists(
    shop.tx
      .select({ id: room_order.id })
      .from(room_order)
      .where(and(eq(room_order.bill_id, room_bill.id), running)),
  )
  const condition = and(eq(room_bill.store_id, shop.store), status === undefined ? undefined : status ? not(open) : open)
  const { list, ...page } = await pageOf(shop, room_bill, condition, sent)
  const ids = idsOf(list)
  const orders = ids.length ? await ordersWhere(shop, inArray(room_order.bill_id, ids)) : []
  const rows = list.map(({ id, created_at }) => {
    const rooms = orders.filter(({ row }) => row.bill_id === id).map(order => billEntry(order, shop.now()))
    const total = asMoney(sum(rooms.map(({ total }) => total)))
    return {
      id,
      rooms,
      total: status === 0 ? billTotal(rooms) : total,
      order_no: `${dateText(created_at).replaceAll('-', '')}${id}`,
      created_at: timeText(created_at),
    }
  })
  return { list: rows, ...page }
}

async function addOrder(shop: Shop, { products, ...shown }: ShownRoom & { products: PostedLine[] }) {
  const { row } = await lockOrder(shop, shown.room_id, shown)
  await addLines(shop, row, replaceLines([], products))
  return null
}

async function moveOrder(shop: Shop, { new_room_id, ...shown }: ShownRoom & { new_room_id: Id }) {
  const order = await lockOrder(shop, shown.room_id, shown)
  const place = await roomInfo(shop, new_room_id)
  if (place.status !== 1) refuse(`${place.name}已停用`)
  if (place.room_consume) refuse('该房台处于已开台的状态，请转至空闲房台')
  const now = shop.now()
  // Where both charge alike the unit that has begun goes on: else it would be paid twice.
  const spent = !chargeAlike(place.price_config, order.rule) && {
    charged: chargeOf(order, now),
    charged_seconds: secondsUsed(order.row, now),
  }
  await updateOrder(shop, order.row, { room_id: new_room_id, ...spent })
  return null
}

async function suspend(shop: Shop, { pause, ...shown }: ShownRoom & { pause?: Flag }) {
  const { row } = await lockOrder(shop, shown.room_id, shown)
  await updateOrder(shop, row, pauseColumns(row, pause === undefined ? !row.suspend_time : pause === 1, shop.now()))
  return null
}

async function resetClock(shop: Shop, { id, ...shown }: { id: Id; order_id?: Id }) {
  const { row } = await lockOrder(shop, id, shown)
  await updateOrder(shop, row, { start_time: shop.now(), suspend_time: null, suspended: 0, charged: '0.00', charged_seconds: 0 })
  await restartStaff(shop, row.id)
  return null
}

async function shutDown(shop: Shop, shown: ShownRoom) {
  const order = await lockOrder(shop, shown.room_id, shown)
  if (order.served.some(line => line.paid !== undefined)) refuse('该房台有已付款的项目，请结账')
  await endOrders(shop, [order.row.id, ...(await ordersWith(shop, order)).map(({ row }) => row.id)])
  return null
}

const right = 'roomConsume'
const writes = { writes: true, right } as const
const shown = { room_id: id, order_id: maybe(id) }

export default calls<OrderCalls>({
  '/room/consume/post': { ...writes, input: posted, run: postOrders },
  '/room/consume/info/room': { right, input: z.object({ id, order_id: maybe(id) }), run: openRoom },
  '/room/consume/info': { right, input: z.object({ id }), run: billInfo },
  '/room/consume': { right, input: z.object({ ...page, status: maybe(flag) }), run: listBills },
  '/room/consume/add/order': {
    ...writes,
    input: z.object({ ...shown, products: json(lines(sentLine), []) }),
    run: addOrder,
  },
  '/room/consume/turntable': { ...writes, input: z.object({ ...shown, new_room_id: id }), run: moveOrder },
  '/room/consume/suspend': { ...writes, done: '操作成功', input: z.object({ ...shown, pause: flag.optional() }), run: suspend },
  '/room/consume/resetTime': { ...writes, input: z.object({ id, order_id: maybe(id) }), run: resetClock },
  '/room/consume/shutdown': { ...writes, input: z.object(shown), run: shutDown },
})
