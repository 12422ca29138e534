import type { PushMessage } from '@velmora/contract/account/push'
import { expect, test, vi } from 'vitest'
import { clipsOf, speak, spokenNumber } from './announcement'

test.each([
  ['0', '零'],
  ['10', '1十'],
  ['105', '1百零5'],
  ['1010', '1千零1十'],
  ['10000', '1万'],
  ['10500', '1万零5百'],
  ['100000', '1十万'],
  ['1050000', '1百零5万'],
  ['1000001', '1百万零1'],
  ['100000000', '1亿'],
  ['10020030000', '1百亿2千零3万'],
])('%s is spoken as %s', (digits, spoken) => expect(spokenNumber(digits)).toBe(spoken))

const paid = (type: string, amount: unknown) => ({ event: 'scanPay', data: { id: 1, type, amount } }) as PushMessage

test.each([
  [paid('wechat', 105.5), 'wechat 1 百 零 5 点 5 yuan'],
  [paid('alipay', 12), 'alipay 1 十 2 yuan'],
  [paid('amount', '0.05'), 'amount 零 点 零 5 yuan'],
  [paid('wechat', '8.50'), 'wechat 8 点 5 零 yuan'],
  [paid('card', '8.50'), ''],
  [{ event: 'subscribe', data: { id: 1 } }, 'yu_yin_bo_bao'],
  [{ event: 'wechat_order', data: { id: 1, status: 2, ziti: 1 } }, 'hexiao'],
  [{ event: 'wechat_order', data: { id: 1, status: 1, ziti: 0 } }, 'dahuo'],
] satisfies [PushMessage, string][])('%o is heard as "%s"', (message, clips) => expect(clipsOf(message).join(' ')).toBe(clips))

test('payments that come together are heard one after the other, by one player', async () => {
  const heard: [string, HTMLMediaElement][] = []
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(async function (this: HTMLMediaElement) {
    const clip = this.src.split(/[/.]/).at(-2)!
    if (clip === 'missing') throw new Error('no such clip')
    heard.push([clip, this])
    setTimeout(() => this.dispatchEvent(new Event(clip === 'broken' ? 'error' : 'pause')), 5)
  })
  speak(['wechat', 'yuan'])
  speak(['missing', 'yuan'])
  speak(['broken'])
  speak(['alipay'])
  await vi.waitFor(() => expect(heard.map(([clip]) => clip)).toEqual(['wechat', 'yuan', 'broken', 'alipay']))
  expect(new Set(heard.map(([, player]) => player)).size).toBe(1)
})
