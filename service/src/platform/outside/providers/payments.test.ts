import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { day, minute } from '@velmora/contract/time'
import type { Id } from '@velmora/contract/wire'
import { and, eq, isNotNull } from 'drizzle-orm'
import { afterAll, describe, expect, test, vi } from 'vitest'
import { merchant_account } from '../../../finance/schema'
import { testShop } from '../../testing'
import { checkSandbox } from '../connect'
import { payment as table } from '../schema'
import { endReturn, stuckReturns } from '../stuck-returns'
import { providers } from './index'
import { folder, isMerchants, merchantsPublicKeyFile, standInForAlipay, standInForWechat } from './stand-ins'

const log = vi.spyOn(console, 'error').mockReturnValue()
afterAll(() => log.mockRestore())

describe.each([
  ['wechat', await standInForWechat(), '13462026071824500'],
  ['alipay', await standInForAlipay(), '28462026071824500'],
] as const)('%s', async (provider, standIn, code) => {
  const { WECHAT_PAY_SERVER, ALIPAY_SERVER, ...account } = standIn.settings
  const storeAccounts = folder()
  const settings = { ...standIn.settings, ADDRESS: 'https://shop.example', STORE_ACCOUNTS: storeAccounts }
  const shop = await testShop(db => providers(db, settings))
  const { db } = shop.service

  let time = Date.now()
  const letPass = (ms: number) => shop.setTime(new Date((time += ms)).toISOString())
  letPass(0)

  const scan = (end: number, key = String(Math.random())) =>
    shop.reply('/payment/scanPay', { authCode: `${code}${end}`, tradeAmt: '12.30' }, { 'request-key': key })
  const charge = async (end: number) => (await scan(end)).data.id
  const status = async (id: Id) => (await shop.call('/payment/status', { id })).payment_status
  /** What the provider knows of our payment. */
  const rowOf = async (id: Id) => (await db.select().from(table).where(eq(table.id, id)))[0]!
  const taken = async (id: Id) => standIn.payments.get((await rowOf(id)).number!)!
  const isOver = async (id: Id) => (await rowOf(id)).state === 'returned'
  /** One that no provider has heard of. */
  const written = async (kind = 'charge') =>
    (await db.insert(table).values({ store_id: shop.store, admin_id: shop.id, kind, provider, money: '1.00' }).returning())[0]!

  test('where real money has been taken, nobody plays payments by mistake', async () => {
    await checkSandbox(db)
    await charge(1)
    await expect(checkSandbox(db)).rejects.toThrow('OUTSIDE=providers')
  })

  test('a customer’s code pays at once, after his password, or not at all', async () => {
    expect(await status(await charge(1))).toBe(1)
    const id = await charge(9)
    expect(await status(id)).toBe(0)
    ;(await taken(id)).state = 'paid'
    expect(await status(id)).toBe(1)
    expect((await shop.reply('/payment/scanPay', { authCode: '6212345678901234567', tradeAmt: '1.00' })).msg).toBe(
      '请扫描微信或支付宝的付款码',
    )
  })

  test.each(
    provider === 'wechat'
      ? [
          ['NOT_ENOUGH', '顾客余额不足或超出限额，请换一种付款方式'],
          ['AUTH_CODE_INVALID', '付款码已失效，请顾客刷新后重新扫码'],
          ['NO_AUTH', '收款账户未开通“付款码支付”，请换一种付款方式，并联系客服开通'],
          ['APPID_MCHID_NOT_MATCH', '收款账户设置有误，暂不能收款，请联系客服'],
          ['TRADE_ERROR', '支付失败，请重新尝试'],
        ]
      : [
          ['ACQ.BUYER_BALANCE_NOT_ENOUGH', '顾客余额不足或超出限额，请换一种付款方式'],
          ['ACQ.BUYER_PAYMENT_AMOUNT_DAY_LIMIT_ERROR', '顾客余额不足或超出限额，请换一种付款方式'],
          ['ACQ.PAYMENT_AUTH_CODE_INVALID', '付款码已失效，请顾客刷新后重新扫码'],
          ['ACQ.ACCESS_FORBIDDEN', '收款账户未开通“当面付”，请换一种付款方式，并联系客服开通'],
          ['isv.insufficient-isv-permissions', '收款账户未开通“当面付”，请换一种付款方式，并联系客服开通'],
          ['ACQ.PAYMENT_FAIL', '支付失败，请重新尝试'],
        ],
  )('a refusal says what helps: %s', async (refusal, advice) => {
    standIn.refusal = refusal
    expect((await scan(0)).msg).toBe(advice)
  })

  const keySetting = `${provider === 'wechat' ? 'WECHAT_PAY' : 'ALIPAY'}_PUBLIC_KEY`
  test.each([
    ['the merchant’s own public key', { [keySetting]: merchantsPublicKeyFile }, '', keySetting],
    ['a key that is none', { [keySetting]: standIn.settings.WECHAT_PAY_KEY ?? standIn.settings.ALIPAY_KEY! }, '', keySetting],
    ...(provider === 'wechat'
      ? ([
          ['platform certificates', {}, 'certificate', 'WECHAT_PAY_PUBLIC_KEY_ID: the switch'],
          ['a wrong clock', {}, 'later', 'the clock of this machine'],
        ] as const)
      : []),
  ] as const)('with %s nobody pays in vain', async (_, wrong, mood, told) => {
    const before = standIn.payments.size
    standIn.mood = mood
    const { payment } = providers(db, { ...settings, ...wrong })
    await expect(payment.charge(await written(), `${code}1`, '店')).rejects.toThrow('收款账户设置有误')
    await expect(payment.order(await written('sms'), '短信')).rejects.toThrow('收款账户设置有误')
    standIn.mood = ''
    expect(standIn.payments.size).toBe(before)
    expect(log.mock.calls.join('\n')).toContain(told)
  })

  test('one customer pays in vain when the provider’s key changes, the next is refused', async () => {
    const { payment } = providers(db, settings)
    const charge = (asked: Awaited<ReturnType<typeof written>>) => payment.charge(asked, `${code}1`, '店')
    await charge(await written())
    standIn.mood = 'forged'
    const inVain = await written()
    expect((await charge(inVain)).status).toBe('waiting')
    await expect(charge(await written())).rejects.toThrow('收款账户设置有误')
    standIn.mood = ''
    expect([await payment.status(inVain.id), (await charge(await written())).status]).toEqual(['paid', 'paid'])
  })

  test('an account that does not answer is no wrong one', async () => {
    const { payment } = providers(db, settings)
    standIn.mood = 'silent'
    const unheard = await written()
    const answer = await payment.charge(unheard, `${code}1`, '店')
    standIn.mood = ''
    expect([answer.status, await payment.status(unheard.id)]).toEqual(['waiting', 'paid'])
  })

  test('an answer that is lost, forged or about another amount is none: it is asked for again', async () => {
    standIn.mood = 'silent'
    const id = await charge(1)
    expect(await status(id)).toBe(0)
    standIn.mood = 'wrong'
    expect(await status(id)).toBe(0)
    standIn.mood = ''
    expect(await status(id)).toBe(1)
    const unpaid = await charge(9)
    standIn.mood = 'forged'
    expect(await status(unpaid)).toBe(0)
    standIn.mood = ''
  })

  test('a post that is repeated charges nobody twice', async () => {
    const before = standIn.payments.size
    const [first, again] = [await scan(1, 'same'), await scan(1, 'same')]
    expect([again, standIn.payments.size]).toEqual([first, before + 1])
    await db.execute(`delete from request_keys`)
    // The service stopped before it could answer.
    expect([(await scan(1, 'same')).data, standIn.payments.size]).toEqual([first.data, before + 1])
  })

  test('what no phone waits for is reversed until the provider has answered, and whoever paid has his money back', async () => {
    const [waiting, late] = [await charge(9), await charge(9)]
    letPass(minute)
    standIn.mood = 'silent'
    ;(await taken(late)).state = 'paid'
    await shop.followPayments()
    expect([await isOver(waiting), await isOver(late)]).toEqual([false, false])
    standIn.mood = ''
    await shop.followPayments()
    await shop.followPayments()
    expect([await isOver(waiting), await isOver(late)]).toEqual([true, true])
    expect([(await taken(waiting)).refunds.size, (await taken(late)).refunds.size]).toEqual([0, 1])
  })

  test.each([
    ['poor', 'short'],
    ['gone', 'refused'],
    ['another', 'refused'],
  ] as const)('a return that the provider refuses (%s) is known, tried again, and made once', async (mood, reason) => {
    const id = await charge(1)
    await status(id)
    const waiting = async () => [(await shop.call('/store/money/log/total')).returns, (await stuckReturns(db)).length]
    letPass(2 * day)
    standIn.mood = mood
    await shop.followPayments()
    expect([await isOver(id), (await taken(id)).refunds.size]).toEqual([false, 0])
    const unpaid = (await waiting())[1] as number
    expect(await waiting()).toEqual([[{ money: (unpaid * 12.3).toFixed(2), own: 0, reason }], unpaid])
    standIn.mood = ''
    for (let minutes = 0; minutes < 3; minutes++) await shop.followPayments()
    expect([await isOver(id), (await taken(id)).refunds.size, await waiting()]).toEqual([true, 1, [[], 0]])
  })

  test('what the merchant has given back by hand since waits no more', async () => {
    const id = await charge(1)
    await status(id)
    letPass(2 * day)
    standIn.mood = 'gone'
    await shop.followPayments()
    const payment = await taken(id)
    if (provider === 'alipay') payment.state = 'ended'
    payment.refunds.add('by hand')
    await shop.followPayments()
    standIn.mood = ''
    expect([await isOver(id), payment.refunds.size, await stuckReturns(db)]).toEqual([true, 1, []])
  })

  test('what the customer has got in another way never goes back to him once more', async () => {
    const id = await charge(1)
    await status(id)
    letPass(2 * day)
    standIn.mood = 'gone'
    await shop.followPayments()
    standIn.mood = ''
    const { number } = await rowOf(id)
    expect([await endReturn(db, number!), await endReturn(db, number!)]).toMatchObject([{ id }, undefined])
    await shop.followPayments()
    expect([(await taken(id)).refunds.size, await stuckReturns(db)]).toEqual([0, []])
  })

  test('what a store buys is delivered once, whatever notices come', async () => {
    const { list } = await shop.call('/sms/setmeal/all')
    const { id, name, total, number } = list[0]!
    const sent = { sms_setmeal_id: id, sms_setmeal_name: name, sms_setmeal_price: total, sms_setmeal_number: number, type: provider }
    const credit = async () => (await shop.call('/sms/log')).reduce((sum, row) => sum + row.number, 0)
    const order = await shop.call('/createSmsOrder', sent)
    expect(order).toMatchObject({ amount: total, title: name })
    if (provider === 'alipay') await fetch(order.link as string)
    const [row] = await db
      .select()
      .from(table)
      .where(and(eq(table.kind, 'sms'), isNotNull(table.number)))
    const payment = standIn.payments.get(row!.number!)!
    expect(payment.money).toBe(total)

    const sendNotice = async (forged?: boolean, payee = 0) => {
      const { statusCode } = await shop.http.inject({
        method: 'POST',
        url: `/api/notices/${provider}/${payee}`,
        ...standIn.notice(row!.number!, forged),
      })
      return [statusCode, await credit()]
    }
    expect(await sendNotice()).toEqual([200, 0])
    payment.state = 'paid'
    expect(await sendNotice(true)).toEqual([401, 0])
    expect(await sendNotice(false, 77)).toEqual([404, 0])
    expect(await sendNotice()).toEqual([200, number])
    expect(await sendNotice()).toEqual([200, number])
    await shop.followPayments()
    expect(await credit()).toBe(number)
  })

  test.runIf(provider === 'wechat')('our app hands over to WeChat what we have signed for it', async () => {
    const { list } = await shop.call('/sms/setmeal/all')
    const { id, total, number } = list[0]!
    const sent = { sms_setmeal_id: id, sms_setmeal_price: total, sms_setmeal_number: number, type: provider }
    const { wechat } = (await shop.call('/createSmsOrder', sent, { origin: 'https://localhost' })) as { wechat: Record<string, string> }
    const { timeStamp, nonceStr, prepayId, sign } = wechat
    expect(isMerchants(`${account.WECHAT_PAY_APP}\n${timeStamp}\n${nonceStr}\n${prepayId}\n`, sign!)).toBe(true)
    expect(wechat).toMatchObject({ partnerId: account.WECHAT_PAY_MERCHANT, package: 'Sign=WXPay' })
  })

  test('a store with an account of its own is paid there, once its keys have been put in place', async () => {
    await db
      .insert(merchant_account)
      .values({ store_id: shop.store, pre_content: {} as never, submitted_at: new Date(), audit_status: '0' })
    expect((await scan(1)).msg).toBe('门店的收款账户尚未配置，请联系客服')
    writeFileSync(join(storeAccounts, `${shop.store}.json`), JSON.stringify(account))
    expect((await shop.call('/mch/checkResult')).sysInfo).toContain(account.WECHAT_PAY_MERCHANT ?? account.ALIPAY_APP)
    const id = await charge(1)
    expect([(await rowOf(id)).payee, await status(id)]).toEqual([shop.store, 1])
  })

  test('no key and no customer stands in the log', () => {
    const logged = log.mock.calls.join('\n')
    expect(logged).toContain(provider === 'wechat' ? 'WeChat Pay: ' : 'Alipay: ')
    for (const secret of ['PRIVATE KEY', 'total_amount', 'sign', code, account.WECHAT_PAY_SECRET ?? code])
      expect(logged).not.toContain(secret)
  })
})

test('who has not set a provider up hears what is missing', async () => {
  const shop = await testShop(db => providers(db, { ADDRESS: 'https://shop.example', ALIPAY_APP: '1' }))
  expect((await shop.reply('/payment/scanPay', { authCode: '284620260718245001', tradeAmt: '1.00' })).msg).toBe(
    '支付宝未开通，服务缺少设置：ALIPAY_KEY、ALIPAY_PUBLIC_KEY',
  )
})
