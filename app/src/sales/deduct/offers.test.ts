import { expect, test, vi } from 'vitest'
import { ApiCatalogue } from '@/api/catalogue'
import fullMinustotoo from '@/pages/tabbar/home/expressCheckout/fullMinustotoo.vue'
import selectCoupusbianrdiscountcopy from '@/pages/tabbar/home/Individualconsumption/selectCoupusbianrdiscountcopy.vue'
import { screens } from '@/platform/stack'
import { show } from '@/platform/testing'
import { useStoredBill, type StoredBill } from './useStoredBill'

const coupon = (id: number, type: number, check = false) => ({
  id,
  type,
  full: '100',
  reduce: '5',
  discount: 85,
  coupon_product: { product: { name: '' } },
  check,
})
const coupons = [[coupon(31, 3, true)], [coupon(11, 1)]]
const offers = [{ id: 7, full: '500.00', minus: '30.00', start_time: 0, end_time: 0, check: true }]

/** The bill uses a discount coupon, the store's offer 7, and reward money. */
const infoIds = JSON.stringify({
  coupon_discount_use_id: 31,
  coupon_full_minus_use_id: '',
  full_minus_use_id: 7,
  money_reward_switch: true,
})
const kept = { users_id: 9, full_minus_id: 7, money_reward_switch: 1 }

test.each([
  ['nothing else', [], { coupon_discount_id: 31, coupon_full_minus_id: '' }],
  ['another coupon', ['满减'], { coupon_discount_id: '', coupon_full_minus_id: 11 }],
  ['none', ['折扣'], { coupon_discount_id: '', coupon_full_minus_id: 'xxxx' }],
])('a bill is priced with the coupon that is chosen: %s', async (_, taps, sent) => {
  expect(await choose(selectCoupusbianrdiscountcopy, coupons, taps)).toEqual({ ...kept, ...sent })
})

test('without the store offer, it keeps its coupon', async () => {
  const sent = { coupon_discount_id: 31, coupon_full_minus_id: '', full_minus_id: 'xxxx' }
  expect(await choose(fullMinustotoo, offers, ['满500减30'])).toEqual({ ...kept, ...sent })
})

/** A price that is refused leaves the choice open; the next one goes to the bill. */
async function choose(page: typeof fullMinustotoo, list: unknown[], taps: string[]) {
  const reply = (code: number) => Promise.resolve({ data: { code, msg: '', data: { data: 'the price' } } }) as never
  const priced = vi.spyOn(ApiCatalogue, 'usersrecordenough').mockReset().mockReturnValueOnce(reply(-1)).mockReturnValue(reply(0))
  const geiinfo = vi.fn()
  const { element, tap } = show(page, {}, { geiinfo }, { list: JSON.stringify(list), infoIds, obj: '{"users_id":9}' })
  for (const text of taps)
    [...element.querySelectorAll<HTMLElement>('[role=radio], [role=checkbox]')].find(one => one.textContent!.includes(text))!.click()
  tap('确定')
  await vi.waitFor(() => expect(priced).toHaveBeenCalledTimes(1))
  expect(geiinfo).not.toHaveBeenCalled()
  await vi.waitFor(() => {
    if (priced.mock.calls.length < 2) tap('确定')
    expect(geiinfo).toHaveBeenCalledExactlyOnceWith('the price')
  })
  return priced.mock.calls[1]![0]
}

test('a lost price is asked for again, with the offers in use; one that is refused leads back to the cart', async () => {
  vi.useFakeTimers()
  const quote = (extra: object) => ({
    coupon_discount_use_id: '',
    coupon_full_minus_use_id: '',
    full_minus_use_id: 7,
    money_reward: '0.00',
    all_product: [],
    ...extra,
  })
  const reply = (code: number, data: object = {}) => Promise.resolve({ data: { code, msg: '', data: { data } } }) as never
  const priced = vi.spyOn(ApiCatalogue, 'usersrecordenough').mockReset()
  priced
    .mockReturnValueOnce(reply(-100001))
    .mockReturnValueOnce(reply(0, quote({ coupon_discount_use_id: 31 })))
    .mockReturnValue(reply(-1))
  let stored!: StoredBill
  const asked = { users_id: 9, users_card_id: null, calculate: 1 as const }
  const updateCommissions = vi.fn()
  show({ setup: () => ((stored = useStoredBill({ list: [], updateCommissions } as never, asked, quote({}) as never)), () => null) }, {}, {})

  expect(stored.info.coupon_full_minus_use_id).toBe('xxxx')
  void stored.usersrecord()
  // A line may have got another price.
  expect(updateCommissions).toHaveBeenCalledOnce()
  await vi.advanceTimersByTimeAsync(1000)
  expect(priced).toHaveBeenCalledTimes(2)
  expect(priced.mock.calls[1]![0]).toMatchObject({ users_id: 9, coupon_full_minus_id: 'xxxx', full_minus_id: 7, money_reward_switch: 0 })
  expect([stored.info.coupon_discount_use_id, stored.info.coupon_full_minus_use_id]).toEqual([31, ''])
  void stored.usersrecord()
  await vi.advanceTimersByTimeAsync(1500)
  expect([stored.info.coupon_discount_use_id, screens.length]).toEqual([31, 1])
  vi.useRealTimers()
})
