// Who works in the demo shop.
import { menuTree } from '@velmora/contract/rights'
import { inArray } from 'drizzle-orm'
import { admin } from '../../platform/schema'
import { staff } from '../../staff/schema'
import type { DemoCall, DemoInside } from '../calls'

/** Name, woman (2) or man (1), phone, birthday, with the shop since, base pay, what customers read. */
const people: Record<string, [string, 1 | 2, string, string, string, number, string][]> = {
  美容师: [
    ['苏晴', 2, '13957100121', '1992-04-18', '2021-03-01', 4500, '从业十年，擅长敏感肌修护与抗衰管理。'],
    ['何雨桐', 2, '13957100136', '1996-09-02', '2022-06-15', 4000, '精油芳疗师，手法轻柔，尤擅肩颈舒缓。'],
    ['方小满', 2, '13957100158', '1999-05-21', '2024-02-19', 3600, '美甲美睫师，喜欢清透自然的款式。'],
    ['谢文静', 2, '13957100174', '2001-11-30', '2025-07-07', 3200, '专注基础护理，细心耐心。'],
  ],
  发型师: [
    ['陆子昂', 1, '13957100189', '1990-01-12', '2021-03-01', 5000, '造型总监，擅长短发与脸型修饰。'],
    ['高远', 1, '13957100203', '1995-08-08', '2023-04-10', 4200, '染烫技师，熟悉各类发质养护。'],
  ],
  前台: [
    ['程蕾', 2, '13957100217', '1998-02-14', '2022-09-01', 4800, ''],
    ['许念', 2, '13957100230', '2002-07-25', '2025-03-03', 4200, ''],
  ],
}

/** Those at the front desk take money, look after members and make appointments. Nobody can sign in before he has a password. */
const operators = { 程蕾: 'chenglei', 许念: 'xunian' }
const menus = [
  ...menuTree.filter(({ name }) => name === '收银' || name === '预约').flatMap(group => group.children!.map(({ id }) => String(id))),
  '201',
  '202',
  '208',
  '209',
]

export async function fillStaff(call: DemoCall, inside: DemoInside) {
  for (const name of Object.keys(people)) await call('/job/post', { name })
  const { list: jobs } = await call('/job')
  let number = 1
  for (const job of jobs) {
    for (const [name, gender, mobile, birthday, entry_time, salary, synopsis] of people[job.name]!) {
      const job_number = String(number++).padStart(3, '0')
      await call('/staff/post', { name, gender, mobile, birthday, entry_time, salary, synopsis, job_id: job.id, job_number })
    }
  }
  await inside(async ({ tx, store: store_id }) => {
    const people = await tx
      .select({ staff_id: staff.id, name: staff.name, mobile: staff.mobile })
      .from(staff)
      .where(inArray(staff.name, Object.keys(operators)))
    await tx
      .insert(admin)
      .values(people.map(one => ({ ...one, store_id, username: operators[one.name as keyof typeof operators], password_hash: '', menus })))
  })
}
