import { expect, test, vi } from 'vitest'
import { ApiCatalogue, RoomReportApi, ScanPayApi } from '@/api/catalogue'
import fullReducedStores from '@/pages/tabbar/home/Roomandtableconsumption/fullReducedStores.vue'
import selectBox from '@/pages/tabbar/home/Roomandtableconsumption/selectBox.vue'
import selectCoupon from '@/pages/tabbar/home/Roomandtableconsumption/selectCoupon.vue'
import { show } from '@/platform/testing'
import { useRoomCheckout } from './useRoomCheckout'

const product = { product: { name: '' } }
const coupons = [
  { id: 4, type: 3, discount: 85, store_coupon_name: '八五折', coupon_product: product },
  { id: 7, type: 1, full: '200.00', reduce: '30.00', store_coupon_name: '满减', coupon_product: product },
]
const offers = [{ id: 9, full: '500.00', minus: '30.00', start_time: 0, end_time: 0 }]

test.each([
  // what is chosen already, what is tapped, and what the bill is told
  [selectCoupon, coupons, 4, [1], { coupon_discount_id: '', coupon_full_minus_id: 7 }],
  [selectCoupon, coupons, 7, [0], { coupon_discount_id: 4, coupon_full_minus_id: '' }],
  [selectCoupon, coupons, 7, [1], { coupon_discount_id: '', coupon_full_minus_id: '' }],
  [selectCoupon, coupons, 99, [], { coupon_discount_id: 4, coupon_full_minus_id: '' }],
  [fullReducedStores, offers, 'xxxx', [], { full_minus_id: '' }],
  [fullReducedStores, offers, 'xxxx', [0], { full_minus_id: 9 }],
  [fullReducedStores, offers, 9, [0], { full_minus_id: '' }],
])('a bill learns which offer lowers it, and is priced anew', (picker, list, current_id, taps, expected) => {
  const bill = { postInfo: {}, couponInfo: {}, fullDecrementInfo: {}, getInfo: vi.fn() }
  const { element, tap } = show(picker, {}, bill, { list: JSON.stringify(list), current_id })
  for (const place of taps) element.querySelectorAll<HTMLElement>('button[role=checkbox], button[role=radio]')[place]!.click()
  tap('确定')
  expect(bill.postInfo).toEqual(expected)
  expect(bill.getInfo).toHaveBeenCalledExactlyOnceWith(1)
})

const reply = (code: number, data: unknown) => Promise.resolve({ data: { code, msg: '', data } }) as never

test('one box set pays a service; one that cannot is refused while another can be taken', async () => {
  const card = (id: number) => ({
    id,
    card_id: id,
    card: { name: `套盒${id}` },
    products: [{ number_type: 2, product: { name: `套盒${id}` } }],
  })
  vi.spyOn(RoomReportApi, 'consumeCardList').mockReturnValue(reply(0, [card(1), card(2)]))
  const priced = vi.spyOn(RoomReportApi, 'consumeDealOrder').mockReturnValueOnce(reply(-1, null))
  priced.mockReturnValue(reply(0, { taohe: [{ staffs: [{ staff_id: 5 }] }] }))
  const slot = { card_id: 0, staffs: [{ staff_id: 5, is_zd: 1, money: '3.00' }] }
  const bill = { taohe: [slot], getResTaohe: vi.fn() }
  const { element, tap } = show(selectBox, {}, bill, {
    list: JSON.stringify([slot]),
    users_id: 8,
    index: 0,
    data: JSON.stringify({ consume_id: 3, taohe: JSON.stringify([slot]) }),
  })
  await vi.waitFor(() => expect(element.textContent).toContain('套盒2'))
  const buttons = (text: string) => [...element.querySelectorAll('button')].filter(one => one.textContent!.trim() === text)
  buttons('扣')[0]!.click()
  await vi.waitFor(() => expect(element.querySelector('[aria-label^=减少]')).toBeTruthy())
  tap('确定')
  await vi.waitFor(() => expect(priced).toHaveBeenCalledTimes(1))
  expect(bill.taohe).toEqual([slot])
  buttons('已用尽')[1]!.click()
  await vi.waitFor(() => {
    if (priced.mock.calls.length < 2) tap('确定')
    expect(bill.getResTaohe).toHaveBeenCalledExactlyOnceWith(0, [{ staff_id: 5 }])
  })
  expect(JSON.parse(priced.mock.calls[1]![0].taohe!)).toEqual([{ card_id: 2, is_used: 1, staffs: [{ staff_id: 5, is_zd: 1 }] }])
  expect(bill.taohe).toMatchObject([{ card_id: 2, product: { id: 2, isActive: true } }])
})

test('whoever served an item does not earn by another that has taken its place', async () => {
  const unit = (product_id: number, staff_id: number) => ({ product_id, staffs: [{ staff_id }] })
  const quote = (...products: object[]) =>
    reply(0, { products, taohe: [], hand_card: [], coupon_discount_canuse: [], coupon_full_minus_canuse: [] })
  vi.spyOn(RoomReportApi, 'consumeDealOrder')
    .mockReset()
    .mockReturnValueOnce(quote(unit(1, 5)))
    .mockReturnValue(quote(unit(2, 6)))
  vi.spyOn(ApiCatalogue, 'paymentmethod').mockReturnValue(reply(0, { payment: [] }))
  vi.spyOn(ScanPayApi, 'paymentDeposits').mockReturnValue(reply(0, { list: [], awaited: [] }))
  let checkout!: ReturnType<typeof useRoomCheckout>
  show({ setup: () => ((checkout = useRoomCheckout({ consume_id: 3, users_id: '' })), () => null) })
  await vi.waitFor(() => expect(checkout.page.list).toHaveLength(1))
  checkout.choose({ sel_money_reward: false })
  await vi.waitFor(() => expect(checkout.page.list).toMatchObject([unit(2, 6)]))
})
