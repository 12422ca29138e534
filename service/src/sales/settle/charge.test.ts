import { eq, like } from 'drizzle-orm'
import { expect, test, vi } from 'vitest'
import { expirePoints } from '../../members/cards/expiry'
import { moveMember } from '../../members/ledger'
import { member_log, users } from '../../members/schema'
import { sandbox_message } from '../../platform/outside/schema'
import { testShop } from '../../platform/testing'
import { findCharge, spendCharge } from './charge'

const shop = await testShop()
const start = Date.now()
const hours = (count: number) => new Date(start + count * 3_600_000)
const wait = (count: number) => shop.setTime(hours(count).toISOString())
wait(0)

const providerSays = (id: number) => shop.service.outside.payment.status(id)
const customer = (id: number, status: string) => shop.sandbox(`charge/${id}`, { status })
const spend = (money: string, charge_id?: number) =>
  shop.inside(async shop => {
    const id = await findCharge(shop, { money, charge_id })
    await spendCharge(shop, id)
    return id
  })

test('a charge is polled until the customer has paid, and pays for one bill of its amount', async () => {
  const { id } = await shop.call('/payment/scanPay', { authCode: '1239', tradeAmt: 170 })
  expect(await shop.call('/payment/status', { id })).toEqual({ payment_status: 0 })
  await expect(spend('170.00')).rejects.toThrow('支付失败，请重新尝试')
  await customer(id, 'paid')
  expect(await shop.call('/payment/status', { id })).toEqual({ payment_status: 1 })

  const colleague = await shop.operator('consume')
  expect((await colleague.reply('/payment/status', { id })).msg).toBe('支付失败，请重新尝试')
  await expect(spend('169.99')).rejects.toThrow('支付失败')
  expect(await spend('170.00')).toBe(id)
  await expect(spend('170.00')).rejects.toThrow('支付失败')
  wait(48)
  await shop.followPayments()
  expect(await providerSays(id)).toBe('paid')
})

test('of two customers who paid the same, each pays his own bill', async () => {
  const scan = async () => (await shop.call('/payment/scanPay', { authCode: '1', tradeAmt: 66 })).id
  const [first, second] = [await scan(), await scan()]
  await expect(spend('66.00')).rejects.toThrow('支付失败')
  await expect(spend('65.99', second)).rejects.toThrow('支付失败')
  expect([await spend('66.00', second), await spend('66.00', first)]).toEqual([second, first])
})

test('a charge whose reply was lost is not made twice', async () => {
  const scan = (key: string) => shop.call('/payment/scanPay', { authCode: '1239', tradeAmt: '8.00' }, { 'request-key': key })
  const { id } = await scan('a')
  await customer(id, 'paid')
  expect(await scan('a')).toEqual({ id })
  expect(await shop.call('/payment/status', { id })).toEqual({ payment_status: 1 })
  expect((await scan('b')).id).not.toBe(id)
})

test('a refused charge, one of nothing, and one that the provider has returned are said at once', async () => {
  expect((await shop.reply('/payment/scanPay', { authCode: '1230', tradeAmt: '5.00' })).msg).toBe('支付失败，请重新尝试')
  expect((await shop.reply('/payment/scanPay', { authCode: '1231', tradeAmt: 0 })).msg).toBe('请输入正确的数值')
  const { id } = await shop.call('/payment/scanPay', { authCode: '9', tradeAmt: '5.00' })
  await shop.service.outside.payment.giveBack(id)
  expect((await shop.reply('/payment/status', { id })).msg).toContain('收款已取消')
})

test('what no phone waits for is ended, what no bill used is returned after a day', async () => {
  const { id: left } = await shop.call('/payment/scanPay', { authCode: '9', tradeAmt: '1.00' })
  const { id: polled } = await shop.call('/payment/scanPay', { authCode: '9', tradeAmt: '2.00' })
  const { id: unspent } = await shop.call('/payment/scanPay', { authCode: '1', tradeAmt: '3.00' })
  wait(48.01)
  await shop.call('/payment/status', { id: polled })
  await shop.followPayments()
  expect(await Promise.all([left, polled, unspent].map(providerSays))).toEqual(['returned', 'waiting', 'paid'])
  // Too late: the phone hears that it has been given up.
  expect((await shop.reply('/payment/status', { id: left })).msg).toContain('顾客如已付款会退回')

  wait(72.01)
  await shop.followPayments()
  expect(await providerSays(unspent)).toBe('returned')
  await expect(spend('3.00')).rejects.toThrow('支付失败')
})

test('who pays while the cashier is on the phone has paid, unless nobody comes back to it, as the others hear', async () => {
  await shop.call('/setJPushId', { jpush_id: 'till' })
  const scan = async () => (await shop.call('/payment/scanPay', { authCode: '9', tradeAmt: '6.00' })).id
  const charges = [await scan(), await scan()]
  for (const id of charges) await customer(id, 'paid')
  wait(72.03)
  await shop.followPayments()
  const told = () => shop.service.db.$count(sandbox_message, like(sandbox_message.text, '顾客扫码已付6.00元%'))
  await expect.poll(told).toBe(2)
  const [booked, left] = charges as [number, number]
  expect(await shop.call('/payment/status', { id: booked })).toEqual({ payment_status: 1 })
  wait(72.25)
  await shop.followPayments()
  // The cashier was asked for something that her bill lacked.
  await spend('6.00', booked)
  expect(await Promise.all(charges.map(providerSays))).toEqual(['paid', 'returned'])
  expect((await shop.reply('/payment/status', { id: left })).code).toBe(-1)
})

test('who paid at once goes unheard, too, when the phone that collects never asks', async () => {
  const scan = async () => (await shop.call('/payment/scanPay', { authCode: '1', tradeAmt: '6.50' })).id
  const [asked, left] = [await scan(), await scan()]
  await shop.call('/payment/status', { id: asked })
  wait(72.26)
  await shop.followPayments()
  const told = () => shop.service.db.$count(sandbox_message, like(sandbox_message.text, '顾客扫码已付6.50元%'))
  await expect.poll(told).toBe(1)
  wait(72.5)
  await shop.followPayments()
  expect(await Promise.all([asked, left].map(providerSays))).toEqual(['paid', 'returned'])
})

test('nobody is given up unasked, though the provider takes a minute to speak of another', async () => {
  const scan = async () => (await shop.call('/payment/scanPay', { authCode: '9', tradeAmt: '7.00' })).id
  const silent = await scan()
  wait(72.6)
  const paid = await scan()
  await customer(paid, 'paid')
  vi.spyOn(shop.service.outside.payment, 'status').mockImplementationOnce(async () => {
    wait(72.62)
    return 'waiting'
  })
  await shop.followPayments()
  await shop.followPayments()
  expect(await Promise.all([silent, paid].map(providerSays))).toEqual(['returned', 'paid'])
  expect(await shop.call('/payment/status', { id: paid })).toEqual({ payment_status: 1 })
})

test('who pays after his charge was given up gets his money back, though the provider fails with another', async () => {
  const { payment } = shop.service.outside
  const { id: other } = await shop.call('/payment/scanPay', { authCode: '9', tradeAmt: '4.00' })
  const provider = vi.spyOn(payment, 'charge').mockImplementationOnce(async (...sent) => {
    wait(73)
    vi.spyOn(payment, 'giveBack').mockRejectedValueOnce(new Error('no answer'))
    vi.spyOn(console, 'error').mockReturnValueOnce()
    await shop.followPayments()
    return payment.charge(...sent)
  })
  expect((await shop.reply('/payment/scanPay', { authCode: '1', tradeAmt: '5.00' })).msg).toBe('支付失败，请重新尝试')
  const late = provider.mock.calls[0]![0].id
  expect(await providerSays(late)).toBe('paid')
  await shop.followPayments()
  expect([await providerSays(other), await providerSays(late)]).toEqual(['returned', 'returned'])
})

test('a payment that comes after its refusal is booked if the phone asks again, and goes back otherwise', async () => {
  const { payment } = shop.service.outside
  /** The phone asks while the provider, slow today, has not heard of the charge. */
  const slowly = async (tradeAmt: number) => {
    const provider = vi.spyOn(payment, 'charge').mockImplementationOnce(async (...sent) => {
      expect((await shop.reply('/payment/status', { id: sent[0].id })).code).toBe(-1)
      return payment.charge(...sent)
    })
    const { id } = await shop.call('/payment/scanPay', { authCode: '1', tradeAmt })
    provider.mockRestore()
    return id
  }
  const booked = await slowly(71)
  expect(await shop.call('/payment/status', { id: booked })).toEqual({ payment_status: 1 })
  await spend('71.00', booked)
  const { id: late } = await shop.call('/payment/scanPay', { authCode: '1239', tradeAmt: 73 })
  await customer(late, 'refused')
  expect((await shop.reply('/payment/status', { id: late })).code).toBe(-1)
  await customer(late, 'paid')
  expect(await shop.call('/payment/status', { id: late })).toEqual({ payment_status: 1 })
  const left = await slowly(72)
  const { id: unheard } = await shop.call('/payment/scanPay', { authCode: '1239', tradeAmt: 74 })
  await customer(unheard, 'refused')
  expect((await shop.reply('/payment/status', { id: unheard })).code).toBe(-1)
  await customer(unheard, 'paid')
  wait(73.1)
  await shop.followPayments()
  expect(await Promise.all([booked, left, unheard].map(providerSays))).toEqual(['paid', 'returned', 'returned'])
})

test('points go when their time is over', async () => {
  const [member] = await shop.service.db.insert(users).values({ store_id: shop.store }).returning()
  const users_id = member!.id
  const earn = (value: number, expire_time?: Date) =>
    shop.inside(shop => moveMember(shop, { users_id, field: 'integral', value, expire_time, type_name: '消费' }))
  await earn(5)
  await earn(7, hours(72))
  await earn(9, hours(96))
  await expirePoints.run(shop.service)
  await expirePoints.run(shop.service)
  const [now] = await shop.service.db.select().from(users).where(eq(users.id, users_id))
  expect(now).toMatchObject({ integral: 14, total_integral: 21 })
  expect(await shop.service.db.select().from(member_log).where(eq(member_log.type_name, '积分过期'))).toHaveLength(1)
})
