import { minute } from '@velmora/contract/time'
import { eq } from 'drizzle-orm'
import { afterAll, expect, test, vi } from 'vitest'
import { z } from 'zod'
import { calls } from '../http/calls'
import { openHttp } from '../http/http'
import { id } from '../input'
import { refuse } from '../shop'
import { testShop } from '../testing'
import { inAppPayment, noticePayment } from './in-app'
import { payment, sandbox_charge } from './schema'

const shop = await testShop()
const { service } = shop

const delivered: number[] = []
const pay = inAppPayment('probe', async (_, source_id) => (source_id === 13 ? refuse('卖完了') : delivered.push(source_id)))

interface ProbeCalls {
  '/probe/pay': { sent: { id: number }; data: Record<string, unknown> }
}
const http = openHttp(
  service,
  calls<ProbeCalls>({
    '/probe/pay': {
      writes: true,
      input: z.object({ id }),
      steps: (steps, { id }) => pay(steps, { id, money: '9.90', provider: 'wechat', title: '试单' }),
    },
  }),
)
afterAll(() => http.close())

const order = async (source: number, key = String(Math.random())) =>
  (
    await http.inject({
      method: 'POST',
      url: '/api/probe/pay',
      payload: { id: source },
      headers: { apitoken: shop.token, 'request-key': key },
    })
  ).json()
const cashier = (address: string, status: string) => http.inject({ method: 'POST', url: address, payload: { status } })
const states = async () => (await service.db.select().from(payment).orderBy(payment.id)).map(({ state }) => state)

test('what is paid in an app is delivered once, however often and late the provider says so', async () => {
  const first = await order(1, 'a')
  expect(await order(1, 'a')).toEqual(first)
  expect(first.data).toMatchObject({ provider: 'wechat', amount: '9.90' })
  expect(delivered).toEqual([])

  // Given up on the phone, and paid from another one; then the first payment comes after all.
  const second = await order(1)
  await cashier(second.data.sandbox, 'paid')
  await noticePayment(service, eq(payment.id, 1002))
  expect(delivered).toEqual([1])
  expect((await order(1)).msg).toBe('该订单已支付')
  await cashier(first.data.sandbox, 'paid')
  expect(delivered).toEqual([1])
  await shop.followPayments()
  expect(await states()).toEqual(['returned', 'used'])
  expect((await service.db.select().from(sandbox_charge)).map(({ status }) => status).sort()).toEqual(['paid', 'returned'])
})

test('an order that was cut off before its provider heard of it can still be paid', async () => {
  const began = Date.now()
  vi.spyOn(service.outside.payment, 'order').mockRejectedValueOnce(new Error('cut off'))
  const log = vi.spyOn(console, 'error').mockReturnValue()
  await order(3, 'b')
  log.mockRestore()
  shop.setTime(new Date(began + minute).toISOString())
  await shop.followPayments()
  await cashier((await order(3, 'b')).data.sandbox, 'paid')
  expect(delivered).toEqual([1, 3])
})

test('a notice that never came is asked for, and what cannot be delivered is paid back', async () => {
  await order(2)
  await order(13)
  await service.db.update(sandbox_charge).set({ status: 'paid' }).where(eq(sandbox_charge.status, 'waiting'))
  shop.setTime('2100-01-01T00:02:00Z')
  await shop.followPayments()
  shop.setTime('2100-01-01T00:04:00Z')
  await shop.followPayments()
  expect(delivered).toEqual([1, 3, 2])
  expect(await states()).toEqual(['returned', 'used', 'used', 'used', 'returned'])
  // However late it was asked for, what was delivered stays paid.
  const charges = await service.db.select().from(sandbox_charge).orderBy(sandbox_charge.id)
  expect(charges.map(({ status }) => status)).toEqual(['returned', 'paid', 'paid', 'paid', 'returned'])
})

test('a store has so many unpaid orders at most, but its customers as many as they like', async () => {
  shop.setTime(new Date().toISOString())
  const unpaid = { store_id: shop.store, kind: 'probe', money: '1.00' }
  const rows = (admin_id: number) => Array.from({ length: 30 }, (_, n) => ({ ...unpaid, admin_id, source_id: 100 + n }))
  await service.db.insert(payment).values(rows(0))
  expect((await order(50)).code).toBe(0)
  await service.db.insert(payment).values(rows(shop.id))
  expect((await order(51)).msg).toBe('未付款的订单过多，请稍后再试')
})
