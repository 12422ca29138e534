import { expect, test, vi } from 'vitest'
import { createApp, h, type App } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { useCart, type CartLine } from '@/items/choose/useCart'
import type { Variant } from '@/items/choose/variants'
import stashList from '@/pages/tabbar/home/Individualconsumption/stashList.vue'
import * as dialogs from '@/platform/dialogs'
import * as feedback from '@/platform/feedback'
import { provideScreen } from '@/platform/screen'
import { back, open, screens, topScreen } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { show } from '@/platform/testing'
import type { SaleLine } from './saleLine'
import { useConfirmBill } from './useConfirmBill'
import { useLeftBill } from './useLeftBill'

vi.spyOn(ApiCatalogue, 'productSetgoodsInfo').mockResolvedValue(false)

const cut: SaleLine = { id: 1, name: '剪发', price: '60.00', number: 1, staff: [] }
const path = '/pages/login/login'
let bill!: ReturnType<typeof useConfirmBill>
const page = (query: object) => ({
  setup() {
    bill = useConfirmBill(query, { bill: () => ({ type: 'fast' }) })
    return () => null
  },
})

test('whoever leaves a bill without a cart is asked before those who served are forgotten', async () => {
  const confirmed = vi.spyOn(dialogs, 'confirmed').mockReset().mockResolvedValue(false)
  show(page({ products: JSON.stringify([cut]) }))
  const leave = () => topScreen()!.mayLeave!()
  expect(await leave()).toBe(true)
  bill.list[0]!.staff = [{ id: 7, name: '苏晴' }]
  expect(await leave()).toBe(false)
  expect(confirmed).toHaveBeenCalledTimes(1)
})

test("whoever goes back to the cart to add an item finds both as he left them, at today's price, and is asked before he leaves that", async () => {
  const confirmed = vi.spyOn(dialogs, 'confirmed').mockReset().mockResolvedValue(false)
  const cart = useCart()
  const reprice = vi.fn((line: CartLine, price: string) => (line.price = price))
  let linesOfBill!: ReturnType<typeof useLeftBill>
  show({ setup: () => ((linesOfBill = useLeftBill('收银', { cart, reprice, total: '1' } as never)), () => null) }, {}, {})
  let app: App
  const openBill = (split = false) => {
    const query = { products: JSON.stringify(linesOfBill(split)) }
    open(path)
    app = createApp({ setup: () => (provideScreen(topScreen()!), () => h(page(query))) })
    app.mount(document.createElement('div'))
  }
  const leaveBill = () => {
    back()
    app.unmount()
  }
  const item = (id: number, name: string, price: string) => ({ id, name, price }) as Variant

  cart.set(item(1, '剪发', '60.00'), 1)
  openBill()
  const toast = vi.spyOn(feedback, 'toast').mockReset()
  for (const key of [...'6970', 'Enter']) document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  expect(toast).toHaveBeenCalledWith('加商品请返回后再扫')
  const staff = [{ id: 7, name: '苏晴' }]
  Object.assign(bill.list[0]!, { staff, price: '50.00', old_price: '65.00', typed: 1, number: 2 })
  Object.assign(bill, { remark: '老客户', discount: '5', deposits: [8] })
  leaveBill()
  expect([screens.length, confirmed.mock.calls.length]).toEqual([2, 0])
  expect([cart.count, cart.total]).toEqual([2, '130.00'])
  back()
  expect([screens.length, confirmed.mock.calls.length]).toEqual([2, 1])

  cart.set(item(2, '洗发', '20.00'), 1)
  openBill(true)
  const cut = { id: 1, price: '50.00', old_price: '65.00', typed: 1, number: 1, staff }
  expect([bill.remark, bill.discount, bill.deposits, bill.list]).toMatchObject([
    '老客户',
    '5',
    [8],
    [cut, cut, { id: 2, price: '20.00', staff: [] }],
  ])
  leaveBill()

  // The next customer's bill is his own.
  cart.clear()
  cart.set(item(1, '剪发', '65.00'), 1)
  openBill()
  expect([bill.remark, bill.list]).toMatchObject(['', [{ price: '65.00', staff: [] }]])
})

test('whoever is signed in serves his own bills, and takes up those of others as they are', () => {
  storage.set('tokenInfoStaffId', { id: 9, name: '何秀兰', job_id: null })
  const served = [{ id: 7, name: '苏晴', is_zd: 1 }]
  const staffOf = (query: object) => {
    show(page(query))
    return [...bill.list.map(({ staff }) => staff), bill.PerformanceList].map(staff => staff.map(({ id, is_zd }) => [id, is_zd]))
  }
  expect(staffOf({ products: JSON.stringify([cut]) })).toEqual([[[9, 0]], [[9, 0]]])
  expect(staffOf({ products: JSON.stringify([{ ...cut, staff: served }]) })).toEqual([[[7, 1]], []])
  expect(staffOf({ proType: 2, PerformanceList: JSON.stringify(served) })).toEqual([[[7, 1]]])
})

test.each([
  // for whom it was put aside, who is chosen at the checkout by now: who pays
  [null, { id: 7 }, 7],
  [{ id: 8 }, { id: 7 }, 8],
])('of a bill put aside for %o, with %o chosen, %s is asked for the price', async (user, chosen, users_id) => {
  const held = { id: 1, user, order_products: [], staffs: [], deposits: [], money: '15.00', remark: '蓝裤子' }
  vi.spyOn(ApiCatalogue, 'stashlist').mockResolvedValue({ data: { code: 0, msg: '', data: { list: [held], total: 1 } } } as never)
  const quote = vi.spyOn(ApiCatalogue, 'consumealldiscount').mockReset().mockResolvedValue(false)
  const { tap, text } = show(stashList, {}, { user: chosen })
  await vi.waitFor(() => expect(text()).toContain('蓝裤子'))
  tap('蓝裤子')
  await vi.waitFor(() => expect(quote).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ users_id })))
})
