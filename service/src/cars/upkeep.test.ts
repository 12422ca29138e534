import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { users } from '../members/schema'
import { sendMessages } from '../messaging/outgoing'
import { testShop } from '../platform/testing'
import { remindUpkeep } from './upkeep'

const shop = await testShop()
shop.setTime('2026-05-01T10:00:00+08:00')
const { users_id } = await shop.call('/users/post', { id: '', name: '车主', car_number: '浙A11111', car_numbers: '浙A22222,浙A33333' })
await shop.service.db.update(users).set({ openid: 'wx1' }).where(eq(users.id, users_id))

const receive = (car_number: string, next_upkeep_time = '', send_upkeep_notify: 0 | 1 = 1) =>
  shop.call('/car/create', { user_id: users_id, car_number, next_upkeep_time, send_upkeep_notify })
const reminded = async () =>
  (await shop.call('/users/warning/list2', { users_id })).list.map(({ type, car }) => [type, car?.license, car?.end])

test('a car that is due is named once to the store and to the customer, late too, unless it has come again or is sold', async () => {
  await receive('浙A11111', '2026-05-31 ')
  await receive('浙A11111', '', 0)
  await receive('浙A22222', '2026-05-31 ')
  await receive('浙A22222')
  await receive('浙A33333', '2026-05-31 ')
  await receive('', '2026-05-20', 0)
  const sold = (await shop.call('/users/cars', { user_id: users_id })).find(({ license }) => license === '浙A33333')!
  await shop.call('/users/cars/delete', { id: sold.id })

  shop.setTime('2026-05-30T10:00:00+08:00')
  await remindUpkeep.run(shop.service)
  expect(await reminded()).toEqual([])
  for (const day of ['2026-06-03', '2026-06-04']) {
    shop.setTime(`${day}T10:00:00+08:00`)
    await remindUpkeep.run(shop.service)
    await sendMessages.run(shop.service)
  }
  expect(await reminded()).toEqual([[6, '浙A11111', '2026-05-31']])
  const { list } = await shop.sandbox<{ list: { to: string; text: string }[] }>('messages')
  expect(list).toMatchObject([{ to: 'wx1', text: expect.stringContaining('浙A11111该做保养了') }])
})

test('whoever has come for his maintenance is not called for it, and still is after a mere repair', async () => {
  const open = async () => (await reminded()).filter(([, plate]) => plate === '浙A11111').length
  for (const [next, left] of [
    ['', 1],
    ['2026-07-04', 0],
  ] as const) {
    const { id } = await receive('浙A11111', next)
    await shop.call('/car/create', { id, custom: JSON.stringify([{ name: '保养', price: '100' }]) })
    await shop.call('/car/complete', { id })
    await shop.call('/car/payment', { id, payment_method: JSON.stringify([{ id: 4, money: '100.00' }]), due: '100.00' })
    expect(await open()).toBe(left)
  }
})
