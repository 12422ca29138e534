// When a store can be booked.
import { settingsFault, type BookingSettings } from '@velmora/contract/bookings/settings'
import { getTime } from '@velmora/contract/bookings/slots'
import { jsonText } from '@velmora/contract/wire'
import { and, eq, gt, gte, sql } from 'drizzle-orm'
import { z } from 'zod'
import { product } from '../items/schema'
import { dateText, readTime } from '../platform/dates'
import { json, lines, text, wrongNumber } from '../platform/input'
import { readSetting, saveSetting } from '../platform/settings'
import { refuse, type Shop } from '../platform/shop'
import { booking_product, bookings } from './schema'

type Store = Pick<Shop, 'tx' | 'store'>

const unset: BookingSettings = {
  work_start: '',
  work_end: '',
  interval: '20',
  latest_hours: '',
  ahead_day: '30',
  multi_product: '',
  consumer_subscribe: '1',
  pay_type: '',
  time_slot_type: '',
  max_num: '1',
  time_slot: jsonText([]),
  prohibit: '',
}

export async function bookingSettings(shop: Store) {
  const settings = await readSetting(shop, 'subscribe', unset)
  return { ...settings, time_slot: JSON.parse(settings.time_slot) as string[] }
}

/** Nothing while it has never been saved. */
export async function savedBookingSettings(shop: Store): Promise<BookingSettings | []> {
  const saved = await readSetting<Partial<BookingSettings>>(shop, 'subscribe', {})
  return Object.keys(saved).length ? { ...unset, ...saved } : []
}

export async function saveBookingSettings(shop: Shop, fields: Record<string, unknown>) {
  const before = await bookingSettings(shop)
  const settings = { ...before, ...(fields as Partial<typeof before>) }
  const ticked = getTime(settings).filter(label => settings.time_slot.includes(label))
  const fault = settingsFault(settings, ticked)
  if (fault) refuse(fault)
  await saveSetting(shop, 'subscribe', { ...settings, time_slot: jsonText(ticked) })
  if (settings.time_slot_type === '1' && before.time_slot_type !== '1') await takeTheirTime(shop)
}

/** From now on services take as long as they last: those that are booked, too. */
async function takeTheirTime({ tx, store, now }: Shop) {
  const served = tx
    .select({ id: booking_product.booking_id, minutes: sql<number>`sum(${product.duration} * ${booking_product.number})`.as('minutes') })
    .from(booking_product)
    .innerJoin(product, eq(product.id, booking_product.product_id))
    .groupBy(booking_product.booking_id)
    .as('served')
  await tx
    .update(bookings)
    .set({ end_at: sql`${bookings.start_at} + ${served.minutes} * interval '1 minute'` })
    .from(served)
    .where(
      and(
        eq(served.id, bookings.id),
        gt(served.minutes, 0),
        eq(bookings.store_id, store),
        gte(bookings.start_at, readTime(dateText(now()))!),
      ),
    )
}

const clock = text(5).pipe(z.string().regex(/^(([01]?\d|2[0-3]):[0-5]\d)?$/, '时间有误'))
const figure = text(5).pipe(z.string().regex(/^-?\d*$/, wrongNumber))
const choice = text(1).pipe(z.string().regex(/^[01]?$/, wrongNumber))

export const bookingInput = z
  .object({
    work_start: clock,
    work_end: clock,
    interval: figure,
    latest_hours: figure,
    ahead_day: figure,
    multi_product: choice,
    consumer_subscribe: choice,
    pay_type: choice,
    time_slot_type: choice,
    max_num: figure,
    time_slot: json(lines(text(11)), []),
    prohibit: choice,
  })
  .partial()
