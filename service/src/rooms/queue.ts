// Whose turn it is among the technicians, and who is busy.
import { ProductKind } from '@velmora/contract/codes'
import type { Serving } from '@velmora/contract/rooms/orders'
import type { QueueCalls, StaffQueueGroup } from '@velmora/contract/rooms/queue'
import type { Id } from '@velmora/contract/wire'
import { and, asc, eq, getTableColumns, inArray, sql } from 'drizzle-orm'
import { z } from 'zod'
import { soldHere } from '../items/catalogue'
import { product } from '../items/schema'
import { lockStore } from '../platform/chain'
import { checkRows, idsOf, ownRows } from '../platform/database/rows'
import { seconds } from '../platform/dates'
import { calls } from '../platform/http/calls'
import { count, id, json, lines, maybe } from '../platform/input'
import { refuse, type Shop } from '../platform/shop'
import { job, staff } from '../staff/schema'
import { afterMinutes, secondsUsed } from './clock'
import { itemId, quantity } from './lines'
import { running, servedLines } from './read'
import { room_order, staff_turn, type StoredLine } from './schema'

const { goods } = ProductKind

type Lines = Pick<typeof room_order.$inferSelect, 'lines' | 'technicians'>

const peopleOn = ({ lines, technicians }: Lines): Serving[] => [...technicians, ...lines.flatMap(({ staffs }) => staffs)]

/** How many minutes items take. Goods take none; services are left out where nobody knows. */
async function minutesFor({ tx }: Shop, ids: Id[]): Promise<Map<Id, number>> {
  const { id, type, duration } = product
  const items = ids.length ? await tx.select({ id, type, duration }).from(product).where(inArray(id, ids)) : []
  return new Map(items.filter(item => item.type === goods || item.duration).map(item => [item.id, item.type === goods ? 0 : item.duration]))
}

const itemsOn = (order: Lines) => servedLines(order).map(({ product_id }) => product_id)

/** What somebody has to do on an order. `endless`: how many services take nobody knows how long. */
function workOf(who: Id, order: Lines, minutes: Map<Id, number>) {
  const own = servedLines(order).filter(({ staffs }) => staffs.some(({ staff_id }) => staff_id === who))
  const units = (lines: StoredLine[], each: (item: Id) => number) =>
    lines.reduce((sum, { product_id, number }) => sum + Math.ceil(number) * each(product_id), 0)
  return {
    items: own.length,
    minutes: units(own, item => minutes.get(item) ?? 0),
    endless: units(own, item => (minutes.has(item) ? 0 : 1)),
  }
}

const turnColumns = getTableColumns(staff_turn)
type Turn = typeof staff_turn.$inferSelect

/**
 * Until when these are busy, in Unix seconds; those who are free are left out. Whoever has no item yet, or one that takes nobody knows how
 * long, is there until the order ends: for him it is now. `order`: for a line of this one, whoever is busy with it can be chosen.
 */
async function busyUntil(shop: Shop, turns: Turn[], order?: Id): Promise<Map<Id, number>> {
  const ids = turns.flatMap(({ order_id }) => (order_id && order_id !== order ? order_id : []))
  const orders = ids.length
    ? await shop.tx
        .select()
        .from(room_order)
        .where(and(inArray(room_order.id, ids), running))
    : []
  const minutes = await minutesFor(shop, orders.flatMap(itemsOn))
  const now = shop.now()
  const busy = new Map<Id, number>()
  for (const { staff_id, order_id, since, until, kept_by } of turns) {
    const row = orders.find(({ id }) => id === order_id)
    const work = row && workOf(staff_id, row, minutes)
    const left = work ? since + work.minutes * 60 - secondsUsed(row, now) : 0
    if (work && (!work.items || work.endless)) busy.set(staff_id, seconds(now))
    else if (left > 0) busy.set(staff_id, seconds(now) + left)
    // Whoever keeps him can choose him again, for another line or after a change of mind.
    else if (until && until > now && kept_by !== shop.session) busy.set(staff_id, seconds(until))
  }
  return busy
}

async function queue(shop: Shop, { order_id }: { order_id?: Id }): Promise<StaffQueueGroup[]> {
  const { id, name, avatar, gender, job_id, job_number, mobile } = staff
  const people = await shop.tx
    .select({ person: { id, name, avatar, gender, job_id, job_number, mobile }, job: job.name, turn: turnColumns })
    .from(staff)
    .leftJoin(job, eq(job.id, staff.job_id))
    .leftJoin(staff_turn, eq(staff_turn.staff_id, staff.id))
    .where(ownRows(shop, staff))
    .orderBy(asc(job.id), sql`coalesce(${staff_turn.sort_num}, 0)`, asc(staff.id))
  const busy = await busyUntil(
    shop,
    people.flatMap(({ turn }) => turn ?? []),
    order_id,
  )
  const groups = new Map<string, StaffQueueGroup>()
  for (const { person, job } of people) {
    const group = groups.get(`${person.job_id}`) ?? { name: job || '未设岗位', staffs: [] }
    group.staffs.push({ ...person, status: 1, busy_time: busy.get(person.id) ?? 0 })
    groups.set(`${person.job_id}`, group)
  }
  return [...groups.values()]
}

async function sortStaff(shop: Shop, { staffs }: { staffs: { id: Id; sort_num: number }[] }) {
  await checkRows(shop, staff, idsOf(staffs))
  for (const { id, sort_num } of staffs) await setTurn(shop, id, { sort_num })
  return null
}

const setTurn = ({ tx, store }: Shop, staff_id: Id, changes: Partial<typeof staff_turn.$inferInsert>) =>
  tx
    .insert(staff_turn)
    .values({ ...changes, staff_id, store_id: store })
    .onConflictDoUpdate({ target: staff_turn.staff_id, set: changes })

/** Refuses whoever is busy with another order, or is being kept by another phone. */
async function checkFree(shop: Shop, ids: Id[], order?: Id) {
  const turns = await shop.tx
    .select({ ...turnColumns, name: staff.name })
    .from(staff_turn)
    .innerJoin(staff, eq(staff.id, staff_turn.staff_id))
    .where(inArray(staff.id, ids))
  const busy = await busyUntil(shop, turns, order)
  const elsewhere = turns.find(one => busy.has(one.staff_id))
  if (elsewhere) refuse(`${elsewhere.name}正在服务中，请选择其他员工`)
}

/** Keeps somebody for a line that is about to be posted. Unless that happens he is free again by himself. */
async function keepStaff(shop: Shop, { staffs, order_id }: { staffs: { id: Id; products: { id: Id; num: number }[] }[]; order_id?: Id }) {
  const { tx, store, now, session } = shop
  await lockStore(tx, store)
  const ids = idsOf(staffs)
  await checkRows(shop, staff, ids)
  await checkFree(shop, ids, order_id)
  const minutes = await minutesFor(shop, await soldHere(shop, idsOf(staffs.flatMap(({ products }) => products))))
  for (const { id, products } of staffs) {
    const all = products.reduce((sum, { id, num }) => sum + Math.ceil(num) * (minutes.get(id) ?? 0), 0)
    await setTurn(shop, id, { until: afterMinutes(now(), all), kept_by: session })
  }
  return null
}

/**
 * Whoever gets more to do on an order is busy with it: from now on, or once he has done what he had before. Whoever has left it is free.
 * After his turn a technician is last in the queue.
 */
export async function serve(shop: Shop, row: typeof room_order.$inferSelect, changed: Lines) {
  const [before, people] = [peopleOn(row), peopleOn(changed)]
  const isAmong = (some: Serving[], id: Id) => some.some(({ staff_id }) => staff_id === id)
  const minutes = await minutesFor(shop, [...itemsOn(row), ...itemsOn(changed)])
  const all = [...new Set(people.map(({ staff_id }) => staff_id))].map(id => {
    const [had, has] = [workOf(id, row, minutes), workOf(id, changed, minutes)]
    const joins = !isAmong(before, id)
    return { id, joins, had, more: has.minutes > had.minutes || has.endless > had.endless || (joins && !has.items) }
  })
  const joined = all.filter(({ joins }) => joins)
  if (joined.length) await checkRows(shop, staff, idsOf(joined))
  const asked = idsOf(all.filter(({ joins, more }) => joins || more))
  if (asked.length) await checkFree(shop, asked, row.id)

  const used = secondsUsed(row, shop.now())
  const turns = await shop.tx.select().from(staff_turn).where(eq(staff_turn.order_id, row.id))
  for (const { id, had } of all.filter(({ more }) => more)) {
    const turn = turns.find(one => one.staff_id === id)
    const since = Math.max(turn?.since ?? -Infinity, used - had.minutes * 60)
    const last = sql`(select coalesce(max(sort_num), 0) + 1 from ${staff_turn} where store_id = ${shop.store})`
    const takesTurn = !turn && !had.minutes && !had.endless && people.some(({ staff_id, is_zd }) => staff_id === id && !is_zd)
    await setTurn(shop, id, { order_id: row.id, since, until: null, ...(takesTurn && { sort_num: last as never }) })
  }
  const released = before.map(({ staff_id }) => staff_id).filter(id => !isAmong(people, id))
  if (released.length)
    await shop.tx
      .update(staff_turn)
      .set({ order_id: null })
      .where(and(eq(staff_turn.order_id, row.id), inArray(staff_turn.staff_id, released)))
}

/** The order's clock begins anew, and with it the services of those who are on it. */
export const restartStaff = ({ tx }: Shop, order: Id) => tx.update(staff_turn).set({ since: 0 }).where(eq(staff_turn.order_id, order))

/** Nobody is busy with these any more. */
export const freeStaff = ({ tx }: Shop, orders: Id[]) =>
  tx.update(staff_turn).set({ order_id: null }).where(inArray(staff_turn.order_id, orders))

async function endService(shop: Shop, { staff_id }: { staff_id: Id }) {
  await shop.tx
    .update(staff_turn)
    .set({ order_id: null, until: null })
    .where(and(eq(staff_turn.staff_id, staff_id), eq(staff_turn.store_id, shop.store)))
  return null
}

const right = 'roomConsume'

export default calls<QueueCalls>({
  '/staff/byJob': { right, input: z.object({ order_id: maybe(id) }), run: queue },
  '/staff/sort': {
    writes: true,
    right,
    input: z.object({ staffs: json(lines(z.object({ id, sort_num: count })), []) }),
    run: sortStaff,
  },
  '/staff/select': {
    writes: true,
    right,
    input: z.object({
      staffs: json(lines(z.object({ id, products: lines(z.object({ id: itemId, num: quantity })) })), []),
      order_id: maybe(id),
    }),
    run: keepStaff,
  },
  '/staff/reset': { writes: true, right, input: z.object({ staff_id: id }), run: endService },
})
