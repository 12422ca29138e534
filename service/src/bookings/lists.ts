// The bookings as a list, as the board of a day, and one by one.
import { BookingStatus, type BookingBoardColumn, type BookingRecord } from '@velmora/contract/bookings/bookings'
import { minutesOf, slotLabel, slotSpan, slotStart } from '@velmora/contract/bookings/slots'
import type { Id, PagedList, PageQuery } from '@velmora/contract/wire'
import { and, asc, desc, eq, gt, gte, inArray, lt, ne, notInArray, sql, type SQL } from 'drizzle-orm'
import { product, shownName } from '../items/schema'
import { shownMobile } from '../members/profile/record'
import { users } from '../members/schema'
import { pageOf } from '../platform/database/lists'
import { dateText, seconds, timeText } from '../platform/dates'
import type { Shop } from '../platform/shop'
import { records } from '../sales/schema'
import { staff } from '../staff/schema'
import { staffList } from '../staff/staff'
import { booking_product, booking_staff, bookings, unpaid } from './schema'
import { bookingSettings } from './settings'
import { timeOn } from './slots'

const { waiting, cancelled } = BookingStatus
/** A blank between, and no seconds. */
const shortTime = (time: Date) => timeText(time).slice(0, 16)

/** Begins on this day. The index knows when bookings end. */
const within = (date: string) =>
  and(gte(bookings.start_at, timeOn(date, 0)), lt(bookings.start_at, timeOn(date, 24 * 60)), gt(bookings.end_at, timeOn(date, 0)))

/** How many are waited for. */
export const countAwaited = ({ tx, store }: Shop, condition?: SQL) =>
  tx.$count(bookings, and(eq(bookings.store_id, store), eq(bookings.status, waiting), condition))

export const bookingCounts = async (shop: Shop) => ({
  subscribe: await countAwaited(shop),
  subscribe_today: await countAwaited(shop, within(dateText(shop.now()))),
})

const selectBookings = ({ tx }: Shop) =>
  tx
    .select({
      booking: bookings,
      user: { id: users.id, avatar: users.avatar, name: users.name, mobile: users.mobile },
      refunded: records.refund,
    })
    .from(bookings)
    .leftJoin(users, eq(users.id, bookings.users_id))
    .leftJoin(records, eq(records.id, bookings.record_id))

async function withLines(shop: Shop, rows: Awaited<ReturnType<typeof selectBookings>>): Promise<BookingRecord[]> {
  const ids = rows.map(({ booking }) => booking.id)
  const services = await shop.tx
    .select({ line: booking_product, name: shownName() })
    .from(booking_product)
    .innerJoin(product, eq(product.id, booking_product.product_id))
    .where(inArray(booking_product.booking_id, ids))
    .orderBy(booking_product.id)
  const people = await shop.tx
    .select({ line: booking_staff, name: staff.name })
    .from(booking_staff)
    .innerJoin(staff, eq(staff.id, booking_staff.staff_id))
    .where(inArray(booking_staff.booking_id, ids))
    .orderBy(booking_staff.id)
  return rows.map(({ booking, user, refunded }) => ({
    id: booking.id,
    user: user && { ...user, mobile: shownMobile(shop, user.mobile) },
    people: booking.people,
    mobile: shownMobile(shop, booking.mobile),
    products: services
      .filter(({ line }) => line.booking_id === booking.id)
      .map(({ line: { product_id, number }, name }) => ({ product_id, number, product: { name } })),
    staffs: people
      .filter(({ line }) => line.booking_id === booking.id)
      .map(({ line: { staff_id }, name }) => ({ staff_id, staff: { name } })),
    arrival_date: shortTime(booking.start_at),
    created_at: shortTime(booking.created_at),
    remark: booking.remark,
    // Whoever has it back from the counter gets nothing off his bill.
    deposit: refunded && booking.status !== cancelled ? '0.00' : booking.deposit,
    status: booking.status as BookingStatus,
    real_arrival_time: seconds(booking.real_arrival_time),
    cancel_time: seconds(booking.cancel_time),
  }))
}

const ownBookings = (shop: Shop) => and(eq(bookings.store_id, shop.store), ne(bookings.status, unpaid))

/** In the order in which they were asked for. */
export async function bookingInfo(shop: Shop, ids: Id[]): Promise<BookingRecord[]> {
  const records = await withLines(shop, await selectBookings(shop).where(and(ownBookings(shop), inArray(bookings.id, ids))))
  return records.toSorted((a, b) => ids.indexOf(a.id) - ids.indexOf(b.id))
}

export async function bookingLists(shop: Shop, { type, date, ...page }: PageQuery & { type: 'list' | 'panel'; date?: string }) {
  return type === 'panel' ? board(shop, date ?? dateText(shop.now())) : list(shop, date, page)
}

/** Those who are waited for come first, soonest first; then the others, the latest first. */
const order = [sql`(status <> 1)`, sql`(case when status = 1 then start_at end)`, desc(bookings.start_at), asc(bookings.id)]

async function list(shop: Shop, date: string | undefined, page: PageQuery): Promise<PagedList<BookingRecord>> {
  const condition = and(ownBookings(shop), date ? within(date) : undefined)
  const { list, ...paging } = await pageOf(shop, bookings, condition, page, { order, rows: selectBookings(shop) })
  return { ...paging, list: await withLines(shop, list) }
}

/**
 * A column for whoever can be booked and a cell for each slot. A booking fills all cells that it covers; one whose
 * employee or time is no longer offered still has its place.
 */
async function board(shop: Shop, date: string): Promise<BookingBoardColumn[]> {
  const [midnight, next] = [timeOn(date, 0), timeOn(date, 24 * 60)]
  const rows = await shop.tx
    .select({
      id: bookings.id,
      people: bookings.people,
      start_at: bookings.start_at,
      end_at: bookings.end_at,
      staff: { id: staff.id, name: staff.name },
    })
    .from(bookings)
    .innerJoin(booking_staff, eq(booking_staff.booking_id, bookings.id))
    .innerJoin(staff, eq(staff.id, booking_staff.staff_id))
    .where(
      and(
        eq(bookings.store_id, shop.store),
        notInArray(bookings.status, [cancelled, unpaid]),
        gt(bookings.end_at, midnight),
        lt(bookings.start_at, next),
      ),
    )
    .orderBy(bookings.start_at, bookings.id)
  const minutes = (time: Date) => (time <= midnight ? 0 : time >= next ? 24 * 60 : minutesOf(timeText(time).slice(11, 16)))
  const booked = rows.map(({ start_at, end_at, ...row }) => ({ ...row, start: minutes(start_at), end: minutes(end_at) }))

  const offered = (await bookingSettings(shop)).time_slot
  const slots = offered.map(slotSpan)
  const others = booked
    .filter(({ start }) => !slots.some(([from, to]) => from <= start && start < to))
    // Until the next slot begins, which it fills as well if it is that long.
    .map(({ start, end }) => slotLabel(start, Math.min(end, ...slots.map(([from]) => from).filter(from => from > start))))
  const cells = [...new Set([...offered, ...others])].toSorted((a, b) => minutesOf(slotStart(a)) - minutesOf(slotStart(b)))

  const { list: bookable } = await staffList(shop, { is_subscribe: 1, limit: 1000 })
  const columns = new Map([...bookable, ...booked.map(row => row.staff)].map(({ id, name }) => [id, name]))
  return [...columns].map(([id, name]) => ({
    name,
    datetime: cells.map(time => {
      const [from, to] = slotSpan(time)
      const meanwhile = booked.filter(row => row.staff.id === id && row.start < to && row.end > from)
      return { time, subscribe: meanwhile.map(({ id, people }) => ({ id, people })) }
    }),
  }))
}
