import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { product } from '../../items/schema'
import { runJobs } from '../../platform/schedule'
import { store } from '../../platform/schema'
import { testShop } from '../../platform/testing'
import { record_product, records } from '../../sales/schema'
import { remind } from './reminders'

const shop = await testShop()
const { db } = shop.service
shop.setTime('2026-05-10T10:00:00+08:00')

const add = async (member: object) => (await shop.call('/users/post', { id: '', name: '王芳', ...member })).users_id
const due = async (users_id: number) =>
  (await shop.call('/users/warning/list2', { users_id })).list.map(
    ({ type, warning_time }) => `${type} ${new Date(warning_time * 1000).toLocaleDateString('sv-SE')}`,
  )
const nextDay = async (date: string) => {
  shop.setTime(`${date}T00:10:00+08:00`)
  expect(await runJobs(shop.service, [remind])).toEqual(['reminders'])
}

test('dates are reminded of in time, once, and anew when they change', async () => {
  const id = await add({
    birthday: '1990-05-13',
    insure_expire: '2026-05-31',
    insure_remind: 20,
    cars: JSON.stringify([{ license: '浙A12345', jiaoqiangxian: '2026-06-09', shangyexian: '2026-06-10', nianjian: '2026-08-01' }]),
  })
  expect(await due(id)).toEqual(['10 2026-05-03', '3 2026-05-10', '8 2026-05-10'])
  await nextDay('2026-05-11')
  await nextDay('2026-05-12')
  expect(await due(id)).toEqual(['10 2026-05-03', '3 2026-05-10', '8 2026-05-10', '4 2026-05-11', '9 2026-05-11'])

  await shop.call('/users/post', { id, insure_expire: '2027-05-31' })
  const [inspection, ...others] = (await shop.call('/users/warning/list2', { users_id: id })).list
  expect(others.map(({ type, car }) => [type, car])).toEqual([
    [3, null],
    [8, { license: '浙A12345', end: '2026-06-09' }],
    [9, { license: '浙A12345', end: '2026-06-10' }],
  ])
  expect((await (await shop.stranger()).reply('/users/warning/clear', { id: inspection!.id })).code).toBe(-1)
  expect((await shop.reply('/users/warning/clear', { id: inspection!.id, remark: '已预约' })).msg).toBe('处理成功')
  await nextDay('2026-05-13')
  expect(await shop.call('/users/warning/count')).toEqual({ count: 3 })
  expect((await shop.call('/users/warning/list1', { status: 1 })).list).toMatchObject([
    { type: 10, count: 1, remark: '已预约', users: { id } },
  ])
  expect((await shop.call('/users/track/all', { users_id: id })).all).toMatchObject([{ content: '已预约' }])

  await shop.call('/users/warning/clearAll')
  await nextDay('2026-05-14')
  expect([await shop.call('/users/warning/count'), (await shop.call('/users/warning/list1', { status: 1 })).total]).toEqual([
    { count: 0 },
    0,
  ])
})

test('an inspection that is overdue is still named after another vehicle has come or gone', async () => {
  const id = await add({ cars: JSON.stringify([{ license: '浙A00001', nianjian: '2026-05-16' }]) })
  await nextDay('2026-05-18')
  await shop.call('/users/cars/form', { user_id: id, license: '浙A00002', nianjian: '2026-05-20' })
  expect(await due(id)).toEqual(['10 2026-02-15', '10 2026-02-19'])
  const [, second] = await shop.call('/users/cars', { user_id: id })
  await shop.call('/users/cars/delete', { id: second!.id })
  expect(await due(id)).toEqual(['10 2026-02-15'])
})

test('after a service comes a question how he is, and a reminder of the next unless he came himself', async () => {
  const item = (name: string, extra: object) =>
    db
      .insert(product)
      .values({ store_id: shop.store, uuid: name, type: 2, name, ...extra })
      .returning()
  const [facial] = await item('面部护理', { after_service: 3, nursing_cycle: 7 })
  const serve = async (users_id: number, date: string, refund = 0) => {
    const created_at = new Date(`${date}T15:00:00+08:00`)
    const [bill] = await db.insert(records).values({ store_id: shop.store, users_id, type: 2, refund, created_at }).returning()
    await db
      .insert(record_product)
      .values({ store_id: shop.store, record_id: bill!.id, product_id: facial!.id, name: '面部护理', created_at })
  }
  const [regular, rare, refunded] = [await add({}), await add({}), await add({})]
  await serve(regular, '2026-06-01')
  await serve(regular, '2026-06-06')
  await serve(rare, '2026-06-01')
  await serve(refunded, '2026-06-01', 1)
  await nextDay('2026-06-04')
  expect([await due(regular), await due(rare), await due(refunded)]).toEqual([['1 2026-06-04'], ['1 2026-06-04'], []])
  await nextDay('2026-06-08')
  expect([await due(regular), await due(rare)]).toEqual([['1 2026-06-04'], ['1 2026-06-04', '2 2026-06-08']])

  // One who belongs to another store is this one's matter while they share their members.
  const branch = await shop.branch()
  const { users_id } = await branch.call('/users/post', { name: '李娜' })
  const rows = async () => (await shop.call('/users/warning/list1')).list.filter(({ users }) => users.id === users_id).length
  await serve(users_id, '2026-06-08')
  await nextDay('2026-06-11')
  expect(await rows()).toBe(1)
  const { count } = await shop.call('/users/warning/count')
  await db.update(store).set({ users_switch: 0 }).where(eq(store.id, branch.store))
  expect([await rows(), await shop.call('/users/warning/count')]).toEqual([0, { count: count - 1 }])
})

test('a box set says itself how often its owner comes, while something is left of it', async () => {
  const [box] = await db.insert(product).values({ store_id: shop.store, uuid: '护理套盒', type: 1, name: '护理套盒' }).returning()
  const items = [{ product_id: box!.id, number: 2, number_type: 1 }]
  const { id: card_id } = await shop.call('/card/post', {
    type: 5,
    name: '护理套盒',
    price: '500',
    number: 2,
    nursing_cycle: 7,
    product: JSON.stringify(items),
  })
  const users_id = await add({})
  await shop.call('/users/card/post', { users_id, card_id, real_collect: '500' })
  const serve = async (date: string) => {
    shop.setTime(`${date}T15:00:00+08:00`)
    const [held] = (await shop.call('/users/card', { users_id })).list
    const users_product = JSON.stringify([{ id: held!.products[0]!.id, number: 1 }])
    await shop.call('/users/record/consume', { users_id, users_card_id: held!.id, users_product })
  }
  await serve('2026-06-20')
  await nextDay('2026-06-27')
  expect(await due(users_id)).toEqual(['2 2026-06-27'])
  await serve('2026-06-27')
  expect(await due(users_id)).toEqual([])
  await nextDay('2026-07-04')
  expect(await due(users_id)).toEqual([])
})

test('whoever comes again is not asked to come, nor anybody about a service that was taken back', async () => {
  const bath = { store_id: shop.store, uuid: '洗澡', type: 2, name: '洗澡', price: '68', after_service: 3, nursing_cycle: 14 } as const
  const [item] = await db.insert(product).values(bath).returning()
  const users_id = await add({})
  const serve = async (date: string) => {
    shop.setTime(`${date}T15:00:00+08:00`)
    return shop.call('/users/record/consume/all', { users_id, products: JSON.stringify([{ id: item!.id, number: 1 }]) })
  }
  await serve('2026-08-01')
  await nextDay('2026-08-04')
  await nextDay('2026-08-15')
  expect(await due(users_id)).toEqual(['1 2026-08-04', '2 2026-08-15'])
  const again = await serve('2026-08-15')
  expect(await due(users_id)).toEqual(['1 2026-08-04'])
  await nextDay('2026-08-18')
  expect(await due(users_id)).toEqual(['1 2026-08-04', '1 2026-08-18'])
  await shop.call('/log/refund', { id: again.id })
  expect(await due(users_id)).toEqual(['1 2026-08-04'])
  await nextDay('2026-08-19')
  expect(await due(users_id)).toEqual(['1 2026-08-04', '2 2026-08-15'])
})

test('each vehicle of a company is called for its own services', async () => {
  const wax = { store_id: shop.store, uuid: '打蜡', type: 2, name: '打蜡', price: '180', nursing_cycle: 14 } as const
  const [item] = await db.insert(product).values(wax).returning()
  const users_id = await add({ cars: JSON.stringify([{ license: '沪A00001' }, { license: '沪A00002' }]) })
  const serve = (date: string, car_number: string) => {
    shop.setTime(`${date}T15:00:00+08:00`)
    return shop.call('/users/record/consume/all', { users_id, car_number, products: JSON.stringify([{ id: item!.id, number: 1 }]) })
  }
  const called = async () => (await shop.call('/users/warning/list2', { users_id })).list.map(({ car }) => car?.license)
  await serve('2026-09-01', '沪A00001')
  await serve('2026-09-01', '沪A00002')
  await serve('2026-09-10', '沪A00002')
  await nextDay('2026-09-15')
  expect(await called()).toEqual(['沪A00001'])
  await serve('2026-09-16', '沪A00002')
  expect(await called()).toEqual(['沪A00001'])
  await serve('2026-09-17', '沪A00001')
  expect(await called()).toEqual([])
})
