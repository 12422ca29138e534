// Each day has a row for everyone who clocks in; whoever did not, was absent.
import { AttendanceStatus } from '@velmora/contract/codes'
import type { AttendanceSetting } from '@velmora/contract/staff/attendance'
import type { Id } from '@velmora/contract/wire'
import { and, eq, isNull, lt, or, sql } from 'drizzle-orm'
import { transact, type Tx } from '../../platform/database/database'
import { dateText } from '../../platform/dates'
import type { Job } from '../../platform/schedule'
import { settings, store } from '../../platform/schema'
import { attendance, staff } from '../schema'
import { noRules } from './rules'
import { clockWindow, shiftOn } from './shift'

const { waiting, normal, absent } = AttendanceStatus

export const keepDays: Job = {
  name: 'attendance',
  every: 'minute',
  async run({ db, now }) {
    await transact(db, tx => closeDays(tx, now()))
    await transact(db, tx => openDays(tx, now()))
  },
}

/** Of all stores, or of one. */
export async function openDays(tx: Tx, now: Date, store_id?: Id) {
  // For a shift that begins after midnight one can clock in on the evening before.
  const last = new Date(now.getTime() + clockWindow)
  for (const day of new Set([dateText(now), dateText(last)])) {
    const found = await tx
      .select({ id: staff.id, store_id: staff.store_id, work_type: staff.work_type, rules: settings.value })
      .from(staff)
      .innerJoin(store, and(eq(store.id, staff.store_id), isNull(store.deleted_at)))
      .innerJoin(settings, and(eq(settings.store_id, staff.store_id), eq(settings.key, 'attendance')))
      .leftJoin(attendance, and(eq(attendance.staff_id, staff.id), eq(attendance.day, day)))
      .where(
        and(
          eq(staff.is_attendance, 1),
          store_id ? eq(staff.store_id, store_id) : undefined,
          isNull(staff.deleted_at),
          // A leave may have been there first.
          isNull(attendance.start_at),
          sql`${settings.value} ->> 'since' <= ${day} and ${settings.value} ->> 'enable' is distinct from '1'`,
        ),
      )
    const rows = found.flatMap(({ id, store_id, work_type, rules: saved }) => {
      const rules: AttendanceSetting = { ...noRules, ...saved }
      const shift = shiftOn(day, rules, work_type as 0 | 1 | 2 | 3)
      if (!shift || (day !== dateText(now) && shift.start_at > last) || shift.end_at.getTime() + clockWindow < now.getTime()) return []
      // Nobody is blamed for a time at which he could not clock in yet.
      const status_start = shift.start_at.getTime() + clockWindow < now.getTime() ? normal : waiting
      return { store_id, staff_id: id, day, ...shift, rules, status_start, status_end: waiting }
    })
    if (!rows.length) continue
    await tx
      .insert(attendance)
      .values(rows)
      .onConflictDoUpdate({
        target: [attendance.staff_id, attendance.day],
        set: { start_at: sql`excluded.start_at`, end_at: sql`excluded.end_at`, rules: sql`excluded.rules` },
        setWhere: isNull(attendance.start_at),
      })
  }
}

async function closeDays(tx: Tx, now: Date) {
  const orAbsent = (side: typeof attendance.status_start | typeof attendance.status_end) =>
    sql`case ${side} when ${waiting} then ${absent} else ${side} end`
  await tx
    .update(attendance)
    .set({ status_start: orAbsent(attendance.status_start), status_end: orAbsent(attendance.status_end) })
    .where(
      and(
        lt(attendance.end_at, new Date(now.getTime() - clockWindow)),
        // As the index has it.
        or(sql`status_start = 0`, sql`status_end = 0`),
      ),
    )
}
