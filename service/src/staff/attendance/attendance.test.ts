// A shop with three shifts of one kind or another, whose clock the test moves.
import { shiftFault, type AttendanceSetting } from '@velmora/contract/staff/attendance'
import type { Id } from '@velmora/contract/wire'
import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { runJobs } from '../../platform/schedule'
import { testShop } from '../../platform/testing'
import { staff } from '../schema'
import { clockIn, clockOut, codeText, scanStaffCode } from './clock'
import { keepDays } from './days'

const shop = await testShop()
const { service, store } = shop
const shopPlace = { longitude: 120.155, latitude: 30.274 }
const rules = {
  key: 'attendance',
  shift: '',
  morning_start: '09:00',
  morning_end: '18:00',
  sign_address: '店门口',
  sign_longitude: '120.155',
  sign_latitude: '30.274',
}
const save = (extra: object) => shop.call('/setting/post', { ...rules, ...extra })

/** The minute's work of the scheduler. */
async function clockAt(time: string) {
  shop.setTime(`${time}+08:00`)
  await runJobs(service, [keepDays])
}

const outside = <Sent>(act: { run(outsider: never, sent: never): Promise<unknown> }, sent: Sent) =>
  shop.inside(shop =>
    act.run({ ...shop, admin: { id: null } } as never, sent as never).then(
      () => 'ok',
      error => error.message as string,
    ),
  )
const clocks = async (time: string, way: typeof clockIn, extra: object = {}) => {
  await clockAt(time)
  return outside(way, { openid: 'wx1', photo: '', ...shopPlace, ...extra })
}

await shop.call('/job/post', { name: '美容师' })
const job_id = (await shop.call('/job')).list[0]!.id
async function hire(name: string, is_attendance: 0 | 1 = 1): Promise<Id> {
  await shop.call('/staff/post', { name, mobile: '1', job_id, is_attendance, work_type: 1 })
  return (await shop.call('/staff/all')).all.at(-1)!.id
}
const A = await hire('A')
const scan = async (id: Id) => {
  const [person] = await service.db.select().from(staff).where(eq(staff.id, id))
  return outside(scanStaffCode, { code: `https://shop.example/${codeText(person!)}`, openid: 'wx1' })
}

async function month(staff_id: Id, date: string) {
  const { list, ...counts } = await shop.call('/staff/attendance', { staff_id, date })
  const days = list.map(({ day, status_start, status_end, kg }) => `${day}: ${status_start}${status_end}${kg ? ' kg' : ''}`)
  return [days.join(', '), Object.values(counts).join(' ')]
}

test('days are judged by the clock: in time, late, early, absent; a month counts them', async () => {
  await clockAt('2024-03-01T08:00')
  await save({ late_time: '60' })
  expect(await outside(clockIn, { openid: 'wx1', photo: '', ...shopPlace })).toBe('请先扫描个人二维码')
  expect(await outside(scanStaffCode, { code: `staff/${store}/${A}`, openid: 'wx1' })).toBe('二维码无效')
  expect(await scan(A)).toBe('ok')
  expect((await shop.call('/staff/info', { id: A })).staff.openid).toBe('wx1')
  // At once, not from the next minute on.
  expect(await outside(clockIn, { openid: 'wx1', photo: '', ...shopPlace, latitude: 0 })).toBe('请在打卡位置100米内打卡')

  expect(await clocks('2024-03-01T08:30', clockIn, { latitude: 30.2751 })).toBe('请在打卡位置100米内打卡')
  expect(await clocks('2024-03-01T09:00:59', clockIn, { latitude: 30.2748 })).toBe('ok')
  expect(await clocks('2024-03-01T09:05', clockIn)).toBe('无需重复打卡')
  expect(await clocks('2024-03-01T15:59', clockOut)).toBe('上下班时间前后两小时内可打卡')
  // Of several ways out the last one counts.
  expect(await clocks('2024-03-01T17:30', clockOut)).toBe('ok')
  expect(await clocks('2024-03-01T18:00', clockOut)).toBe('ok')

  expect(await clocks('2024-03-02T09:01', clockIn)).toBe('ok')
  expect(await clocks('2024-03-02T17:59:30', clockOut)).toBe('ok')
  expect(await clocks('2024-03-03T10:00', clockIn)).toBe('ok')
  expect(await clocks('2024-03-03T18:00', clockOut)).toBe('ok')
  await clockAt('2024-03-04T00:00')
  await clockAt('2024-03-04T20:00')
  expect((await month(A, '2024-3'))[0]).toBe('4: 00, 3: 41, 2: 22, 1: 11')
  await clockAt('2024-03-04T20:01')
  expect(await month(A, '2024-03')).toEqual(['4: 44 kg, 3: 41, 2: 22, 1: 11', '1 1 2 0'])
  expect((await shop.call('/staff/info', { id: A })).staff.attendance).toBe('迟到1 早退1 旷工2')
})

test('changed rules hold from the next day; a correction replaces both sides', async () => {
  await clockAt('2024-03-05T08:00')
  await save({ morning_start: '10:00', clock_in: 1, late_time: '' })
  const B = await hire('B')
  expect(await clocks('2024-03-05T09:30', clockIn)).toBe('ok')
  expect(await month(B, '2024-3')).toEqual(['', '0 0 0 0'])
  expect(await clocks('2024-03-06T11:59', clockIn)).toBe('请拍摄本人在店自拍照')
  // Without a limit nobody is absent for being late.
  expect(await clocks('2024-03-06T11:59', clockIn, { photo: '/uploads/a.jpg' })).toBe('ok')
  await clockAt('2024-03-06T21:00')
  expect((await month(A, '2024-3'))[0]).toMatch(/^6: 24, 5: 24,/)
  expect((await month(B, '2024-3'))[0]).toBe('6: 44 kg')

  const { id } = (await shop.call('/staff/attendance', { staff_id: B, date: '2024-3' })).list[0]!
  const correct = (status_end: unknown, who: Pick<typeof shop, 'reply'> = shop) =>
    who.reply('/staff/attendance/dealStatus', { id, status_start: '1', status_end, remark: '补卡' })
  expect((await correct(4, await shop.stranger())).msg).toBe('数据不存在')
  expect((await correct('')).msg).toBe('请选择打卡状态')
  expect((await correct(4)).code).toBe(0)
  expect((await shop.call('/staff/attendance', { staff_id: B, date: '2024-3' })).list[0]).toMatchObject({
    status_start: 1,
    status_end: 4,
    kg: 0,
    remark: '补卡',
    admin: { name: '测试', is_admin: 1 },
  })
  // The phone read A's day before he had clocked in.
  const [latest] = (await shop.call('/staff/attendance', { staff_id: A, date: '2024-3' })).list
  await shop.call('/staff/attendance/dealStatus', { id: latest!.id, status_start: 0, status_end: 1, remark: '' })
  expect((await month(A, '2024-3'))[0]).toMatch(/^6: 21,/)
})

test('a leave makes its days, in halves, and those ahead wait for the rest of the day', async () => {
  const C = await hire('C')
  const D = await hire('D', 0)
  await clockAt('2024-03-10T08:00')
  const leave = (staff_id: Id, date_start: string, type_start: 1 | 2, date_end: string, type_end: 1 | 2) =>
    shop.reply('/staff/attendance/staffLeave', { staff_id, date_start, date_end, type_start, type_end, remark: '' })
  expect((await leave(C, '2024-03-08', 2, '2024-03-11', 1)).msg).toBe('请假成功')
  expect((await leave(D, '2024-03-10', 1, '2024-03-10', 1)).msg).toBe('请假成功')
  expect(await month(C, '2024-3')).toEqual(['11: 30, 10: 33, 9: 33, 8: 13', '0 0 0 2'])
  expect(await month(D, '2024-3')).toEqual(['10: 31', '0 0 0 0'])
  await scan(C)
  expect(await clocks('2024-03-11T10:00', clockIn, { photo: 'a' })).toBe('请假中，无需打卡')
  expect(await clocks('2024-03-11T18:00', clockOut, { photo: 'a' })).toBe('ok')
  expect((await month(C, '2024-3'))[0]).toMatch(/^11: 31, /)

  for (const [start, half, end, otherHalf, msg] of [
    ['2024-03-08', 1, '2024-03-10', 2, '结束时间不可小于当前时间'],
    ['2024-03-12', 1, '2024-03-11', 2, '结束时间不可小于开始时间'],
    ['2024-03-12', 2, '2024-03-12', 1, '请假时间不能少于半天'],
    ['', 1, '2024-03-12', 1, '请选择开始时间'],
    ['2024-03-12', 1, '2026-03-12', 1, '一次请假不能超过一年'],
  ] as const)
    expect((await leave(C, start, half, end, otherHalf)).msg).toBe(msg)
})

test('a night shift goes on into the next day, and whoever begins after midnight can come before it', async () => {
  await clockAt('2024-04-01T12:00')
  await save({ morning_start: '00:30', morning_end: '08:00', clock_in: 0 })
  await clockAt('2024-04-01T22:20')
  expect(await clocks('2024-04-01T22:29', clockIn)).toBe('上下班时间前后两小时内可打卡')
  expect(await clocks('2024-04-01T22:30', clockIn)).toBe('ok')
  await save({ morning_start: '20:00', morning_end: '04:00', morning_over_day: 1, clock_in: 0 })
  expect(await clocks('2024-04-03T20:00', clockIn)).toBe('ok')
  expect(await clocks('2024-04-04T04:00', clockOut)).toBe('ok')
  const C = (await shop.call('/staff/all')).all.find(({ openid }) => openid)!.id
  expect((await month(C, '2024-4'))[0]).toBe('4: 00, 3: 11, 2: 14, 1: 44 kg')
})

test('each of the two screens saves what is its own', async () => {
  const fines = await shop.operator('prizeSetting')
  await fines.call('/setting/post', { ...rules, late_penalty: '10', neglect_penalty: '0', morning_start: '07:00' })
  const { setting } = await shop.call('/setting', { key: 'attendance' })
  expect(setting).toMatchObject({ late_penalty: '10', neglect_penalty: '', morning_start: '20:00', shift: 0 })
  expect((await (await shop.operator('clockStaff')).reply('/setting/post', rules)).msg).toBe('您无此权限')
  expect((await (await shop.stranger()).call('/setting', { key: 'attendance' })).setting).toEqual([])
})

const day: AttendanceSetting = {
  shift: 0,
  clock_in: 0,
  enable: 2,
  morning_over_day: 0,
  middle_over_day: 0,
  evening_over_day: 0,
  morning_start: '09:00',
  morning_end: '18:00',
  middle_start: '',
  middle_end: '',
  evening_start: '',
  evening_end: '',
  sign_address: '',
  sign_longitude: '',
  sign_latitude: '',
  late_time: '',
  leave_time: '',
  late_penalty: '',
  leave_penalty: '',
  neglect_penalty: '',
}
// oxfmt-ignore
test.each([
  // shifts, morning,       evening,         middle,          what is wrong
  [0, '09:00-11:00',  '',              '',              ''],
  [0, '09:00-10:59',  '',              '',              '上下班时间不可低于2小时'],
  [0, '06:00-22:00',  '',              '',              ''],
  [0, '06:00-22:01',  '',              '',              '上下班时间不可超过16小时'],
  [0, '22:00-00:01+', '',              '',              ''],
  [0, '23:00-00:30+', '',              '',              '上下班时间不可低于2小时'],
  [0, '20:00-12:00+', '',              '',              ''],
  [0, '18:00-12:00+', '',              '',              '上下班时间不可超过16小时'],
  [0, '22:00-02:00',  '',              '',              '上下班时间不可低于2小时'],
  [1, '-',            '',              '',              '请选择早班上下班时间'],
  [1, '09:00-17:00',  '',              '',              '请选择晚班上下班时间'],
  [1, '09:00-10:00',  '17:00-22:00',   '',              '上下班时间不可低于2小时'],
  [1, '23:30-00:30+', '17:00-22:00',   '',              '早班上下班时间不可低于2小时'],
  [2, '09:00-17:00',  '17:00-18:00',   '12:00-13:00',   '晚班上下班时间不可低于2小时'],
  [2, '09:00-17:00',  '17:00-22:00',   '',              '请选择中班上下班时间'],
] as [0 | 1 | 2, string, string, string, string][])('%i: %s %s %s: %s', (shift, morning, evening, middle, fault) => {
  const times = { morning, evening, middle }
  const set = Object.fromEntries(
    Object.entries(times).flatMap(([name, time]) => {
      const [start = '', end = ''] = time.split('-')
      return [[`${name}_start`, start], [`${name}_end`, end.replace('+', '')], [`${name}_over_day`, end.endsWith('+') ? 1 : 0]]
    }),
  )
  expect(shiftFault({ ...day, shift, ...set })).toBe(fault)
})
