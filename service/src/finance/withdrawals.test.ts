import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { invite } from '../home/schema'
import { followReviews } from '../platform/outside/reviews'
import { testShop } from '../platform/testing'
import { audit } from '../sales/settle/audit'
import { bookOnline, followOnline, OnlineStatus, payeeOf } from './online-ledger'
import { voidOnline } from './online-returns'
import { merchant_account, online_ledger } from './schema'
import { outsiders } from './testing'

const shop = await testShop()
shop.setTime('2027-01-10T10:00:00')
const decide = outsiders(shop)
const card = { bank_name: '王芳', bank_code: '0102', bank: '杭州武林支行', bank_number: '6222021202012345678' }
const [wechat, bank] = [1, 2]

const totals = () => shop.call('/store/money/log/total')
const draw = async (type: number, money: string) => (await shop.reply('/draw', { type, money })).msg
let orders = 0
const paid = (value: string, overrides: Partial<Parameters<typeof bookOnline>[1]> = {}) =>
  shop.inside(async shop => {
    const source_id = ++orders
    await bookOnline(shop, { source: 'booking', source_id, value, payee: 0, ...overrides })
    return source_id
  })

const collect = async (money: string) => {
  const { id: charge_id } = await shop.call('/payment/scanPay', { authCode: '1', tradeAmt: money })
  return shop.call('/users/record/consume/fast', { money, payment_method: JSON.stringify([{ id: 10, money, charge_id }]) })
}

test('what customers pay by code is the store’s less the fee, until they get it back', async () => {
  const { id } = await collect('1000.00')
  expect(await totals()).toMatchObject({ total: '996.50', money: '996.50', drawing_money: '0.00', frozen: '0.00' })
  const { data } = await shop.call('/store/money/log')
  expect(data).toMatchObject([{ status: 1, type: 0, order: null, value: '1000.00', commission: '3.50', created_at: '2027-01-10 10:00:00' }])

  // The provider gives its fee back, too.
  expect(await shop.call('/log/refund', { id })).toMatchObject({ cash_back: '0.00' })
  expect((await totals()).total).toBe('0.00')
  expect((await shop.call('/store/money/log')).data[0]!.status).toBe(2)
})

test('goods that have not reached the customer hold their money back', async () => {
  const order = await paid('100.00', { source: 'order', status: OnlineStatus.open, order_type: 2, order_status: 1 })
  expect(await totals()).toMatchObject({ total: '99.65', money: '0.00', frozen: '99.65' })
  await shop.inside(shop => followOnline(shop, order, 4, true))
  expect((await shop.call('/store/money/log')).data[0]).toMatchObject({ status: 1, order: { type: 2, order_status: 4 } })
  await shop.inside(async shop => {
    await voidOnline(shop, 'order', order)
    // Whatever else is heard of the order, the money is gone.
    await followOnline(shop, order, 4, true)
  })
  expect((await totals()).total).toBe('0.00')
})

test('a withdrawal is tested by every rule, and sets its money aside until it is decided', async () => {
  const deposit = await paid('1003.51')
  expect(await draw(bank, '300')).toBe('请先绑定银行卡')
  expect(await draw(wechat, '50')).toBe('请先绑定微信账号')
  expect((await shop.reply('/bindBank', { ...card, bank_code: '9999' })).msg).toBe('请选择正确的银行名称')
  await shop.call('/bindBank', card)
  await shop.call('/bindWechat', { code: 'agreed' })
  // oxfmt-ignore
  for (const [type, money, msg] of [
    [bank, '0', '请输入提现金额'], [bank, '', '请输入提现金额'], [bank, '-300', '请输入正确的数值'],
    [bank, '199.99', '金额低于200元，请选择提现至微信零钱'], [bank, '1000.01', '提现金额不能大于账户金额'],
    [wechat, '100.01', '提现到微信，单笔限100元'],
    [wechat, '100', ''], [wechat, '60', ''], [wechat, '40.01', '提现到微信，每日限200元'],
  ] as const) {
    expect([money, await draw(type, money)]).toEqual([money, msg])
  }
  // Refused ones do not count for the day.
  await decide('提现', 'refused', '账号异常')
  expect(await draw(wechat, '100')).toBe('')
  expect(await totals()).toMatchObject({ total: '1000.00', money: '800.00', drawing_money: '200.00', frozen: '0.00' })

  // Two phones at once get the money once.
  expect((await shop.atOnce(...[1, 2].map(() => () => draw(bank, '500')))).toSorted()).toEqual(['', '提现金额不能大于账户金额'])
  const { list } = await shop.sandbox<{ list: { text: string }[] }>('reviews')
  expect(list[0]!.text).toBe(`￥500.00 到银行卡 王芳 中国工商银行 ${card.bank} ${card.bank_number}`)
  await decide('提现', 'approved')
  expect(await totals()).toMatchObject({ total: '500.00', money: '300.00', drawing_money: '200.00', frozen: '0.00' })
  const { data } = await shop.call('/drawList')
  expect(data.map(({ status, money }) => [status, money])).toEqual([
    [1, '500.00'],
    [0, '100.00'],
    [2, '60.00'],
    [0, '100.00'],
  ])
  expect(data[0]!.bank_number).toBe(card.bank_number)
  expect(data[2]!.reason).toBe('账号异常')

  // What the store has withdrawn cannot go back from here.
  expect(await shop.inside(shop => voidOnline(shop, 'booking', deposit))).toBe('1003.51')
  expect((await totals()).money).toBe('300.00')
  shop.setTime('2027-01-11T10:00:00')
})

test('what the store has withdrawn it gives back in cash, and has it but once', async () => {
  const [first, second] = [await collect('300.00'), await collect('300.00')]
  expect((await totals()).money).toBe('897.90')
  await shop.call('/draw', { type: bank, money: '500' })
  expect(await shop.call('/log/refund', first)).toMatchObject({ cash_back: '0.00' })
  expect(await shop.call('/log/refund', second)).toMatchObject({ cash_back: '300.00', off_till: '300.00' })
  expect((await totals()).money).toBe('98.95')
  expect(await shop.call('/log/infoPc', second)).toMatchObject({ refund: 1, cash_back: '300.00' })
  expect(await shop.inside(({ tx }) => audit(tx))).toEqual([])
})

test('what no provider pays back after a year is given back in cash', async () => {
  const bill = await collect('50.00')
  await shop.inside(({ tx }) =>
    tx
      .update(online_ledger)
      .set({ created_at: new Date('2026-01-10') })
      .where(eq(online_ledger.value, '50.00')),
  )
  const { money } = await totals()
  expect(await shop.call('/log/refund', bill)).toMatchObject({ cash_back: '50.00' })
  expect((await totals()).money).toBe(money)
})

test.each([
  ['a refund', () => collect('300.00'), async (bill: { id: number }) => (await shop.call('/log/refund', bill)).cash_back],
  [
    'a deposit that goes back',
    async () => ({ id: await paid('300.00') }),
    ({ id }) => shop.inside(shop => voidOnline(shop, 'booking', id)),
  ],
])('%s and a withdrawal at the same moment take the same money but once', async (_, pay, giveBack) => {
  const { money: before } = await totals()
  const payment = await pay()
  const { money } = await totals()
  const [cash_back, refused] = await shop.atOnce(
    () => giveBack(payment),
    () => draw(bank, money),
  )
  expect([`${cash_back} ${refused}`, (await totals()).money]).toBeOneOf([
    ['300.00 ', '0.00'],
    ['0.00 提现金额不能大于账户金额', before],
  ])
})

test('a decision counts once, and one that no notice told is asked for', async () => {
  const stranger = await shop.stranger()
  const [reward] = await shop.service.db
    .insert(invite)
    .values({ store_id: shop.store, invited_id: stranger.store, bonus: '50.00', successful: new Date() })
    .returning()
  const left = async () => (await shop.call('/store/info')).info.invite_money
  expect((await shop.reply('/invite/draw', { type: wechat, money: '50.01' })).msg).toBe('提现金额不能大于账户金额')
  await shop.call('/invite/draw', { type: wechat, money: '30' })
  expect(await left()).toBe('20.00')
  expect((await shop.call('/invite/drawList')).data).toHaveLength(1)
  await decide('提现', 'refused')
  await decide('提现', 'approved')
  await followReviews.run(shop.service)
  expect(await left()).toBe('50.00')
  await shop.service.db.delete(invite).where(eq(invite.id, reward!.id))
})

test('only the administrator learns of the account and draws; the bank card has a right of its own', async () => {
  const cashier = await shop.operator('consume')
  const accountant = await shop.operator('account')
  for (const path of ['/draw', '/invite/draw', '/drawList', '/bindWechat', '/store/money/log/total', '/mch/info'] as const)
    expect((await accountant.reply(path, { type: 1, money: '1', code: 'mine' })).msg).toBe('您无此权限')
  expect((await cashier.reply('/bindBank', card)).msg).toBe('您无此权限')
  await accountant.call('/bindBank', card)
  // The owner sees that it was not he.
  expect((await shop.call('/store/info')).info.card_by!.is_admin).toBe(0)
  const known = async (who: typeof shop | typeof cashier) => {
    const { bank_number, wx_openid } = (await who.call('/store/info')).info
    return [bank_number !== '', wx_openid !== '']
  }
  expect([await known(shop), await known(accountant), await known(cashier)]).toEqual([
    [true, true],
    [true, false],
    [false, false],
  ])
})

test('a store with an account of its own does not get the money twice', async () => {
  const { db } = shop.service
  const before = await totals()
  const account = { store_id: shop.store, pre_content: {} as never, submitted_at: new Date() }
  await db.insert(merchant_account).values({ ...account, audit_status: '0' })
  await paid('88.00', { payee: await shop.inside(payeeOf) })
  expect((await shop.call('/store/money/log')).data[0]!.status).toBe(3)
  expect(await totals()).toEqual(before)
  expect(await db.$count(online_ledger, eq(online_ledger.status, 3))).toBe(1)
})
