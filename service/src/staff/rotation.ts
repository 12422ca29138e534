// In a store of two shifts, whoever works early and whoever works late change places every so many days.
import type { RotationCalls, ShiftRotation } from '@velmora/contract/staff/rotation'
import { daysBetween } from '@velmora/contract/time'
import { and, eq, inArray, isNull, sql } from 'drizzle-orm'
import { z } from 'zod'
import { dateText } from '../platform/dates'
import { calls } from '../platform/http/calls'
import { days, dayText, flag } from '../platform/input'
import { inEveryStore } from '../platform/schedule'
import { readSetting, saveSetting } from '../platform/settings'
import { refuse, type Shop } from '../platform/shop'
import { staff } from './schema'

const key = 'rotation'
const none = { start_time: '', cycle: 0, status: 1, /** The last day that was looked at. */ seen: '' } as ShiftRotation & { seen: string }

/** How often the shifts have changed from the first day up to this one. */
const changesUntil = ({ start_time, cycle }: Pick<ShiftRotation, 'start_time' | 'cycle'>, day: string) =>
  Math.max(0, Math.floor(daysBetween(start_time, day) / cycle))

/** Changes the shifts once for each day that was due since it last ran. Days on which it is off, or there are other shifts, are gone. */
async function rotate(shop: Shop) {
  const { tx, store, now } = shop
  const { seen, ...rotation } = await readSetting(shop, key, none)
  if (!rotation.start_time) return
  const today = dateText(now())
  const { shift } = await readSetting(shop, 'attendance', { shift: 0 })
  if (rotation.status && Number(shift) === 1 && (changesUntil(rotation, today) - changesUntil(rotation, seen)) % 2)
    await tx
      .update(staff)
      .set({ work_type: sql`4 - ${staff.work_type}` })
      .where(and(eq(staff.store_id, store), inArray(staff.work_type, [1, 3]), isNull(staff.deleted_at)))
  await saveSetting(shop, key, { seen: today })
}

export const rotateShifts = inEveryStore('rotation', rotate)

async function rotationOf(shop: Shop): Promise<ShiftRotation> {
  const { seen: _, ...rotation } = await readSetting(shop, key, none)
  return rotation
}

/** Counts from today: what was due by other rules has been done. */
async function saveRotation(shop: Shop, rotation: ShiftRotation): Promise<null> {
  if (!rotation.start_time) refuse('请选择起始日期')
  if (!rotation.cycle) refuse('请输入倒班间隔')
  await saveSetting(shop, key, { ...rotation, seen: dateText(shop.now()) })
  return null
}

export default calls<RotationCalls>({
  '/staff/getWorkDateRotation': { run: rotationOf },
  '/staff/setWorkDateRotation': {
    writes: true,
    right: 'clockStaff',
    input: z.object({ start_time: dayText, cycle: days.pipe(z.number().max(999)), status: flag }),
    run: saveRotation,
  },
})
