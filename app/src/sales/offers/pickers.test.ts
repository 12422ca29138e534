import { expect, test, vi } from 'vitest'
import type { Component } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import fullMinus from '@/pages/tabbar/home/expressCheckout/fullMinus.vue'
import fullMinusto from '@/pages/tabbar/home/expressCheckout/fullMinusto.vue'
import selectCoupus from '@/pages/tabbar/home/Individualconsumption/selectCoupus.vue'
import selectCoupusbianr from '@/pages/tabbar/home/Individualconsumption/selectCoupusbianr.vue'
import selectCoupusbianrdiscount from '@/pages/tabbar/home/Individualconsumption/selectCoupusbianrdiscount.vue'
import { show } from '@/platform/testing'

const coupon = (id: number, check = false, type = 4) => ({
  id,
  type,
  check,
  store_coupon_name: `${id}`,
  coupon_product: { product: { name: '' } },
})

/** Taps the choices at these places, then the button. */
function choose(picker: Component, list: unknown, taps: number[], beneath: object, query = {}) {
  const shown = show(picker, {}, beneath, { list: JSON.stringify(list), ...query })
  const choices = shown.element.querySelectorAll<HTMLElement>('button[role=checkbox], button[role=radio]')
  for (const place of taps) choices[place]!.click()
  shown.tap('确定')
}

const gifts = [coupon(12), coupon(13, true), coupon(15)]
const specials = [[coupon(12, true), coupon(13)], [coupon(15, true)]]
test.each([
  ['gifts, in their own order', selectCoupus, gifts, [2, 0], [1, '12,13,15']],
  ['no gift', selectCoupus, gifts, [1], [1, 'xxxx']],
  ['special prices as they were', selectCoupusbianr, specials, [], [2, '12,15']],
  ['one special price for each item', selectCoupusbianr, specials, [1], [2, '13,15']],
  ['no special price', selectCoupusbianr, specials, [0, 2], [2, 'xxxx']],
  ['one special price less for the same item', selectCoupusbianr, [[coupon(12, true), coupon(13, true)]], [0], [2, '13']],
  ['an offer in place of another', fullMinusto, gifts, [0], [3, '12']],
  ['no offer', fullMinusto, gifts, [1], [3, 'xxxx']],
])('a member wants %s', (_, picker, list, taps, expected) => {
  const coupup = vi.fn()
  choose(picker, list, taps, { coupup })
  expect(coupup.mock.calls).toEqual([expected])
})

test.each([
  [[1], { coupon_discount_id: '', coupon_full_minus_id: 2 }],
  [[1, 0], { coupon_discount_id: 1, coupon_full_minus_id: '' }],
  [[0], { coupon_discount_id: '', coupon_full_minus_id: 'xxxx' }],
])('one coupon for the whole bill, tapped at %j, is priced with all else that was chosen', async (taps, asked) => {
  const ask = vi.spyOn(ApiCatalogue, 'consumealldiscount').mockReset()
  ask.mockResolvedValue({ data: { code: 0, msg: '', data: { data: 'price' } } } as never)
  const getselt = vi.fn()
  const infoIds = { users_id: 8, coupon_gift_ids: 'xxxx', full_minus_id: 9, coupon_discount_id: 1 }
  choose(selectCoupusbianrdiscount, [[coupon(1, true, 3)], [coupon(2, false, 1)]], taps, { getselt }, { infoIds: JSON.stringify(infoIds) })
  expect(ask).toHaveBeenCalledWith({ ...infoIds, products: '[]', ...asked })
  await vi.waitFor(() => expect(getselt).toHaveBeenCalledWith('price'))
})

test.each([
  [[], { moneytoatl: '75.00', insufficient_money: '20.00', full_minus_name: '满100减20' }, 0],
  [[0], { moneytoatl: '95.00', insufficient_money: '0.00', full_minus_name: '不参加满减' }, 99_999_999],
  [[1], { moneytoatl: '0.00', insufficient_money: '99.00', full_minus_name: '满100减99' }, 1],
])('the calculator learns what an offer, tapped at %j, leaves to pay', (taps, info, current) => {
  const offers = [20, 99].map((minus, id) => ({ id, full: '100.00', minus: `${minus}.00`, check: !id }))
  const beneath = { info: {}, list: [], current: 5 }
  choose(fullMinus, offers, taps, beneath, { total: '100.00', insufficient_discount: '5' })
  expect(beneath).toMatchObject({ info, current, list: offers.map((_, place) => ({ check: place === current })) })
})
