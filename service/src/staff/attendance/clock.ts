// Employees scan their code once, and from then on clock in and out with their own phones.
import { AttendanceStatus } from '@velmora/contract/codes'
import { and, asc, between, eq, isNull } from 'drizzle-orm'
import { z } from 'zod'
import { text } from '../../platform/input'
import { act } from '../../platform/outside/acts'
import { refuse, type Shop } from '../../platform/shop'
import { attendance, staff } from '../schema'
import { openDays } from './days'
import { clockWindow, isThere, judge, minutesEarly, minutesLate } from './shift'

export const codeText = ({ store_id, id, secret }: Pick<typeof staff.$inferSelect, 'store_id' | 'id' | 'secret'>) =>
  `staff/${store_id}/${id}/${secret}`

const openid = text(100, 1, '请填写微信号')

export const scanStaffCode = act({
  who: '员工',
  what: '扫描个人二维码',
  fields: { code: '扫码得到的网址', openid: '微信号' },
  input: z.object({ code: text(500), openid }),
  async run({ tx, store }, { code, openid }) {
    const people = await tx
      .select()
      .from(staff)
      .where(and(eq(staff.store_id, store), isNull(staff.deleted_at)))
    const scanned = people.find(one => code.endsWith(codeText(one))) ?? refuse('二维码无效')
    // He may have been somebody else here before.
    await tx
      .update(staff)
      .set({ openid: '' })
      .where(and(eq(staff.store_id, store), eq(staff.openid, openid)))
    await tx.update(staff).set({ openid }).where(eq(staff.id, scanned.id))
  },
})

const place = z.coerce.number('请允许获取位置')
const clockAct = (side: 'start' | 'end', what: string) =>
  act({
    who: '员工',
    what,
    fields: { openid: '微信号', longitude: '经度', latitude: '纬度', photo: '自拍照地址' },
    input: z.object({ openid, longitude: place, latitude: place, photo: text(500) }),
    run: (outsider, sent) => clock(outsider, side, sent),
  })

export const clockIn = clockAct('start', '上班打卡')
export const clockOut = clockAct('end', '下班打卡')

interface Clocked {
  openid: string
  longitude: number
  latitude: number
  photo: string
}

async function clock({ tx, store, now }: Shop, side: 'start' | 'end', { openid, photo, ...position }: Clocked) {
  const [person] = await tx
    .select({ id: staff.id })
    .from(staff)
    .where(and(eq(staff.store_id, store), eq(staff.openid, openid), isNull(staff.deleted_at)))
  if (!person) refuse('请先扫描个人二维码')

  const time = now()
  // The rules may be newer than the last minute.
  await openDays(tx, time, store)
  const around = (ms: number) => new Date(time.getTime() + ms)
  const [day] = await tx
    .select()
    .from(attendance)
    .where(and(eq(attendance.staff_id, person.id), between(attendance[`${side}_at`], around(-clockWindow), around(clockWindow))))
    .orderBy(asc(attendance.day))
    .limit(1)
    .for('no key update')
  if (!day?.rules || !day.start_at || !day.end_at) refuse('上下班时间前后两小时内可打卡')
  const { rules, start_at, end_at } = day
  if (day[`status_${side}`] === AttendanceStatus.leave) refuse('请假中，无需打卡')
  // Of several ways out the last one counts.
  if (day[`status_${side}`] !== AttendanceStatus.waiting && !(side === 'end' && day.work_end)) refuse('无需重复打卡')
  if (!isThere(position, rules)) refuse('请在打卡位置100米内打卡')
  if (rules.clock_in && !photo) refuse('请拍摄本人在店自拍照')

  const pictures = photo ? [photo] : []
  const clocked =
    side === 'start'
      ? { work_start: time, status_start: judge(minutesLate(time, start_at), rules.late_time), clock_in_start: pictures }
      : { work_end: time, status_end: judge(minutesEarly(time, end_at), rules.leave_time), clock_in_end: pictures }
  await tx.update(attendance).set(clocked).where(eq(attendance.id, day.id))
}
