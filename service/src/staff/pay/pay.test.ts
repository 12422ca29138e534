import { AchievementType, type CommissionScene } from '@velmora/contract/codes'
import type { Id } from '@velmora/contract/wire'
import { eq, gt, inArray } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { idsOf } from '../../platform/database/rows'
import { records } from '../../sales/schema'
import { exampleShop } from '../../sales/testing'
import { attendance, commission, staff, staff_month } from '../schema'

const { shop, db, S, G, A } = await exampleShop()
const store_id = shop.store
shop.setTime('2024-03-20T12:00:00+08:00')

/** A bill with which A earned something. */
async function earn(
  scene: CommissionScene,
  money: string,
  created: string,
  overrides: Partial<typeof records.$inferInsert> = {},
): Promise<Id> {
  const created_at = new Date(`${created}+08:00`)
  const [record] = await db
    .insert(records)
    .values({ store_id, type: 5, money: '300.00', real_collect: '280.00', created_at, ...overrides })
    .returning()
  const product_id = scene === 5 ? G : scene === 3 || scene === 7 ? null : S
  const row = {
    store_id,
    record_id: record!.id,
    staff_id: A,
    product_id,
    scene,
    achievement_type: AchievementType.money,
    number: '2',
    money,
    achievement: '100.00',
    created_at,
  }
  await db.insert(commission).values(row)
  return record!.id
}

const sheet = async (month: string) => (await shop.call('/staff/month/get', { staff_id: A, month })).data

test('commissions of a month, by kind, without refunded bills, wherever he served', async () => {
  const branch = await shop.branch()
  await earn(6, '10.00', '2024-03-01T00:00')
  const boxed = await earn(2, '5.00', '2024-03-31T23:59:59', { store_id: branch.store })
  await db.update(commission).set({ product_id: null }).where(eq(commission.record_id, boxed))
  await earn(5, '7.00', '2024-03-02T10:00')
  await earn(7, '3.00', '2024-03-03T10:00')
  await earn(3, '20.00', '2024-03-04T10:00', { type: 1, open_type: 1, card: { name: '十次卡' } as never })
  await earn(6, '99.00', '2024-03-05T10:00', { refund: 1 })
  await earn(6, '99.00', '2024-04-01T00:00')
  const march = await shop.call('/staff/commission', { staff_id: A, date: '2024-3', page: 1, limit: 2 })
  const sums = Object.fromEntries((['card', 'service', 'goods', 'all', 'count'] as const).map(kind => [kind, march[kind][0]!.money]))
  expect(sums).toEqual({ card: '20.00', service: '15.00', goods: '7.00', all: '3.00', count: '45.00' })
  expect(march.count[0]!.achievement).toBe('500.00')
  expect([march.total, march.list.length]).toEqual([5, 2])
  expect(march.list[0]!.product.name).toBe('套盒服务')
  expect(march.list[1]).toMatchObject({
    scene: 3,
    money: '20.00',
    data: { content: '办卡 十次卡', money: '280.00' },
    record: { type: 1, money: '300.00' },
  })
  expect((await shop.call('/staff/commission', { staff_id: A, date: '2024-03', page: 2, limit: 2 })).list[0]).toMatchObject({
    scene: 7,
    product: { name: '' },
    uproduct: { use_number: 2 },
  })
})

test('a reward or penalty is an amount with a kind; its last day belongs to a range', async () => {
  const add = (sent: object) => shop.reply('/staff/prize/post', { staff_id: A, remark: '', ...sent })
  expect((await add({ status: '', money: '5' })).msg).toBe('请选择类型！')
  for (const money of ['-5', '五', '1e3', '1.234']) expect((await add({ status: '1', money })).msg).toBe('请输入正确的数值')
  expect((await add({ status: '1', money: '80.5' })).msg).toBe('新增成功')
  await add({ status: '2', money: '30' })
  await add({ status: '2', money: '' })
  const range = (start_time: string, end_time: string) => ({ staff_id: A, start_time, end_time })
  expect(await shop.call('/staff/prize/getTotal', range('2024-03-20', '2024-03-20'))).toEqual({ prize: '80.50', penalty: '30.00' })
  expect(await shop.call('/staff/prize/getTotal', range('2024-03-21', ''))).toEqual({ prize: '0.00', penalty: '0.00' })
  const { data, total } = await shop.call('/staff/prize', { ...range('', ''), limit: 2 })
  expect([total, data.map(({ money }) => money)]).toEqual([3, ['0.00', '30.00']])
  expect(data[0]!.admin).toEqual({ name: '测试', is_admin: 1 })
})

test('a month is reckoned from what happened, saved once, and stays as it was saved', async () => {
  await db.update(staff).set({ salary: '3000' }).where(eq(staff.id, A))
  await shop.call('/setting/post', { key: 'attendance', late_penalty: '10', leave_penalty: '5', neglect_penalty: '100' })
  const days = [
    [2, 2],
    [2, 1],
    [4, 4],
    [1, 4],
    [3, 3],
  ] as const
  await db
    .insert(attendance)
    .values(
      days.map(([status_start, status_end], place) => ({ store_id, staff_id: A, day: `2024-03-0${place + 1}`, status_start, status_end })),
    )
  // 2 x 10 + 5 + 2 x 100, and 30 of penalties
  expect(await sheet('2024-3')).toMatchObject({
    month: '2024-03',
    salary: '3000.00',
    selling_cards: '20.00',
    service: '15.00',
    commodity: '7.00',
    all: '3.00',
    all_zd: '3.00',
    prize1: '80.50',
    fine: '255.00',
    prize2: '255.00',
    total: '2870.50',
    settled: '',
    other_add: '',
    other_reduce: '',
    remark: '',
  })

  const save = (extra: object) =>
    shop.reply('/staff/month/post', { staff_id: A, month: '2024-3', other_add: '', other_reduce: '', remark: '', ...extra })
  expect((await save({ other_add: 'x' })).msg).toBe('请输入正确的数值')
  // What a phone says of the other figures is not heard.
  expect((await save({ other_add: '100', other_reduce: '30', remark: '房补', total: '9', salary: '9' })).msg).toBe('核算成功')
  expect(await sheet('2024-4')).toMatchObject({ other_add: '', other_reduce: '', remark: '' })
  await save({ month: '2024-4' })
  const taken = await db.update(records).set({ refund: 1 }).where(eq(records.refund, 0)).returning()
  // He was paid for bills of both months that have been taken back: the next sheet makes up for it, once, and the shop may have it otherwise. A month forgotten until then pays no more.
  expect(await sheet('2024-7')).toMatchObject({ other_add: '', other_reduce: '144.00', remark: expect.stringContaining('扣回') })
  await save({ month: '2024-7', other_reduce: '100' })
  expect(await sheet('2024-7')).toMatchObject({ other_reduce: '100.00', remark: '' })
  expect((await sheet('2024-6')).other_reduce).toBe('')
  // What changes later is not lost when that month is saved once more.
  await db
    .update(records)
    .set({ refund: 0 })
    .where(inArray(records.id, idsOf(taken)))
  await save({ month: '2024-7' })
  expect(await sheet('2024-6')).toMatchObject({ other_add: '144.00', other_reduce: '', remark: expect.stringContaining('补发') })
  await db.update(records).set({ refund: 1 })
  await db.delete(staff_month).where(gt(staff_month.month, '2024-03'))
  const saved = {
    salary: '3000.00',
    service: '15.00',
    prize_add: '80.50',
    prize_reduce: '255.00',
    other_add: '100.00',
    remark: '房补',
    total: '2940.50',
    admin: { name: '测试', is_admin: 1 },
  }
  expect((await shop.call('/staff/month/getInfo', { staff_id: A, month: '2024-03' })).data).toMatchObject(saved)

  expect(await sheet('2024-03')).toMatchObject({
    total: '2825.50',
    settled: '2940.50',
    other_add: '100.00',
    other_reduce: '30.00',
    remark: '房补',
  })
  await save({})
  await save({ month: '2024-02' })
  expect((await shop.call('/staff/month/getInfo', { staff_id: A, month: '2024-03' })).data.total).toBe('2825.50')
  const { list, total } = await shop.call('/staff/month', { staff_id: A, page: 2, limit: 1 })
  expect([total, list[0]!.month]).toEqual([2, '2024-02'])
})

test('whoever may see one of these may not see the others, and no store sees another', async () => {
  const month = { staff_id: A, month: '2024-03' }
  const seer = await shop.operator('seeSalary')
  expect((await seer.reply('/staff/month/getInfo', month)).code).toBe(0)
  for (const path of ['/staff/month/get', '/staff/prize', '/staff/commission', '/staff/attendance'] as const)
    expect((await seer.reply(path, month)).msg).toBe('您无此权限')
  const stranger = await shop.stranger()
  for (const path of ['/staff/month/get', '/staff/month/getInfo', '/staff/prize', '/staff/commission', '/staff/attendance'] as const)
    expect((await stranger.reply(path, { ...month, date: '2024-03' })).msg).toBe('数据不存在')
  expect((await stranger.reply('/staff/prize/post', { staff_id: A, status: 2, money: '9', remark: '' })).msg).toBe('数据不存在')
})
