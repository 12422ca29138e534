import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import * as feedback from '@/platform/feedback'
import { topScreen } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { show } from '@/platform/testing'
import PlainSale from './PlainSale.vue'

const answer = (data: unknown, code = 0, msg = '') => Promise.resolve({ data: { code, msg, data } }) as never
const toast = vi.spyOn(feedback, 'toast').mockImplementation(() => {})
const user = { id: 7, name: '王芳' }
const scissors = { id: 1, uuid: 'a', name: '剪发', attr_name: '', price: '68.00', type: 2 }
const info = vi.spyOn(ApiCatalogue, 'usersinfo')
const toMember = vi.spyOn(ApiCatalogue, 'consumealldiscount')
const toAnybody = vi.spyOn(ApiCatalogue, 'recordconsumefastdiscount')

vi.spyOn(ApiCatalogue, 'classAll').mockImplementation(() => answer({ all: [] }))
vi.spyOn(ApiCatalogue, 'product').mockImplementation(() => answer({ list: [scissors], total: 1, current_page: 1, last_page: 1 }))

async function counter(props: object) {
  toMember.mockReset().mockImplementation(() => answer({ data: { product: [scissors], old_total: '68.00', level_price: '58.00' } }))
  toAnybody.mockReset().mockImplementation(() => answer({ full_minus: [] }))
  const sale = show(PlainSale, { ...props })
  await vi.waitFor(() => expect(sale.text()).toContain('剪发'))
  const add = () => sale.element.querySelector<HTMLElement>('[aria-label^=增加]')!.click()
  return { ...sale, add, opened: () => topScreen()!.path.split('/').at(-1) }
}

test('a member whose record did not come is asked for again; nobody else gets his bill', async () => {
  info.mockReset().mockImplementation(() => answer(null, -1, '网络错误'))
  const sale = await counter({ id: 7, car_number: '粤B12345' })
  sale.add()
  sale.tap('确定')
  await vi.waitFor(() => expect(info).toHaveBeenCalledTimes(2))
  expect([toMember.mock.calls, toAnybody.mock.calls]).toEqual([[], []])

  info.mockImplementation(() => answer({ user }))
  await vi.waitFor(() => {
    sale.tap('确定')
    expect(sale.opened()).toBe('indCommodityCheckoutew_fileto')
  })
  await vi.waitFor(() => expect(topScreen()!.query).toMatchObject({ orderOBj: JSON.stringify(user), users_id: 7, car_number: '粤B12345' }))
})

test('a part of a unit is charged as that part, also where units are served one by one', async () => {
  storage.set('goods_number_switch', 1)
  const sale = await counter({})
  sale.tap('确定')
  await vi.waitFor(() => expect(toast).toHaveBeenLastCalledWith('请选择商品或输入消费金额'))
  sale.add()
  await vi.waitFor(() => expect(sale.element.querySelector('[aria-label$=数量]')).toBeTruthy())
  const field = sale.element.querySelector<HTMLInputElement>('[aria-label$=数量]')!
  field.value = '1.5'
  field.dispatchEvent(new Event('input'))
  await nextTick()
  sale.add()
  sale.tap('确定')
  await vi.waitFor(() => expect(topScreen()!.query.products).toBeTruthy())
  expect(sale.opened()).toBe('indCommodityCheckoutew_file')
  expect(toAnybody).toHaveBeenCalledWith({ money: '170.00' })
  expect(JSON.parse(topScreen()!.query.products as string)).toMatchObject([{ id: 1, number: 2.5 }])
})

test('a scanned code is in the cart at once', async () => {
  const sale = await counter({})
  for (const key of [...'6901', 'Enter']) document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  await vi.waitFor(() => expect(sale.text()).toContain('￥68.00确定'))
})
