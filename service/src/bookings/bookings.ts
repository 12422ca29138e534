// Making a booking, moving it, and what becomes of it.
import { BookingStatus, type BookedService, type BookingCalls, type BookingPostBody } from '@velmora/contract/bookings/bookings'
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, gte, inArray, lt, lte } from 'drizzle-orm'
import { z } from 'zod'
import { readMember } from '../members/profile/record'
import { dateText } from '../platform/dates'
import { calls, type Read } from '../platform/http/calls'
import { count, day, given, id, joinedIds, json, lines, maybe, moment, oneOf, page, readIds, text, wrongNumber } from '../platform/input'
import { logError } from '../platform/log'
import { inStore } from '../platform/open-shop'
import type { Job } from '../platform/schedule'
import { needRight, notFound, refuse, type Books, type Shop } from '../platform/shop'
import { earnDeposit, returnDeposit } from './deposits'
import { bookingCounts, bookingInfo, bookingLists } from './lists'
import { bookableServices, staffFor } from './offers'
import { booking_product, booking_staff, bookings, unpaid } from './schema'
import { bookingSettings } from './settings'
import { slotsOf, takeSlot, timeOn } from './slots'

type Form = Read<BookingPostBody>

interface NewBooking {
  users_id: Id | null
  people: string
  mobile: string
  remark: string
  arrival_time: string
  products: BookedService[]
  staffs: Id[]
}

const { waiting, arrived, cancelled, missed } = BookingStatus
/** Whoever is waited for, or did not come in time, may still come, cancel or get another time. */
const open = inArray(bookings.status, [waiting, missed])

/** Books a free slot; with a deposit it is only held until that has been paid. */
export async function book(shop: Books, booking: NewBooking, deposit: Money = '0') {
  const { arrival_time, products, staffs, ...visitor } = booking
  const { tx, store: store_id, now } = shop
  const { latest_hours, multi_product } = await bookingSettings(shop)
  const services = products.map(({ product_id }) => product_id)
  if (multi_product !== '1' && services.length > 1) refuse('一次只能预约一个项目')
  if ((await bookableServices(shop, services)).length < new Set(services).size) refuse('该项目已不可预约，请重新选择')
  const able = await staffFor(shop, services)
  if (!staffs.every(one => able.some(({ id }) => id === one))) refuse('该员工不可预约所选服务')

  const time = await takeSlot(shop, { arrival_time, staffs, products }, Number(latest_hours))
  const [made] = await tx
    .insert(bookings)
    .values({ ...visitor, ...time, store_id, deposit, status: Number(deposit) ? unpaid : waiting, created_at: now() })
    .returning({ id: bookings.id })
  const { id: booking_id } = made!
  await tx.insert(booking_product).values(products.map(service => ({ ...service, booking_id })))
  await tx.insert(booking_staff).values(staffs.map(staff_id => ({ staff_id, booking_id })))
  return booking_id
}

async function saveBooking(shop: Shop, { id, users_id, people = '', mobile = '', remark = '', products, staffs, arrival_time }: Form) {
  if (id) return moveBooking(shop, id, arrival_time)
  needRight(shop, 'addReservation')
  if (!products?.length) refuse('请选择服务')
  if (!staffs?.length) refuse('请选择服务员工')
  if (!people) refuse('请输入到店人')
  const member = users_id ? await readMember(shop, users_id) : undefined
  // Whoever may not see a member's number cannot send it.
  const who = { users_id: member?.id ?? null, people, mobile: mobile || member?.mobile || '', remark }
  await book(shop, { ...who, arrival_time, products, staffs: staffs.map(({ staff_id }) => staff_id) })
  return null
}

/** Whatever else was posted stays as it is. */
async function moveBooking(shop: Shop, id: Id, arrival_time: string) {
  const [booking] = await shop.tx
    .select()
    .from(bookings)
    .where(and(eq(bookings.id, id), eq(bookings.store_id, shop.store)))
    .for('no key update')
  if (!booking || booking.status === unpaid) refuse(notFound)
  if (booking.status === arrived || booking.status === cancelled) refuse('已到店或已取消的预约不能修改时间')
  const time = await takeSlot(shop, { id, arrival_time, ...(await bookingLines(shop, id)) })
  await shop.tx
    .update(bookings)
    .set({ ...time, status: waiting })
    .where(eq(bookings.id, id))
  return null
}

async function bookingLines({ tx }: Shop, id: Id) {
  const staff = await tx.select().from(booking_staff).where(eq(booking_staff.booking_id, id))
  const products = await tx.select().from(booking_product).where(eq(booking_product.booking_id, id))
  return { staffs: staff.map(({ staff_id }) => staff_id), products }
}

async function freeSlots(
  shop: Shop,
  { date, staff_id, products = [], id }: { date: string; staff_id: Id; products?: BookedService[]; id?: Id },
) {
  const moved = id && (await shop.tx.$count(bookings, and(eq(bookings.id, id), eq(bookings.store_id, shop.store))))
  const bookable = await bookableServices(
    shop,
    products.map(({ product_id }) => product_id),
  )
  const chosen = products.filter(({ product_id }) => bookable.some(({ id }) => id === product_id))
  const services = moved ? (await bookingLines(shop, id)).products : chosen
  const slots = await slotsOf(shop, { date, staffs: [staff_id], products: services, id })
  return slots && slots.map(({ time, free }) => ({ time, free }))
}

/** The customer has arrived, or does not come. */
export async function setStatus(shop: Shop, { id, status }: { id: Id; status: 2 | 3 }) {
  if (status === cancelled) needRight(shop, 'cancelReservation')
  const thisBooking = and(eq(bookings.id, id), eq(bookings.store_id, shop.store))
  const tomorrow = timeOn(dateText(shop.now()), 24 * 60)
  if (status === arrived && (await shop.tx.$count(bookings, and(thisBooking, gte(bookings.start_at, tomorrow)))))
    refuse('还没到预约的日期，请先修改时间')
  const [changed] = await shop.tx
    .update(bookings)
    .set({ status, [status === arrived ? 'real_arrival_time' : 'cancel_time']: shop.now() })
    .where(and(thisBooking, open))
    .returning()
  if (!changed) refuse((await shop.tx.$count(bookings, thisBooking)) ? '该预约已到店或已取消' : notFound)
  return { status, deposit: await (status === arrived ? earnDeposit : returnDeposit)(shop, changed) }
}

const hold = 15 * 60_000

/** Marks those whose time has passed without them. */
export async function endBookings(shop: Shop) {
  const gone = await shop.tx
    .update(bookings)
    .set({ status: missed })
    .where(and(eq(bookings.store_id, shop.store), eq(bookings.status, waiting), lte(bookings.end_at, shop.now())))
    .returning()
  for (const booking of gone) await earnDeposit(shop, booking)
}

export const watchBookings: Job = {
  name: 'bookings',
  every: 'minute',
  async run(service) {
    const { db, now } = service
    const due = await db
      .selectDistinct({ store: bookings.store_id })
      .from(bookings)
      .where(and(eq(bookings.status, waiting), lte(bookings.end_at, now())))
    for (const { store } of due)
      await inStore(service, store, 'missed bookings', endBookings).catch(error => logError(`missed bookings of store ${store}`, error))
    // Times that nobody has paid for are free again.
    await db.delete(bookings).where(and(eq(bookings.status, unpaid), lt(bookings.created_at, new Date(now().getTime() - hold))))
  },
}

const services = json(
  lines(z.object({ product_id: id, number: count.pipe(z.number().min(1, wrongNumber).max(99, wrongNumber)) })),
  [],
).optional()
const arrival = given(moment, '请选择正确的到店时间')

export default calls<BookingCalls>({
  '/subscribe': { run: bookingCounts },
  '/subscribe/lists': {
    input: z.object({ ...page, type: z.literal(['list', 'panel']), date: maybe(given(day)) }),
    run: bookingLists,
  },
  '/subscribe/info': {
    input: z.object({ id: joinedIds }),
    run: async (shop, { id }) => ({ subscribe: await bookingInfo(shop, readIds(id)) }),
  },
  '/subscribe/get': {
    input: z.object({ date: given(day), staff_id: id, products: services, id: maybe(id) }),
    run: freeSlots,
  },
  '/subscribe/post': {
    writes: true,
    anybody: 'what was sent says which right it takes',
    input: z.object({
      id: maybe(id),
      users_id: maybe(id),
      people: text(50).optional(),
      mobile: text(11).optional(),
      remark: text(100_000).optional(),
      arrival_time: arrival,
      products: services,
      staffs: json(lines(z.object({ staff_id: id }), 20), []).optional(),
    }),
    run: saveBooking,
  },
  '/subscribe/status': {
    writes: true,
    anybody: 'what was sent says which right it takes',
    done({ status, deposit }) {
      const [done, paid] = status === arrived ? ['已确认到店', `定金${deposit}元结账时抵扣`] : ['预约已取消', `定金${deposit}元将退回顾客`]
      return Number(deposit) ? `${done}，${paid}` : done
    },
    input: z.object({ id, status: oneOf(2, 3) }),
    run: setStatus,
  },
})
