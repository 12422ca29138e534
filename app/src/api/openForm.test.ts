import { beforeEach, expect, test, vi } from 'vitest'
import { reactive } from 'vue'
import * as dialogs from '@/platform/dialogs'
import { back, screens } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { show } from '@/platform/testing'
import { post } from './http'
import { useOpenForm } from './openForm'

/** What the network does with a call: it carries it, loses it, or loses the reply. */
type Fate = 'ok' | 'lost' | 'unheard'
const fates: Fate[] = []
/** The service, which books the first post of a form and no other. */
const forms = new Map<string, { money: string } | 'ended'>()
const bills = () => [...forms.values()].flatMap(form => (form === 'ended' ? [] : form.money))
let returned: number[] = []

function serve(path: string, body: { key: string; money: string; charge_id?: number }, key: string) {
  const sent = path === '/api/sell' ? key : body.key
  const known = forms.get(sent)
  const earlier = typeof known === 'object' ? { time: '9:05', money: known.money, data: { money: known.money } } : undefined
  if (path !== '/api/sell') {
    if (!known) forms.set(sent, 'ended')
    if (body.charge_id && !earlier) returned.push(body.charge_id)
    return { code: 0, msg: '', data: { earlier } }
  }
  if (known === 'ended') return { code: -1, msg: '已取消', data: { reason: 'ended' } }
  if (earlier && earlier.money !== body.money) return { code: -1, msg: '', data: { reason: 'booked', earlier } }
  forms.set(sent, { money: body.money })
  return { code: 0, msg: '', data: { money: body.money } }
}

const showMessage = vi.spyOn(dialogs, 'showMessage')
const confirmed = vi.spyOn(dialogs, 'confirmed')

beforeEach(() => {
  localStorage.clear()
  storage.set('account', 'cashier')
  forms.clear()
  fates.length = 0
  returned = []
  showMessage.mockReset().mockResolvedValue(undefined as never)
  confirmed.mockReset().mockResolvedValue(true)
  vi.stubGlobal('fetch', async (url: string, { body, headers }: { body: string; headers: Record<string, string> }) => {
    const fate = fates.shift() ?? 'ok'
    const reply = fate === 'lost' ? undefined : serve(url, JSON.parse(body), headers['Request-Key']!)
    if (fate !== 'ok') throw new TypeError('offline')
    return new Response(JSON.stringify(reply))
  })
})

function open(charge?: { money: string; charge_id: number }) {
  const booked = vi.fn()
  let form!: ReturnType<typeof useOpenForm<{ money: string }>>
  const { close } = show({ setup: () => ((form = useOpenForm({ booked, paid: () => charge })), () => null) }, {}, reactive({}))
  return { booked, form, close, sell: (money: string) => form.post(options => post<{ money: string }>('/sell', { money }, options)) }
}
const leave = async () => {
  back()
  await vi.waitFor(() => expect(screens.length).toBe(1))
}

test.each<[string, Fate, string, string, number]>([
  ['the reply was lost, and the same is sent again', 'unheard', '100.00', '100.00', 0],
  ['the reply was lost, and the amount changed since', 'unheard', '80.00', '100.00', 1],
  ['the post was lost, and the amount changed since', 'lost', '80.00', '80.00', 0],
])('one bill, whatever happens: %s', async (_, fate, next, bill, tells) => {
  const { form, sell } = open()
  fates.push(fate)
  expect((await sell('100.00')).code).toBe(-100001)
  expect(form.unsure).toBe(true)
  expect(await sell(next)).toMatchObject({ code: 0, data: { money: bill } })
  expect([bills(), showMessage.mock.calls.length]).toEqual([[bill], tells])
  if (tells) expect(showMessage).toHaveBeenCalledWith(expect.stringContaining('￥100.00'))
})

test('whoever leaves after a lost reply hears what was booked; after a lost post nothing is booked any more, however late it comes', async () => {
  const first = open()
  fates.push('unheard')
  await first.sell('100.00')
  back()
  await vi.waitFor(() => expect(first.booked).toHaveBeenCalledWith({ money: '100.00' }, true))
  expect([screens.length, showMessage.mock.calls.length]).toEqual([2, 1])

  const second = open()
  fates.push('lost')
  await second.sell('50.00')
  await leave()
  expect([bills(), [...forms.values()].at(-1), confirmed.mock.calls.length]).toEqual([['100.00'], 'ended', 0])
})

test('a form that was left without a network is asked about before the next one books', async () => {
  const first = open()
  fates.push('unheard', 'lost')
  await first.sell('100.00')
  await leave()
  first.close()
  expect(confirmed).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('还不知道'), '网络错误', '离开')

  // Signing out and in again changes nothing; whoever signs in between is not asked.
  storage.set('account', 'another')
  await storage.clear()
  expect((await open().sell('5.00')).code).toBe(0)
  forms.delete([...forms.keys()].at(-1)!)
  storage.set('account', 'cashier')

  const next = open()
  fates.push('lost')
  expect((await next.sell('100.00')).code).toBe(-1)
  confirmed.mockResolvedValueOnce(false)
  expect((await next.sell('100.00')).code).toBe(-1)
  expect(bills()).toEqual(['100.00'])
  expect(confirmed.mock.lastCall![0]).toBe('9:05 提交的￥100.00已保存成功。现在的是另一笔吗？')
  expect((await next.sell('100.00')).code).toBe(0)
  expect(bills()).toEqual(['100.00', '100.00'])
  expect(storage.get('open_forms')).toEqual({})
})

test('whoever says that it is the same bill has settled that with his form', async () => {
  fates.push('unheard', 'lost')
  await open().sell('100.00')
  await leave()
  const same = open()
  confirmed.mockResolvedValueOnce(false)
  expect((await same.sell('100.00')).code).toBe(-1)
  same.close()
  confirmed.mockClear()
  expect((await open().sell('20.00')).code).toBe(0)
  expect([confirmed.mock.calls.length, bills()]).toEqual([0, ['100.00', '20.00']])
})

test('after a form was ended elsewhere, the next try is booked', async () => {
  const { sell } = open()
  fates.push('lost')
  await sell('100.00')
  const [[{ key }]] = Object.values(storage.get('open_forms') || {}) as [[{ key: string }]]
  forms.set(key, 'ended')
  expect([(await sell('100.00')).code, (await sell('100.00')).code]).toEqual([-1, 0])
})

test('what was broken off in a window that is gone is ended, and what the customer paid for it goes back', async () => {
  storage.set('open_forms', { gone: [{ key: '1-a', account: 'cashier', charge_id: 7 }] })
  expect((await open().sell('20.00')).code).toBe(0)
  expect([returned, bills(), confirmed.mock.calls.length]).toEqual([[7], ['20.00'], 0])
})

test('what another account has left on this phone stays for it to settle', async () => {
  storage.set('open_forms', { gone: [{ key: '1-a', account: 'another', charge_id: 7 }] })
  expect((await open().sell('20.00')).code).toBe(0)
  expect([returned, Object.keys(storage.get('open_forms') || {})]).toEqual([[], ['gone']])
})

test('who has paid by scan gets his money back when the bill is left, and the cashier is asked first', async () => {
  open({ money: '30.00', charge_id: 9 })
  confirmed.mockResolvedValueOnce(false)
  back()
  await vi.waitFor(() => expect(confirmed).toHaveBeenCalledWith(expect.stringContaining('已扫码收款￥30.00'), '顾客已付款', '离开'))
  expect([screens.length, returned]).toEqual([2, []])
  await leave()
  expect(returned).toEqual([9])
})

test('whether he gets it back depends on the bill, while nobody knows what became of that', async () => {
  const { sell, booked } = open({ money: '30.00', charge_id: 9 })
  fates.push('unheard')
  await sell('30.00')
  back()
  await vi.waitFor(() => expect(booked).toHaveBeenCalledWith({ money: '30.00' }, true))
  expect(confirmed.mock.lastCall![0]).toBe('已扫码收款￥30.00，还不知道账单是否已保存。离开后会核对，如未保存，款项将退还顾客。')
  expect(returned).toEqual([])
})

test('a pop-up that closes after a lost reply says what was saved, and leaves the way back free', async () => {
  const popup = open()
  fates.push('unheard')
  await popup.sell('8.00')
  expect(await popup.form.mayLeave()).toBe(false)
  expect(popup.booked).toHaveBeenCalledWith({ money: '8.00' }, true)

  fates.push('unheard', 'lost')
  await popup.sell('9.00')
  expect(await popup.form.mayLeave()).toBe(true)
  // What is posted next is another form's.
  expect([(await popup.sell('9.50')).code, bills()]).toEqual([0, ['8.00', '9.00', '9.50']])

  popup.form.unsure = true
  popup.close()
  await leave()
})
