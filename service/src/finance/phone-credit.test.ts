import { expect, test } from 'vitest'
import { sandbox_charge } from '../platform/outside/schema'
import { testShop } from '../platform/testing'
import { outsiders } from './testing'

const shop = await testShop()
const decide = outsiders(shop)
const order = (sent: object = {}) =>
  shop.reply('/charge/form', { app: 1, mobile: '13912345678', pay_method: 'wechat', money: '100.00', ...sent })
const states = async () => (await shop.call('/charge/list')).list.map(({ status, refund }) => [status, refund])
const pay = async (status: string, sent?: object) => {
  const { res } = (await order(sent)).data as { res: { sandbox: string; amount: string } }
  await shop.http.inject({ method: 'POST', url: res.sandbox, payload: { status } })
  return res.amount
}

test('the service knows its prices, and a number that can be topped up', async () => {
  const [first] = await shop.call('/charge/config')
  expect(Number(first!.pay_price)).toBeLessThan(Number(first!.price))
  for (const [sent, msg] of [
    [{ mobile: '' }, '手机号不正确'],
    [{ mobile: '1391234567' }, '手机号不正确'],
    [{ mobile: '11012345678' }, '手机号不正确'],
    [{ money: '1.00' }, '请选择充值金额'],
  ] as const)
    expect((await order(sent)).msg).toBe(msg)
})

test('an order counts once it has been paid, and what does not arrive is paid back', async () => {
  await order()
  await pay('refused')
  expect(await states()).toEqual([])
  expect(await shop.call('/charge/history')).toEqual([])

  expect(await pay('paid')).toBe('96.00')
  expect(await states()).toEqual([['wait', 0]])
  await decide('话费充值', 'approved')
  await pay('paid', { mobile: '13800000000', pay_method: 'alipay' })
  await decide('话费充值', 'refused', '空号')
  expect(await states()).toEqual([
    ['returned', 1],
    ['success', 0],
  ])
  expect(await shop.call('/charge/history')).toEqual([{ mobile: '13800000000' }, { mobile: '13912345678' }])
  await shop.followPayments()
  const charges = (await shop.service.db.select().from(sandbox_charge)).map(({ status }) => status)
  expect(charges.toSorted()).toEqual(['paid', 'refused', 'returned', 'waiting'])
})
