import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { ApiCatalogue, ScanPayApi } from '@/api/catalogue'
import * as feedback from '@/platform/feedback'
import { back, topScreen } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { guardScreens } from '@/platform/taps'
import { show } from '@/platform/testing'
import QuickBill from './QuickBill.vue'

const answer = (data: unknown, code = 0, msg = '') => Promise.resolve({ data: { code, msg, data } }) as never
const offer = { id: 3, full: '100.00', minus: '10.00', start_time: 0, end_time: 0 }

const toast = vi.spyOn(feedback, 'toast').mockImplementation(() => {})
const walkIn = vi.spyOn(ApiCatalogue, 'recordconsumefast')
const member = vi.spyOn(ApiCatalogue, 'recordconsumeall')

beforeEach(() => {
  localStorage.clear()
  storage.set('is_admin', 1)
  for (const spy of [toast, walkIn, member]) spy.mockReset().mockImplementation((() => answer({ id: 1 })) as never)
  vi.spyOn(ApiCatalogue, 'paymentmethod').mockReturnValue(
    answer({ payment: [1, 2, 3, 4, 5, 6, 7, 8, 10].map(id => ({ id, name: `方式${id}`, img: '' })) }),
  )
  vi.spyOn(ScanPayApi, 'paymentDeposits').mockReturnValue(answer({ list: [{ id: 8, people: '李女士', money: '20.00' }], awaited: [] }))
  vi.spyOn(ApiCatalogue, 'recordconsumefastdiscount').mockImplementation((({ money }: { money: string }) =>
    Number(money) < 100
      ? answer({ full_minus: [], max_id: '', max_discount: '0.00', total_price: money })
      : answer({ full_minus: [offer], max_id: 3, max_discount: '10.00', total_price: '' })) as never)
  vi.spyOn(ApiCatalogue, 'productSetgoodsInfo').mockImplementation((({ money }: { money: string }) =>
    answer([{ staff: [{ id: 5, name: '高远', money: (JSON.parse(money).price / 10).toFixed(2), typed: 0 }] }])) as never)
})

async function counter(props: object = {}) {
  const bill = show(QuickBill, { ...props })
  const field = (hint: string) => bill.element.querySelector<HTMLInputElement>(`[placeholder=${hint}]`)!
  return {
    ...bill,
    open: async (amount: string) => (await bill.instance.open!(amount), await nextTick()),
    due: () => /收银合计：￥([\d.]+)/.exec(bill.text())![1],
    discount: () => field('请输入优惠金额').value,
    async type(hint: string, text: string) {
      field(hint).value = text
      field(hint).dispatchEvent(new Event('input'))
      await nextTick()
      await nextTick()
    },
  }
}

const messages = () => toast.mock.calls.map(([text]) => text).filter(Boolean)

test('an amount comes with the offer of the store, and whatever else is taken off stays until there is another one', async () => {
  const bill = await counter()
  await bill.open('100.00')
  expect([bill.due(), bill.text().includes('满100减10')]).toEqual(['90.00', true])
  await bill.type('请输入优惠金额', '95')
  expect([messages(), bill.discount(), bill.due()]).toEqual([['优惠金额不可大于账单金额'], '', '90.00'])
  await bill.type('请输入优惠金额', '5')
  await bill.open('100.00')
  expect(bill.due()).toBe('85.00')

  Object.assign(topScreen()!.state!, { PerformanceList: [{ id: 5, name: '高远', money: '10.00', typed: 0 }] })
  await bill.open('60.00')
  expect([bill.due(), bill.text().includes('店铺满减')]).toEqual(['60.00', false])
  await bill.type('请输入消费备注', '老客户')
  bill.tap('保存')
  await vi.waitFor(() => expect(walkIn).toHaveBeenCalledOnce())
  const { staff_arr_all, ...sent } = walkIn.mock.calls[0]![0]!
  expect(sent).toEqual({
    money: '60.00',
    deposits: '[]',
    discount: '',
    full_minus_id: '',
    remark: '老客户',
    is_print: 0,
    payment_method: '[]',
    due: '60.00',
  })
  expect(JSON.parse(staff_arr_all!)).toMatchObject([{ staff_id: 5, money: '6.00' }])
})

test('a member is named, and his deposit comes off by itself; a method and an employee where the store wants them', async () => {
  storage.set('payment_method_open', true)
  storage.set('commission_staff_open', true)
  const bill = await counter({ users_id: 7 })
  // A trifle does not use it up.
  await bill.open('19.00')
  expect([bill.due(), bill.text().includes('￥1.00 转入余额')]).toEqual(['0.00', true])
  await bill.open('100.00')
  let now = performance.now()
  const save = async () => {
    // The main button rests for two seconds after a tap.
    vi.spyOn(performance, 'now').mockReturnValue((now += 3000))
    bill.tap('保存')
    // It asks for deposits first.
    await new Promise(done => setTimeout(done))
  }
  await save()
  Object.assign(topScreen()!.state!, { PerformanceList: [{ id: 5, name: '高远' }] })
  // The first method is marked, and a second tap takes it back. Neither arrears nor the scan are among them.
  expect(bill.text()).not.toMatch(/方式(5|10)/)
  bill.tap('方式1')
  await save()
  bill.tap('方式2')
  await save()
  expect(messages().slice(0, 2)).toEqual(['请选择员工', '请选择支付方式'])
  await vi.waitFor(() => expect(member).toHaveBeenCalledOnce())
  const paid = { payment_method: '[{"id":2,"money":"70.00"}]', deposits: '[8]' }
  expect(member.mock.calls[0]![0]).toMatchObject({ users_id: 7, full_minus_id: 3, ...paid })
})

test('who has paid a deposit and is no member is looked for when he says so, among those who have come today', async () => {
  const others = ['李女士', '王先生'].map((people, place) => ({ id: 8 + place, booking_id: 4 + place, people, money: '20.00' }))
  const asked = vi.spyOn(ScanPayApi, 'paymentDeposits').mockReturnValue(answer({ list: [others[0]], awaited: [others[1]] }))
  const bill = await counter()
  await bill.open('60.00')
  await vi.waitFor(() => expect(bill.text()).toContain('点击选择顾客'))
  expect(bill.text()).not.toContain('王先生')
  bill.tap('点击选择顾客')
  await nextTick()
  // Nobody has said yet that he has come.
  bill.tap('未确认到店')
  expect(topScreen()!.query).toEqual({ id: 5 })
  asked.mockReturnValue(answer({ list: others, awaited: [] }))
  back()
  await vi.waitFor(() => expect(bill.due()).toBe('40.00'))
  // He would lose the rest of it.
  await bill.open('19.00')
  bill.tap('点击选择顾客')
  await nextTick()
  bill.element.querySelectorAll<HTMLElement>('[role=checkbox]')[1]!.click()
  await nextTick()
  await nextTick()
  expect([bill.due(), messages()[0]]).toEqual(['19.00', '定金多于账单，请先在“收入明细”退还定金'])
})

test('a second tap on the key that opened it books nothing', async () => {
  guardScreens()
  const guard = () => document.querySelector('.second-tap')
  const bill = await counter()
  bill.element.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  await vi.waitFor(() => expect(guard()).toBeNull())
  await bill.open('88.00')
  expect(guard()).toBeTruthy()
})
