import type { DiscountQuote } from '@velmora/contract/sales/quotes'
import { beforeEach, expect, test, vi } from 'vitest'
import { ApiCatalogue } from '@/api/catalogue'
import { show } from '@/platform/testing'
import { useConfirmBill } from '@/sales/bill/useConfirmBill'
import type { OfferIds } from './choice'
import { useMemberOffers } from './useMemberOffers'

const quote = (overrides: Partial<DiscountQuote> = {}) =>
  ({
    product: [{ price: '60.00', old_price: '68.00' }],
    old_total: '68.00',
    total_real: '50.00',
    money_reward: '5.00',
    coupon_gift_use_ids: ['xxxx'],
    coupon_bargain_price_use_ids: [4, 5],
    coupon_discount_price_use_id: '',
    coupon_full_minus_use_id: 7,
    full_minus: [{ id: 9 }],
    full_minus_use_id: '',
    ...overrides,
  }) as DiscountQuote

type Answer = (code: number, data?: DiscountQuote) => Promise<void>
let asked: [OfferIds & { products: string }, Answer][] = []

beforeEach(() => {
  localStorage.clear()
  asked = []
  vi.spyOn(ApiCatalogue, 'consumealldiscount').mockImplementation((sent => {
    return new Promise(resolve => {
      asked.push([
        sent as never,
        async (code, data) => (
          resolve({ data: { code, msg: '', data: { data } } } as never),
          void (await new Promise(done => setTimeout(done)))
        ),
      ])
    })
  }) as typeof ApiCatalogue.consumealldiscount)
})

function sale() {
  let made!: { bill: ReturnType<typeof useConfirmBill>; offers: ReturnType<typeof useMemberOffers> }
  show({
    setup() {
      const products = JSON.stringify([
        { id: 1, name: '剪发', price: '60.00', old_price: '68.00', number: 1, staff: [], addons: [{ id: 3 }] },
      ])
      const bill = useConfirmBill({ products }, { onlyNamed: true, bill: () => ({ type: 'fkk' }) })
      made = { bill, offers: useMemberOffers(bill, 8, quote()) }
      return () => null
    },
  })
  return made
}

test('a bill goes on asking for what is in use, and for nothing that was refused', () => {
  const { offers } = sale()
  offers.getdiscount()
  const [sent] = asked[0]!
  expect(sent).toMatchObject({
    users_id: 8,
    money: '68.00',
    coupon_gift_ids: 'xxxx',
    coupon_bargain_price_ids: '4,5',
    coupon_full_minus_id: 7,
    full_minus_id: 'xxxx',
    money_reward_switch: 1,
  })
  expect(JSON.parse(sent.products)).toMatchObject([{ id: 1, number: 1, price: '60.00', addons: [3], typed: 0 }])
  expect(offers.chosen()).toMatchObject({ coupon_gift_ids: '', coupon_bargain_price_ids: '4,5', full_minus_id: '' })
})

test('only the newest question counts, and whoever pays waits for its answer', async () => {
  const { bill, offers } = sale()
  offers.coupup(1, '2')
  void offers.choose({ money_reward_switch: 0 })
  const paying = vi.fn()
  void offers.prepare().then(paying)
  const [[, first], [sent, second]] = asked as [(typeof asked)[0], (typeof asked)[0]]
  expect(sent).toMatchObject({ coupon_gift_ids: '2', money_reward_switch: 0 })
  await first(0, quote({ total_real: '1.00' }))
  expect([offers.quote.total_real, paying.mock.calls]).toEqual(['50.00', []])
  await second(0, quote({ total_real: '45.00', product: [{ price: '55.00', old_price: '68.00' }] as never }))
  expect([offers.quote.total_real, bill.list[0]!.price]).toEqual(['45.00', '55.00'])
  await vi.waitFor(() => expect(paying).toHaveBeenCalledWith(true))
})

test('a picker that has asked by itself overtakes the bill; a refused question changes nothing', async () => {
  const { offers } = sale()
  offers.coupup(3, '9')
  offers.getselt(quote({ total_real: '40.00' }))
  await asked[0]![1](0, quote({ total_real: '1.00' }))
  offers.coupup(2, 'xxxx')
  await asked[1]![1](-1)
  expect([offers.quote.total_real, offers.infoIds.coupon_bargain_price_ids, await offers.prepare()]).toEqual(['40.00', '4,5', true])
})
