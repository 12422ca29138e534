import { CardKind } from '@velmora/contract/codes'
import { beforeEach, expect, test, vi } from 'vitest'
import { h, nextTick } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import * as dialogs from '@/platform/dialogs'
import { topScreen } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { show } from '@/platform/testing'
import CardSaleForm from './CardSaleForm.vue'
import { useCardSale, type CardSale } from './useCardSale'

const answer = (data: unknown) => Promise.resolve({ data: { code: 0, msg: '', data } }) as never
/** Everybody earns a tenth. */
vi.spyOn(ApiCatalogue, 'productSetgoodsInfo').mockImplementation((({ card }: { card: string }) => {
  const { price, staff } = JSON.parse(card) as { price: string; staff: { id: number }[] }
  return answer([{ staff: staff.map(({ id }) => ({ id, name: id === 1 ? '周敏' : '高远', money: (Number(price) / 10).toFixed(2) })) }])
}) as never)
vi.spyOn(ApiCatalogue, 'paymentmethod').mockReturnValue(answer({ payment: [] }))

beforeEach(() => {
  localStorage.clear()
  storage.set('is_admin', 1)
  storage.set('optIndex', 3)
  storage.set('royalty_method', 2)
})

function open() {
  let sale!: CardSale
  show({ setup: () => ((sale = useCardSale({})), () => null) })
  const says = (text: string) => vi.waitFor(() => expect(sale.FollowCard.stafff).toBe(text))
  return { sale, says }
}

test('whoever sells earns by the amount as it stands, and stays when it changes', async () => {
  storage.set('tokenInfoStaffId', { id: 1, name: '周敏', job_id: null })
  const { sale, says } = open()
  await says('周敏 ')
  sale.FollowCard.money = '100'
  await says('周敏：10.00元，')
  sale.FollowCard.staff = [
    { id: 2, name: '高远' },
    { id: 3, name: '陈静', money: '7', typed: 1 },
  ]
  sale.FollowCard.real_collect = '80'
  await says('高远：8.00元，陈静：7元，')
  sale.FollowCard.staff = []
  sale.FollowCard.money = '200'
  await nextTick()
  expect([sale.FollowCard.real_collect, sale.FollowCard.staff]).toEqual(['200', []])
})

test('sellers whom somebody else has chosen are reckoned anew, too', async () => {
  const { sale, says } = open()
  sale.FollowCard.staff = [{ id: 2, name: '高远', money: '1.00' }]
  sale.FollowCard.money = '300'
  await says('高远：30.00元，')
})

test('the receipt says what was sold, though the form holds something else by now', async () => {
  storage.set('print_ticket', 1)
  storage.set('bluetoothList', [{ id: 'a', brand: 'A', model: '', specification: 58 }])
  vi.spyOn(dialogs, 'showMessage').mockResolvedValue(undefined as never)
  const earlier = { time: '9:05', money: '598.00', data: { id: 7 } }
  vi.spyOn(ApiCatalogue, 'usersCardPost1').mockResolvedValue({ data: { code: -1, msg: '', data: { reason: 'booked', earlier } } } as never)
  const record = vi.spyOn(ApiCatalogue, 'loginfoPc').mockReturnValue(new Promise(() => {}))
  const { sale } = open()
  sale.FollowCard.money = '300'
  await nextTick()
  sale.collect.method = 1
  sale.collect.pay()
  await vi.waitFor(() => expect(record).toHaveBeenCalledWith({ id: 7 }))
})

test('an end that was chosen for stored value does not end what another card brings', async () => {
  const { info } = open().sale
  Object.assign(info, { card_id: 5, card_type: CardKind.value })
  await nextTick()
  info.valid_date = '2040-12-31 23:59:59'
  Object.assign(info, { card_id: 6, card_type: CardKind.equity })
  await nextTick()
  expect(info.valid_date).toBe('')
})

test('a debt that was typed for a top-up is none for the next card', async () => {
  const { sale } = open()
  sale.collect.arrears = true
  sale.optIndex = 1
  await nextTick()
  expect(sale.collect.arrears).toBe(false)
})

test('whoever goes back is asked before a sale that has begun is lost', async () => {
  const confirmed = vi.spyOn(dialogs, 'confirmed').mockResolvedValue(false)
  const { sale } = open()
  const leave = () => topScreen()!.mayLeave!()
  expect(await leave()).toBe(true)
  sale.info.card_id = 5
  expect([await leave(), confirmed.mock.calls.length]).toEqual([false, 1])
})

test('whoever may give no discount sells counts at list price, and names one only where there is none', async () => {
  storage.set('is_admin', 0)
  storage.set('menusRouter', ['addCount'])
  storage.set('optIndex', 2)
  let sale!: CardSale
  const { element } = show({ setup: () => ((sale = useCardSale({})), () => h(CardSaleForm, { sale })) })
  const choose = async (price: string) => {
    sale.FollowCardOne.product = [{ id: 1, name: '洗剪吹', price, number: 3 } as never]
    await nextTick()
    await nextTick()
    const [money, due] = [...element.querySelectorAll<HTMLInputElement>('[type=text][inputmode=decimal]')]
    return [money!.value, money!.readOnly, due!.value, due!.readOnly]
  }
  expect(await choose('38.00')).toEqual(['114.00', true, '114.00', true])
  expect(await choose('0.00')).toEqual(['', false, '', true])
})
