// Whose turn it is among the technicians, and who is busy.
import type { Serving } from '@velmora/contract/rooms/orders'
import type { QueueCalls, StaffQueueGroup } from '@velmora/contract/rooms/queue'
import type { Id } from '@velmora/contract/wire'
import { and, asc, eq, inArray, sql } from 'drizzle-orm'
import { z } from 'zod'
import { product } from '../items/schema'
import { lockStore } from '../platform/chain'
import { checkRows, ownRows } from '../platform/database/rows'
import { seconds } from '../platform/dates'
import { calls } from '../platform/http/calls'
import { count, id, json, lines, units } from '../platform/input'
import { refuse, type Shop } from '../platform/shop'
import { job, staff } from '../staff/schema'
import { afterMinutes, clockOf, minutesOf } from './clock'
import { itemId } from './lines'
import { ordersWhere, running } from './read'
import { staff_turn } from './schema'

const turn = sql`coalesce(${staff_turn.sort_num}, 0)`

async function queue(shop: Shop): Promise<StaffQueueGroup[]> {
  const { name, avatar, gender, job_id, job_number, mobile } = staff
  const people = await shop.tx
    .select({
      id: staff.id,
      name,
      avatar,
      gender,
      job_id,
      job_number,
      mobile,
      job: job.name,
      order: staff_turn.order_id,
      until: staff_turn.until,
      kept_by: staff_turn.kept_by,
    })
    .from(staff)
    .leftJoin(job, eq(job.id, staff.job_id))
    .leftJoin(staff_turn, eq(staff_turn.staff_id, staff.id))
    .where(ownRows(shop, staff))
    .orderBy(asc(job.id), turn, asc(staff.id))
  const now = shop.now()
  const orders = await ordersWhere(shop, running)
  const groups = new Map<string, StaffQueueGroup>()
  for (const { job = '', order: orderId, until, kept_by, ...person } of people) {
    const order = orders.find(({ row }) => row.id === orderId)
    // Until his own work is done, not that of the others.
    const ownWork = order && order.served.filter(line => line.staffs.some(({ staff_id }) => staff_id === person.id))
    // Whoever keeps him can choose him again, for another line or after a change of mind.
    const kept = until && until > now && kept_by !== shop.session
    const busy_time = ownWork
      ? clockOf(order.row, order.place, minutesOf(ownWork, order.names.durations), now).end_time
      : kept
        ? seconds(until)
        : 0
    const group = groups.get(`${person.job_id}`) ?? { name: job || '未设岗位', staffs: [] }
    group.staffs.push({ ...person, status: 1, busy_time })
    groups.set(`${person.job_id}`, group)
  }
  return [...groups.values()]
}

async function sortStaff(shop: Shop, { staffs }: { staffs: { id: Id; sort_num: number }[] }) {
  await checkRows(
    shop,
    staff,
    staffs.map(({ id }) => id),
  )
  for (const { id, sort_num } of staffs) await setTurn(shop, id, { sort_num })
  return null
}

const setTurn = ({ tx, store }: Shop, staff_id: Id, changes: Partial<typeof staff_turn.$inferInsert>) =>
  tx
    .insert(staff_turn)
    .values({ ...changes, staff_id, store_id: store })
    .onConflictDoUpdate({ target: staff_turn.staff_id, set: changes })

/** Refuses whoever is on another order, or is being kept by another phone. */
async function checkFree(shop: Shop, ids: Id[], order: Id | null) {
  const busy = await shop.tx
    .select({ name: staff.name, order: staff_turn.order_id, until: staff_turn.until, kept_by: staff_turn.kept_by })
    .from(staff_turn)
    .innerJoin(staff, eq(staff.id, staff_turn.staff_id))
    .where(inArray(staff.id, ids))
  const elsewhere = busy.find(one =>
    one.order ? one.order !== order : one.until && one.until > shop.now() && one.kept_by !== shop.session,
  )
  if (elsewhere) refuse(`${elsewhere.name}正在服务中，请选择其他员工`)
}

/** Keeps somebody for a line that is about to be posted. Unless that happens he is free again by himself. */
async function keepStaff(shop: Shop, { staffs }: { staffs: { id: Id; products: { id: Id; num: number }[] }[] }) {
  const { tx, store, now, session } = shop
  await lockStore(tx, store)
  const ids = staffs.map(({ id }) => id)
  await checkRows(shop, staff, ids)
  await checkFree(shop, ids, null)
  const items = staffs.flatMap(({ products }) => products.map(({ id }) => id))
  const durations = new Map(
    (await tx.select({ id: product.id, duration: product.duration }).from(product).where(inArray(product.id, items))).map(row => [
      row.id,
      row.duration,
    ]),
  )
  for (const { id, products } of staffs) {
    const minutes = products.reduce((sum, { id, num }) => sum + num * (durations.get(id) ?? 0), 0)
    await setTurn(shop, id, { until: afterMinutes(now(), minutes), kept_by: session })
  }
  return null
}

/** Whoever has joined an order is busy with it, whoever has left it is free. After his turn a technician is last in the queue. */
export async function serve(shop: Shop, order: Id, before: Serving[], now: Serving[]) {
  const isAmong = (some: Serving[]) => (one: Serving) => some.some(({ staff_id }) => staff_id === one.staff_id)
  const joined = now.filter(one => !isAmong(before)(one))
  const ids = joined.map(({ staff_id }) => staff_id)
  if (ids.length) {
    await checkRows(shop, staff, ids)
    await checkFree(shop, ids, order)
  }
  for (const { staff_id, is_zd } of joined) {
    const last = sql`(select coalesce(max(sort_num), 0) + 1 from ${staff_turn} where store_id = ${shop.store})`
    await setTurn(shop, staff_id, { order_id: order, until: null, ...(!is_zd && { sort_num: last as never }) })
  }
  const released = before.filter(one => !isAmong(now)(one)).map(({ staff_id }) => staff_id)
  if (released.length)
    await shop.tx
      .update(staff_turn)
      .set({ order_id: null })
      .where(and(eq(staff_turn.order_id, order), inArray(staff_turn.staff_id, released)))
}

/** Nobody is busy with these any more. */
export const freeStaff = ({ tx }: Shop, orders: Id[]) =>
  tx.update(staff_turn).set({ order_id: null, until: null }).where(inArray(staff_turn.order_id, orders))

async function endService(shop: Shop, { staff_id }: { staff_id: Id }) {
  await shop.tx
    .update(staff_turn)
    .set({ order_id: null, until: null })
    .where(and(eq(staff_turn.staff_id, staff_id), eq(staff_turn.store_id, shop.store)))
  return null
}

const right = 'roomConsume'

export default calls<QueueCalls>({
  '/staff/byJob': { right, input: z.object({}), run: queue },
  '/staff/sort': {
    writes: true,
    right,
    input: z.object({ staffs: json(lines(z.object({ id, sort_num: count })), []) }),
    run: sortStaff,
  },
  '/staff/select': {
    writes: true,
    right,
    input: z.object({ staffs: json(lines(z.object({ id, products: lines(z.object({ id: itemId, num: units })) })), []) }),
    run: keepStaff,
  },
  '/staff/reset': { writes: true, right, input: z.object({ staff_id: id }), run: endService },
})
