import type { StoreProfile } from '@velmora/contract/home'
import { eq } from 'drizzle-orm'
import { z } from 'zod'
import { text } from '../platform/input'
import { store } from '../platform/schema'
import { need, noRight, refuse, type Shop } from '../platform/shop'

/** "HH:mm", or nothing while unset. */
const clock = z.preprocess(value => (value === 0 || value === '0' || value === null ? '' : value), z.string().regex(/^(([01]\d|2[0-3]):[0-5]\d)?$/, '请选择正确的时间'))

const fields = {
  nickname: text(50),
  avatar: text(500),
  contacts: text(50),
  contacts_mobile: text(20),
  address: text(200),
  navigation_address: text(200),
  work_start: clock,
  work_end: clock,
  email: text(100),
} satisfies Record<keyof StoreProfile, unknown>

export const profile = z.object(fields).partial()

/** Saves the fields that came. Where the members' data are mailed is for the administrator to say. */
export async function saveProfile(shop: Shop, changes: z.output<typeof profile>) {
  const { email, ...others } = changes
  if (Object.keys(others).length) need(shop, 'shopInfo')
  const [now] = await shop.tx.select({ email: store.email }).from(store).where(eq(store.id, shop.store))
  if (email !== undefined && email !== now!.email && shop.admin.is_admin !== 1) refuse(noRight)
  if (Object.keys(changes).length) await shop.tx.update(store).set(changes).where(eq(store.id, shop.store))
  return null
}

/** A time of today in Unix seconds, 0 while unset. */
export function clockSeconds(clock: string, now: Date): number {
  const [hours, minutes] = clock.split(':').map(Number)
  return clock ? new Date(now).setHours(hours!, minutes, 0, 0) / 1000 : 0
}
