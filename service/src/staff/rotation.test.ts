import { expect, test } from 'vitest'
import { saveSetting } from '../platform/settings'
import { testShop } from '../platform/testing'
import { rotateShifts } from './rotation'

test('early and late change places once for each day that was due, also after the service was down', async () => {
  const shop = await testShop()
  await shop.call('/job/post', { name: '前台' })
  const job_id = (await shop.call('/job')).list[0]!.id
  for (const work_type of [1, 2, 3]) await shop.call('/staff/post', { name: '许念', mobile: '1', job_id, is_attendance: 1, work_type })
  const shifts = (shift: number) => shop.inside(at => saveSetting(at, 'attendance', { shift }))
  const turnsOn = async (day: string) => {
    shop.setTime(`${day} 00:00:20`)
    await rotateShifts.run(shop.service)
    return (await shop.call('/staff/all')).all.map(({ work_type }) => work_type).join('')
  }
  const plan = { start_time: '2027-01-03', cycle: 7, status: 1 }

  shop.setTime('2027-01-01 10:00')
  await shifts(1)
  expect((await shop.reply('/staff/setWorkDateRotation', { ...plan, cycle: 0 })).msg).toBe('请输入倒班间隔')
  await shop.call('/staff/setWorkDateRotation', plan)
  expect([await turnsOn('2027-01-03'), await turnsOn('2027-01-09')]).toEqual(['123', '123'])
  // The first change, again on the same day, two missed ones, and three.
  expect([await turnsOn('2027-01-10'), await turnsOn('2027-01-10'), await turnsOn('2027-01-25'), await turnsOn('2027-02-15')]).toEqual([
    '321',
    '321',
    '321',
    '123',
  ])

  await shifts(2)
  expect(await turnsOn('2027-02-21')).toBe('123')
  await shifts(1)
  expect([await turnsOn('2027-02-22'), await turnsOn('2027-02-28')]).toEqual(['123', '321'])
  await shop.call('/staff/setWorkDateRotation', { ...plan, status: 0 })
  expect(await turnsOn('2027-03-07')).toBe('321')
})
