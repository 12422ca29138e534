import { expect, test, vi } from 'vitest'
import * as dialogs from '../dialogs'
import * as device from './device'
import { payInApp } from './payInApp'

const send = vi.hoisted(() => vi.fn())
vi.mock('@capgo/capacitor-wechat', () => ({ CapacitorWechat: { sendPaymentRequest: send } }))

test('our app hands over to WeChat, which says how it went', async () => {
  const wechat = { partnerId: '1', prepayId: '2', nonceStr: '3', timeStamp: '4', package: 'Sign=WXPay', sign: '5' }
  send.mockResolvedValueOnce(undefined).mockRejectedValueOnce(new Error('cancelled'))
  expect([await payInApp('wxpay', { wechat }), await payInApp('wxpay', { wechat })]).toEqual([true, false])
  expect(send).toHaveBeenCalledWith(wechat)
})

test('a browser opens the provider’s page, and asks who comes back', async () => {
  const open = vi.spyOn(device, 'openWeb').mockReturnValue()
  const answers = [false, true, true, true, false]
  vi.spyOn(dialogs, 'confirmed').mockImplementation(async () => answers.shift()!)
  const pay = () => payInApp('alipay', { link: 'https://pay.example', amount: '45.00', title: '短信' })
  expect([await pay(), open.mock.calls.length]).toEqual([false, 0])
  expect([await pay(), await pay()]).toEqual([true, false])
  expect(open.mock.calls).toEqual([['https://pay.example'], ['https://pay.example']])
})
