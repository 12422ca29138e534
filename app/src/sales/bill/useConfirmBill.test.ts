import { expect, test, vi } from 'vitest'
import { createApp, h } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import * as dialogs from '@/platform/dialogs'
import { provideScreen } from '@/platform/screen'
import { back, open, screens, topScreen } from '@/platform/stack'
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

test('whoever goes back to the cart to add an item finds the bill as he left it, and is asked before he leaves that', async () => {
  const confirmed = vi.spyOn(dialogs, 'confirmed').mockReset().mockResolvedValue(false)
  let cart!: ReturnType<typeof useLeftBill>
  show({ setup: () => ((cart = useLeftBill('收银', { cart: { lines: [] }, total: '1' } as never)), () => null) }, {}, {})
  const openBill = (lines: SaleLine[]) => {
    const query = { products: JSON.stringify(cart.lines(lines)), ...cart.query() }
    open(path)
    createApp({ setup: () => (provideScreen(topScreen()!), () => h(page(query))) }).mount(document.createElement('div'))
  }
  openBill([cut])
  const staff = [{ id: 7, name: '苏晴' }]
  Object.assign(bill.list[0]!, { staff, price: '50.00', typed: 1 })
  bill.remark = '老客户'
  back()
  expect([screens.length, confirmed.mock.calls.length]).toEqual([2, 0])
  back()
  expect([screens.length, confirmed.mock.calls.length]).toEqual([2, 1])

  const wash = { ...cut, id: 2, name: '洗发' }
  openBill([wash, cut])
  expect([bill.remark, bill.list]).toMatchObject([
    '老客户',
    [
      { id: 2, price: '60.00', staff: [] },
      { id: 1, price: '50.00', typed: 1, staff },
    ],
  ])
})
