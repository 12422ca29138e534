// When the demo shop's staff work, who was late, and what each month brought them.
import { minute } from '@velmora/contract/time'
import { dateText } from '../../platform/dates'
import { attendanceRules } from '../../staff/attendance/rules'
import { judge, minutesEarly, minutesLate, shiftOn } from '../../staff/attendance/shift'
import { attendance, staff_prize } from '../../staff/schema'
import { daysAgo, demoDays } from '../calendar'
import type { DemoCall, DemoInside } from '../calls'
import { dice } from '../dice'

const shifts = { morning_start: '09:30', morning_end: '18:00', evening_start: '12:30', evening_end: '21:00' }
const place = { sign_address: '悦容美容养生馆', sign_longitude: '120.155070', sign_latitude: '30.274085' }
const fines = { late_penalty: 20, leave_penalty: 20, neglect_penalty: 200 }

/** Whose, of which kind, how much, why, and how many days ago. */
const prizes: [string, 1 | 2, string, string, number][] = [
  ['苏晴', 1, '200.00', '月度服务之星', 33],
  ['苏晴', 1, '100.00', '客户致谢', 3],
  ['苏晴', 2, '20.00', '护理间未及时整理', 12],
  ['陆子昂', 1, '300.00', '办卡业绩第一', 31],
  ['程蕾', 1, '100.00', '收银零差错', 2],
]

export async function fillWork(call: DemoCall, inside: DemoInside) {
  await call('/setting/post', { key: 'attendance', shift: 1, late_time: 120, leave_time: 120, ...shifts, ...place, ...fines })
  const { all: people } = await call('/staff/all')
  for (const [i, { id }] of people.entries()) await call('/staff/post', { id, is_attendance: 1, work_type: i % 2 ? 3 : 1 })

  const { chance, upTo } = dice(16)
  const months = await inside(async shop => {
    const { tx, store: store_id } = shop
    const now = shop.now()
    const rules = await attendanceRules(shop)
    const rows = people.flatMap(({ id: staff_id }, i) =>
      Array.from({ length: demoDays + 1 }, (_, ago) => {
        const date = daysAgo(now, ago)
        const day = dateText(date)
        const { start_at, end_at } = shiftOn(day, rules, i % 2 ? 3 : 1)!
        const workday = { store_id, staff_id, day, start_at, end_at, rules }
        const late = chance(0.04)
        const came = new Date(start_at.getTime() + (late ? 5 + upTo(20) : -2 - upTo(18)) * minute)
        const went = new Date(end_at.getTime() + (chance(0.02) ? -15 : 1 + upTo(25)) * minute)
        // Everybody has a day off each week.
        if (date.getDay() === 1 + (i % 4)) return { ...workday, status_start: 3, status_end: 3, remark: '轮休' } as const
        return {
          ...workday,
          ...(came <= now
            ? { work_start: came, status_start: judge(minutesLate(came, start_at), rules.late_time) }
            : { status_start: 0 as const }),
          ...(went <= now
            ? { work_end: went, status_end: judge(minutesEarly(went, end_at), rules.leave_time) }
            : { status_end: 0 as const }),
        }
      }),
    )
    await tx.insert(attendance).values(rows)
    await tx.insert(staff_prize).values(
      prizes.map(([name, status, money, remark, ago]) => {
        const staff_id = people.find(person => person.name === name)!.id
        return { store_id, staff_id, status, money, remark, created_at: daysAgo(now, ago, 600) }
      }),
    )
    return [1, 2].map(ago => dateText(new Date(now.getFullYear(), now.getMonth() - ago, 1)).slice(0, 7))
  })
  for (const month of months)
    for (const { id: staff_id } of people) await call('/staff/month/post', { staff_id, month, other_add: 200, remark: '餐补' })
}
