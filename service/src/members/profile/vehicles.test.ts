import { jsonText } from '@velmora/contract/wire'
import { expect, test } from 'vitest'
import { testShop } from '../../platform/testing'

const shop = await testShop()
shop.setTime('2026-05-10T10:00:00+08:00')

const add = async (member: object) => (await shop.call('/users/post', { id: '', ...member })).users_id
const platesOf = async (id: number) => {
  const { user } = await shop.call('/users/info', { id })
  return [user.car_number, user.car_numbers]
}
const carsOf = (user_id: number) => shop.call('/users/cars', { user_id })
const found = async (name: string) => (await shop.call('/users', { name, is_plate: 1, for_consume: 1 })).list.map(({ name }) => name)

test('each plate of a member is a vehicle; what is corrected there is corrected everywhere', async () => {
  const id = await add({ name: '车主', car_number: '京A00001', car_numbers: '京B22222,' })
  await add({ name: '别人', car_number: '京A00001D' })
  const [main] = await carsOf(id)
  const { car, field } = await shop.call('/users/cars/detail', { id: main!.id })
  expect([car.license, field]).toEqual(['京A00001', []])
  expect(await found('京a00001')).toEqual(['车主'])

  const whole = { ...car, vin: 'LSV1', images: jsonText(['/a.png']), field: jsonText([]), nianjian: '2026-06-01' }
  await shop.call('/users/cars/form', { ...whole, license: '京A00007' })
  expect(await platesOf(id)).toEqual(['京A00007', '京A00007,京B22222'])
  expect([await found('京A00001'), await found('京A00007')]).toEqual([[], ['车主']])
  expect((await shop.call('/users/warning/list2', { users_id: id })).list).toMatchObject([{ type: 10, car: { license: '京A00007' } }])

  // Typed over in the member's own form, it still is the same vehicle; one that is left out there is gone.
  await shop.call('/users/post', { id, car_number: '京A00008', car_numbers: '京C33333' })
  expect(await carsOf(id)).toMatchObject([
    { license: '京A00008', vin: 'LSV1', images: ['/a.png'] },
    { license: '京C33333', vin: '' },
  ])

  expect((await shop.reply('/users/cars/form', { user_id: id, license: '京A00008' })).msg).toBe('该会员已有此车牌')
  expect((await shop.reply('/users/cars/form', { user_id: id, license: ' ' })).msg).toBe('请填写车牌')
  await shop.call('/users/cars/delete', { id: main!.id })
  expect(await platesOf(id)).toEqual(['', '京C33333'])
  expect((await shop.call('/users/warning/list2', { users_id: id })).list).toEqual([])
})

test('whoever scans plates adds vehicles; those that are there belong to whoever edits members', async () => {
  const id = await add({ name: '王芳', cars: jsonText([{ license: '浙A11111', model: '途观' }]) })
  const [car] = await carsOf(id)
  const scans = await shop.operator('scanCarLicense')
  await scans.call('/users/post', { id, cars: jsonText([{ license: '浙A22222' }]) })
  await scans.call('/users/cars/form', { user_id: id, license: '浙A33333', model: '高尔夫' })
  expect((await platesOf(id))[1]).toBe('浙A11111,浙A22222,浙A33333')

  const refused = [
    scans.reply('/users/post', { id, cars: jsonText([{ license: '浙A11111', model: '' }]) }),
    scans.reply('/users/post', { id, car_numbers: '浙A11111' }),
    scans.reply('/users/cars/form', { id: car!.id, user_id: id, license: '浙A44444' }),
    scans.reply('/users/cars/delete', { id: car!.id }),
    (await shop.operator('consume')).reply('/users/post', { id, cars: jsonText([{ license: '浙A44444' }]) }),
  ]
  for (const { msg } of await Promise.all(refused)) expect(msg).toBe('您无此权限')
  const stranger = await shop.stranger()
  for (const path of ['/users/cars/detail', '/users/cars/delete'] as const)
    expect((await stranger.reply(path, { id: car!.id })).msg).toBe('数据不存在')
  expect((await stranger.reply('/users/cars/form', { id: car!.id, user_id: id, license: '浙A44444' })).msg).toBe('数据不存在')
})
