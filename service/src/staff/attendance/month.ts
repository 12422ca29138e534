// A month of somebody's days, and what the shop changes about them.
import { AttendanceStatus } from '@velmora/contract/codes'
import { leaveFault, type AttendanceCalls, type AttendanceCounts, type AttendanceDay, type Leave } from '@velmora/contract/staff/attendance'
import type { Id } from '@velmora/contract/wire'
import { and, desc, eq, gte, lt, sql } from 'drizzle-orm'
import { z } from 'zod'
import { checkRow, makerColumns, ownRows } from '../../platform/database/rows'
import { dateText, seconds } from '../../platform/dates'
import { calls } from '../../platform/http/calls'
import { dayText, filled, id, oneOf, oneOrTwo, text } from '../../platform/input'
import { admin } from '../../platform/schema'
import { notFound, refuse, type Shop } from '../../platform/shop'
import { month, monthPeriod } from '../month'
import { attendance, staff } from '../schema'

const { waiting, normal, late, leave, absent } = AttendanceStatus
const { status_start, status_end } = attendance

function daysIn(staff_id: Id, month: string) {
  const { from, to } = monthPeriod(month)
  return and(eq(attendance.staff_id, staff_id), gte(attendance.day, dateText(from)), lt(attendance.day, dateText(to)))
}

/** An absence counts its day once, a leave only whole days. */
export async function countsOf({ tx }: Pick<Shop, 'tx'>, staff_id: Id, month: string): Promise<AttendanceCounts> {
  const days = (condition: ReturnType<typeof sql>) => sql<number>`(count(*) filter (where ${condition}))::int`
  const [counts] = await tx
    .select({
      num1: days(sql`${status_start} = ${late}`),
      num2: days(sql`${status_end} = ${late}`),
      num3: days(sql`${absent} in (${status_start}, ${status_end})`),
      num4: days(sql`${status_start} = ${leave} and ${status_end} = ${leave}`),
    })
    .from(attendance)
    .where(daysIn(staff_id, month))
  return counts!
}

/** What was wrong this month, in a few words. */
export async function faultsOf(shop: Shop, staff_id: Id): Promise<string> {
  const { num1, num2, num3 } = await countsOf(shop, staff_id, dateText(shop.now()).slice(0, 7))
  const faults = { 迟到: num1, 早退: num2, 旷工: num3 }
  return Object.entries(faults)
    .flatMap(([name, count]) => (count ? `${name}${count}` : []))
    .join(' ')
}

async function attendanceOf(shop: Shop, { staff_id, date }: { staff_id: Id; date: string }) {
  await checkRow(shop, staff, staff_id)
  const rows = await shop.tx
    .select({ row: attendance, admin: makerColumns })
    .from(attendance)
    .leftJoin(admin, eq(admin.id, attendance.admin_id))
    .where(daysIn(staff_id, date))
    .orderBy(desc(attendance.day))
  return { list: rows.map(({ row, admin }) => ({ ...asDay(row), admin })), ...(await countsOf(shop, staff_id, date)) }
}

const asDay = ({ id, day, ...row }: typeof attendance.$inferSelect): Omit<AttendanceDay, 'admin'> => ({
  id,
  day: Number(day.slice(-2)),
  work_start: seconds(row.work_start),
  work_end: seconds(row.work_end),
  status_start: row.status_start,
  status_end: row.status_end,
  kg: row.status_start === absent && row.status_end === absent ? 1 : 0,
  clock_in_start: row.clock_in_start,
  clock_in_end: row.clock_in_end,
  remark: row.remark,
})

type Correction = Pick<AttendanceDay, 'id' | 'status_start' | 'status_end' | 'remark'>

async function correct({ tx, store, admin }: Shop, { id, remark, ...sent }: Correction) {
  // He may have clocked in or out since the phone read the day: then he waits no more.
  const state = (side: 'start' | 'end') =>
    sent[`status_${side}`] === waiting
      ? sql`case when ${attendance[`work_${side}`]} is null then ${waiting} else ${attendance[`status_${side}`]} end`
      : sent[`status_${side}`]
  const changed = await tx
    .update(attendance)
    .set({ status_start: state('start'), status_end: state('end'), remark, admin_id: admin.id })
    .where(and(eq(attendance.id, id), eq(attendance.store_id, store)))
    .returning({ id: attendance.id })
  if (!changed.length) refuse(notFound)
  return null
}

/** No leave is longer than a year. */
const longest = 366

async function giveLeave(shop: Shop, { staff_id, remark, ...leave }: Leave & { staff_id: Id; remark: string }) {
  const today = dateText(shop.now())
  const fault = leaveFault(leave, today)
  if (fault) refuse(fault)
  const [person] = await shop.tx
    .select({ clocksIn: staff.is_attendance })
    .from(staff)
    .where(and(eq(staff.id, staff_id), ownRows(shop, staff)))
  if (!person) refuse(notFound)

  const rows = leaveDays(leave).map(({ day, morning, afternoon }) => {
    // Nobody waits for the clock-in of somebody who has none.
    const otherwise = person.clocksIn && day >= today ? waiting : normal
    return {
      store_id: shop.store,
      staff_id,
      day,
      remark,
      admin_id: shop.admin.id,
      status_start: morning ? AttendanceStatus.leave : otherwise,
      status_end: afternoon ? AttendanceStatus.leave : otherwise,
    }
  })
  if (rows.length > longest) refuse('一次请假不能超过一年')
  const onLeave = (side: typeof status_start | typeof status_end) =>
    sql`case ${sql.raw(`excluded.${side.name}`)} when ${AttendanceStatus.leave} then ${AttendanceStatus.leave} else ${side} end`
  await shop.tx
    .insert(attendance)
    .values(rows)
    .onConflictDoUpdate({
      target: [attendance.staff_id, attendance.day],
      set: { status_start: onLeave(status_start), status_end: onLeave(status_end), remark, admin_id: shop.admin.id },
    })
  return null
}

function leaveDays({ date_start, date_end, type_start, type_end }: Leave) {
  const days = []
  for (
    const date = new Date(`${date_start}T12:00`);
    dateText(date) <= date_end && days.length <= longest;
    date.setDate(date.getDate() + 1)
  ) {
    const day = dateText(date)
    days.push({ day, morning: day !== date_start || type_start === 1, afternoon: day !== date_end || type_end === 2 })
  }
  return days
}

const status = filled(oneOf(waiting, normal, late, leave, absent), '请选择打卡状态')
const half = oneOrTwo

export default calls<AttendanceCalls>({
  '/staff/attendance': { right: 'editAttendance', input: z.object({ staff_id: id, date: month }), run: attendanceOf },
  '/staff/attendance/dealStatus': {
    writes: true,
    right: 'editAttendance',
    input: z.object({ id, status_start: status, status_end: status, remark: text(1000) }),
    run: correct,
  },
  '/staff/attendance/staffLeave': {
    writes: true,
    right: 'editAttendance',
    done: '请假成功',
    input: z.object({ staff_id: id, date_start: dayText, date_end: dayText, type_start: half, type_end: half, remark: text(1000) }),
    run: giveLeave,
  },
})
