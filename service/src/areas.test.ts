import { expect, test } from 'vitest'
import { ZodObject } from 'zod'
import { handlers } from './areas'
import { testShop } from './platform/testing'

const all = Object.entries(handlers)

test('whoever changes something needs a right, or the call says why not', () => {
  expect(
    all.flatMap(([path, { writes, right, admin, open, anybody }]) => (writes && !right && !admin && !open && !anybody ? path : [])),
  ).toEqual([])
})

test('what was paid by scan for a bill that had been booked before goes back', () => {
  const paying = all.filter(([, { input }]) => input instanceof ZodObject && 'payment_method' in input.shape)
  expect(paying.length).toBeGreaterThan(5)
  expect(paying.flatMap(([path, { whenRefused }]) => (whenRefused ? [] : path))).toEqual([])
})

test('odd input is refused or passed over, and is no fault of the service', async () => {
  const shop = await testShop()
  await shop.call('/job/post', { name: '美容师' })
  const job_id = (await shop.call('/job')).list[0]!.id
  await shop.call('/staff/post', { name: 'A', mobile: '1', job_id })
  const staff_id = (await shop.call('/staff/all')).all[0]!.id
  const nested = await shop.http.inject({
    method: 'POST',
    url: '/api/users/record/enough',
    payload: `{"users_id":1,"consumption_amount":${'['.repeat(20_000)}${']'.repeat(20_000)}}`,
    headers: { apitoken: shop.token, storeid: String(shop.store), 'content-type': 'application/json' },
  })
  const codes = [
    await shop.reply('/users/suggestion', { status: 1.5 }),
    await shop.reply('/users', { consume: 1e21 }),
    await shop.reply('/users', { consume: '999999999', birthday: '9' }),
    await shop.reply('/users', { birthday: 'constructor' }),
    nested.json(),
    await shop.reply('/levelSet/save', { name: 'A', users_ids: '1,9999999999999999999999' }),
    await shop.reply('/staff/post', { id: staff_id }),
    await shop.reply('/job/post', { id: job_id }),
    await shop.reply('/room/handcard/list', { hand_card_id: '3号' }),
  ].map(({ code }) => code)
  expect(codes).toEqual([-1, -1, 0, -1, -1, -1, 0, 0, -1])
})
