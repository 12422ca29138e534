import type { PaymentLine } from '@velmora/contract/sales/payment'
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick, ref } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { post } from '@/api/http'
import * as dialogs from '@/platform/dialogs'
import * as feedback from '@/platform/feedback'
import * as scanner from '@/platform/phone/scanner'
import { storage } from '@/platform/storage'
import { show } from '@/platform/testing'
import type { PrintReceipt } from '@/printing/printReceipt'
import type { Checkout } from './checkouts'
import { useCollect, type Collect } from './useCollect'

const reply = <T>(code: number, data: T = null as T, msg = '') => Promise.resolve({ data: { code, msg, data } })
const methods = [1, 2, 3, 4, 5, 6, 7, 8, 10].map(id => ({ id, name: `${id}`, img: '' }))

beforeEach(() => {
  localStorage.clear()
  vi.spyOn(ApiCatalogue, 'paymentmethod').mockReturnValue(reply(0, { payment: methods as never }))
})

type More = Partial<Parameters<typeof useCollect>[1]>

async function checkout({
  from = 'walkin',
  due = '100.00',
  required = true,
  owed,
  ...more
}: { from?: Checkout; due?: string; required?: boolean; owed?: string } & Omit<More, 'due'>) {
  storage.set('payment_method_open', required)
  const toast = vi.spyOn(feedback, 'toast').mockReset()
  const amount = ref(due)
  const codes = [0]
  const book = vi.fn((_: { payment_method: string; due: string }, __: { key?: string }) => reply(codes.shift() ?? 0))
  const booked = vi.fn()
  let collect!: Collect
  show({ setup: () => ((collect = useCollect(from, { ...more, due: () => amount.value, book, booked })), () => null) })
  if (owed !== undefined) {
    collect.arrears = true
    await nextTick()
    collect.owed = owed
  }
  await nextTick()
  const posted = () =>
    book.mock.calls.map(([{ payment_method }]) => (JSON.parse(payment_method) as PaymentLine[]).map(({ id, money }) => `${id}: ${money}`))
  return { amount, codes, book, booked, collect, posted, messages: () => toast.mock.calls.map(([text]) => text).filter(Boolean) }
}

test.each([
  ['a method is asked for', {}, true, []],
  ['nothing is left to collect', { due: '0.00' }, false, [[]]],
  ['all of it stays owing', { owed: '100' }, false, [['5: 100.00']]],
  ['a part of it stays owing', { owed: '30' }, true, []],
  ['the shop collects by itself', { required: false }, false, [[]]],
  ['the shop collects what does not stay owing', { required: false, owed: '30' }, false, [['5: 30.00']]],
])('the main button: %s', async (_, bill, asks, lines) => {
  const { collect, posted } = await checkout(bill)
  await collect.save()
  expect([collect.choosing, posted()]).toEqual([asks, lines])
})

test('where all is owed or nothing, no part of it is left to the cashier', async () => {
  const { collect, posted, messages } = await checkout({ from: 'member', required: false, owed: '30' })
  await collect.save()
  expect([posted(), messages()]).toEqual([[], ['当前支付金额错误请重新核对']])
  collect.owed = '100'
  await collect.save()
  expect(posted()).toEqual([['5: 100.00']])
})

test('what is left to pay comes off the balance, below zero if need be, without a method', async () => {
  const { collect, book, messages } = await checkout({ from: 'stored', owed: '30' })
  collect.overdrawn = true
  await collect.scan()
  expect(messages()).toEqual(['无需扫码支付'])
  await collect.save()
  expect(book).toHaveBeenCalledExactlyOnceWith({ payment_method: '[]', due: '100.00', use_balance: 1 }, expect.anything())
  expect(collect.choosing).toBe(false)
})

test('a method pays what does not stay owing; arrears are no method', async () => {
  const { collect, posted, messages } = await checkout({ owed: '30' })
  await collect.save()
  expect([collect.method, collect.methods.length]).toEqual([1, 8])
  collect.method = undefined
  collect.pay()
  expect(messages()).toEqual(['请选择支付方式'])
  collect.method = 4
  collect.pay()
  expect(posted()).toEqual([['4: 70.00', '5: 30.00']])
})

test('where no method is required, none is recorded that nobody chose', async () => {
  const { collect, posted } = await checkout({ from: 'order', required: false, owed: '30' })
  await collect.save()
  expect([collect.choosing, posted()]).toEqual([true, []])
  collect.pay()
  expect(posted()).toEqual([['5: 30.00']])
})

test('no more stays owing than is due, also when that has fallen since', async () => {
  const { amount, collect, posted, messages } = await checkout({ owed: '100.01' })
  expect([collect.owed, messages()]).toEqual(['0', ['请重新输入小于等于欠款金额']])
  collect.owed = '90'
  await nextTick()
  amount.value = '80.00'
  await collect.save()
  expect([posted(), messages().length]).toEqual([[], 2])
})

test.each([
  // owed at first, and once 20.00 are taken off the bill, and once they are due again
  ['100', '80.00', '100.00'],
  ['80', '80', '80'],
])('of a bill of 100.00 that owes %s, %s stay owing after a discount', async (owed, lowered, again) => {
  const { amount, collect } = await checkout({ owed })
  const owing = [] as string[]
  for (const due of ['80.00', '100.00']) {
    amount.value = due
    await nextTick()
    owing.push(collect.owed)
  }
  expect(owing).toEqual([lowered, again])
})

test('where none is marked, a hasty tap books no method that nobody chose', async () => {
  const { collect, posted, messages } = await checkout({ from: 'order' })
  await collect.save()
  collect.pay()
  expect([posted(), messages()]).toEqual([[], ['请选择支付方式']])
  collect.choose(4)
  collect.pay()
  expect(posted()).toEqual([['4: 100.00']])
})

test('a bill is posted once at a time, under one key, until it is booked', async () => {
  const { book, booked, codes, collect } = await checkout({})
  codes.splice(0, 1, -100001, -1, 0)
  for (let attempt = 0; attempt < 4; attempt++) {
    collect.method = 4
    collect.pay()
    collect.pay()
    await vi.waitFor(() => expect(collect.busy && !collect.choosing).toBe(attempt > 1))
  }
  expect(book).toHaveBeenCalledTimes(3)
  expect(new Set(book.mock.calls.map(([, { key }]) => key)).size).toBe(1)
  await vi.waitFor(() => expect(booked).toHaveBeenCalledTimes(1))
})

test.each<[string, (collect: Collect) => void, string[]]>([
  ['by card', collect => (collect.choose(3), collect.pay()), ['3: 100.00']],
  ['in two parts', collect => collect.page.getPost([1, 4].map(id => ({ id, money: '50' }) as PaymentLine)), ['1: 50', '4: 50']],
])('who pays %s does so after a refusal and a closed sheet, too', async (_, pay, lines) => {
  const { codes, collect, posted } = await checkout({})
  codes.unshift(-100001)
  await vi.waitFor(() => expect(collect.methods).not.toEqual([]))
  await collect.save()
  pay(collect)
  await vi.waitFor(() => expect(collect.busy).toBe(false))
  collect.choosing = false
  await collect.save()
  collect.pay()
  expect(posted()).toEqual([lines, lines])
})

/** A cashier at a bill of 100.00, with a service that answers what each call is given. */
async function counter(
  replies: Record<string, unknown[]>,
  collecting: { due?: () => string; changed?: (prices: string[]) => void; print?: PrintReceipt } = {},
) {
  storage.set('payment_method_open', false)
  vi.spyOn(feedback, 'toast').mockReset()
  vi.spyOn(scanner, 'scanCode').mockResolvedValue('123')
  const calls: string[] = []
  vi.stubGlobal('fetch', async (url: string, { body, headers }: { body: string; headers: Record<string, string> }) => {
    const path = url.replace('/api', '')
    calls.push(`${path} ${body} ${headers['Request-Key']}`)
    const reply = replies[path]!.shift()
    if (!reply) throw new TypeError('offline')
    return new Response(JSON.stringify(reply))
  })
  const booked = vi.fn()
  let collect!: Collect
  const setup = () => {
    collect = useCollect('walkin', {
      due: () => '100.00',
      book: (pay, options) => post('/sell', pay, options),
      booked,
      ...collecting,
    })
    return () => null
  }
  show({ setup }, {}, {})
  await vi.waitFor(() => expect(collect.methods).not.toEqual([]))
  return { collect, calls, booked }
}
const ok = (data: unknown = null) => ({ code: 0, msg: '', data })

test('a bill whose reply was lost is given up before anybody is charged, or it ends with what had been booked', async () => {
  const showMessage = vi.spyOn(dialogs, 'showMessage').mockResolvedValue(undefined as never)
  const earlier = { time: '9:05', money: '100.00', data: { id: 7 } }
  const { collect, calls, booked } = await counter({ '/sell': [undefined], '/form/giveBack': [ok({ earlier })] })
  collect.save()
  await vi.waitFor(() => expect([calls.length, collect.busy]).toEqual([1, false]))
  collect.scan()
  await vi.waitFor(() => expect(booked).toHaveBeenCalledWith({ id: 7 }))
  expect([calls.length, showMessage.mock.calls.length]).toEqual([2, 1])
  showMessage.mockRestore()
})

test('who paid after the cashier had given him up is not charged again', async () => {
  const { collect, calls, booked } = await counter({
    '/payment/scanPay': [ok({ id: 5 })],
    '/payment/status': [ok({ payment_status: 0 }), ok({ payment_status: 1 })],
    '/sell': [ok({ id: 7 })],
  })
  collect.scan()
  await vi.waitFor(() => expect(calls.length).toBe(2))
  collect.cancelScan()
  collect.scan()
  await vi.waitFor(() => expect(booked).toHaveBeenCalledWith({ id: 7 }))
})

test('who pays at the moment in which he is given up has paid, as the bill shows', async () => {
  const late = { toJSON: () => (collect.cancelScan(), ok({ payment_status: 1 })) }
  const { collect, booked } = await counter({ '/payment/scanPay': [ok({ id: 5 })], '/payment/status': [late] })
  collect.scan()
  await vi.waitFor(() => expect(collect.paid).toBe('100.00'), 3000)
  expect(booked).not.toHaveBeenCalled()
})

test('a bill that costs something else by now shows it, and asks for the method where one is required since', async () => {
  const changed = vi.fn()
  const refusals = [
    { code: -1, msg: '账单已变动，请重新结算', data: { reason: 'changed', prices: ['90.00'] } },
    { code: -1, msg: '请选择支付方式', data: { reason: 'method' } },
  ]
  const { collect, calls } = await counter({ '/sell': refusals }, { changed })
  collect.save()
  await vi.waitFor(() => expect(changed).toHaveBeenCalledWith(['90.00']))
  collect.save()
  await vi.waitFor(() => expect([calls.length, collect.choosing, collect.method]).toEqual([2, true, 1]))
  collect.choose(1)
  expect(collect.method).toBe(1)
})

test('who has paid by scan for a bill that costs something else by now gets that back, as the cashier reads', async () => {
  const showMessage = vi.spyOn(dialogs, 'showMessage').mockResolvedValue(undefined as never)
  const { collect } = await counter({
    '/payment/scanPay': [ok({ id: 5 })],
    '/payment/status': [ok({ payment_status: 1 })],
    '/sell': [{ code: -1, msg: '账单已变动，请重新结算', data: { reason: 'changed', prices: [] } }],
  })
  collect.scan()
  await vi.waitFor(() => expect(showMessage).toHaveBeenCalledWith('账单已变动，请重新结算。已扫码收款￥100.00，款项将退还顾客。'))
  await vi.waitFor(() => expect(collect.paid).toBeUndefined())
  showMessage.mockRestore()
})

test('stored value pays all or nothing: who owes a part is not offered it', async () => {
  const { book, collect } = await checkout({ balance: () => true })
  collect.arrears = true
  expect(collect.methods.map(({ name }) => name)).not.toContain('余额')
  collect.arrears = false
  collect.method = collect.methods.at(-1)!.id
  collect.pay()
  expect(book.mock.calls[0]![0]).toEqual({ payment_method: '[]', due: '100.00', use_balance: 1 })
})

test('nothing is collected before what must come first is done', async () => {
  const answers = [false, true]
  const { collect } = await checkout({ prepare: () => Promise.resolve(answers.shift()!) })
  for (const asks of [false, true]) {
    collect.save()
    expect(collect.busy).toBe(true)
    await vi.waitFor(() => expect(collect.busy).toBe(false))
    expect(collect.choosing).toBe(asks)
  }
})

test('a receipt wants Bluetooth before anybody pays; who has paid gets his bill without it, once', async () => {
  const getopen = vi.fn(async () => false)
  const answers = {
    '/payment/scanPay': [ok({ id: 5 })],
    '/payment/status': [ok({ payment_status: 1 }), ok({ payment_status: 1 })],
    '/sell': [{ code: -1, msg: '库存不足', data: null }, ok({ id: 7 })],
  }
  const { collect, calls, booked } = await counter(answers, { print: { print_ticket: true, getopen } as unknown as PrintReceipt })
  collect.scan()
  collect.save()
  await vi.waitFor(() => expect(getopen).toHaveBeenCalledTimes(1))
  await vi.waitFor(() => expect([calls, collect.busy]).toEqual([[], false]))

  getopen.mockResolvedValueOnce(true)
  collect.scan()
  await vi.waitFor(() => expect([collect.paid, collect.busy, calls.length]).toEqual(['100.00', false, 3]))
  collect.save()
  await vi.waitFor(() => expect(booked).toHaveBeenCalledWith({ id: 7 }))

  // Booked: whatever happens to the receipt, it is neither put aside nor sold again.
  expect(await collect.free()).toBe(false)
  collect.save()
  collect.scan()
  expect([getopen.mock.calls.length, calls.filter(call => call.startsWith('/sell')).length]).toEqual([2, 2])
})
