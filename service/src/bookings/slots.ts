// Which times of a day are free. A booking takes up time, not a label: the day may have been cut anew since it was made.
import { BookingStatus, type BookedService, type BookingSlot } from '@velmora/contract/bookings/bookings'
import { isPast, slotSpan } from '@velmora/contract/bookings/slots'
import type { Id } from '@velmora/contract/wire'
import { and, asc, eq, gt, inArray, lt, ne } from 'drizzle-orm'
import { product } from '../items/schema'
import { dateText, readTime } from '../platform/dates'
import { refuse, type Books } from '../platform/shop'
import { staff } from '../staff/schema'
import { booking_staff, bookings } from './schema'
import { bookingSettings } from './settings'

interface Wanted {
  /** "2027-01-31" */
  date: string
  /** Who is to be free. */
  staffs: Id[]
  products: BookedService[]
  /** The booking that is to be moved there. */
  id?: Id
}

interface Slot extends BookingSlot {
  start_at: Date
  end_at: Date
}

/** A moment of a day, by its minutes since midnight. */
export function timeOn(date: string, minutes: number): Date {
  const time = readTime(date)!
  time.setMinutes(minutes)
  return time
}

/** The slots of a day, nothing when it cannot be booked. */
export async function slotsOf(shop: Books, { date, staffs, products, id = 0 }: Wanted): Promise<Slot[] | null> {
  const settings = await bookingSettings(shop)
  if (!settings.time_slot.length) refuse('还没有可预约的时间，请在“预约设置”中设置', { reason: 'hours' })
  const today = dateText(shop.now())
  if (date < today) return null
  if (date > dateText(timeOn(today, Number(settings.ahead_day) * 24 * 60)))
    refuse(`最多可提前${settings.ahead_day}天预约${shop.admin.id ? '，可在“预约设置”中修改' : ''}`)

  const byService = settings.time_slot_type === '1'
  const mostBookings = byService ? 1 : Number(settings.max_num) || 1
  const needed = byService ? await minutesFor(shop, products) : 0
  const slots = settings.time_slot.map(time => {
    const [start, end] = slotSpan(time)
    return { time, start_at: timeOn(date, start), end_at: timeOn(date, needed ? start + needed : end) }
  })
  const taken = await shop.tx
    .select({ staff_id: booking_staff.staff_id, start_at: bookings.start_at, end_at: bookings.end_at })
    .from(bookings)
    .innerJoin(booking_staff, eq(booking_staff.booking_id, bookings.id))
    .where(
      and(
        eq(bookings.store_id, shop.store),
        inArray(booking_staff.staff_id, staffs),
        ne(bookings.status, BookingStatus.cancelled),
        ne(bookings.id, id),
        gt(bookings.end_at, slots[0]!.start_at),
        lt(bookings.start_at, slots.at(-1)!.end_at),
      ),
    )
  return slots.map(slot => {
    const meanwhile = taken.filter(({ start_at, end_at }) => start_at < slot.end_at && end_at > slot.start_at)
    return { ...slot, free: staffs.every(one => meanwhile.filter(({ staff_id }) => staff_id === one).length < mostBookings) }
  })
}

async function minutesFor({ tx }: Books, products: BookedService[]): Promise<number> {
  if (!products.length) return 0
  const ids = products.map(({ product_id }) => product_id)
  const services = await tx.select({ id: product.id, duration: product.duration }).from(product).where(inArray(product.id, ids))
  const minutes = new Map(services.map(({ id, duration }) => [id, duration]))
  return products.reduce((sum, { product_id, number }) => sum + (minutes.get(product_id) ?? 0) * number, 0)
}

/** Takes a slot, tested anew: of two who want the last free one, the second is told. `minutesAhead` is how early it has to be. */
export async function takeSlot(
  shop: Books,
  { arrival_time, ...wanted }: Omit<Wanted, 'date'> & { arrival_time: string },
  minutesAhead = 0,
) {
  await shop.tx.select({ id: staff.id }).from(staff).where(inArray(staff.id, wanted.staffs)).orderBy(asc(staff.id)).for('no key update')
  const start = readTime(arrival_time)!
  const slots = await slotsOf(shop, { ...wanted, date: dateText(start) })
  if (isPast(start.getTime(), shop.now().getTime(), minutesAhead)) refuse('该时间段已过，不可预约')
  const slot = slots?.find(({ start_at }) => start_at.getTime() === start.getTime())
  if (!slot) refuse('该时间段不可预约，请重新选择')
  if (!slot.free) refuse('该时间段已约满')
  return { start_at: slot.start_at, end_at: slot.end_at }
}
