import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { ApiCatalogue, HandCardApi, ScanPayApi } from '@/api/catalogue'
import roomBill from '@/pages/tabbar/home/Roomandtableconsumption/billDetails.vue'
import handBill from '@/pages/tabbar/home/Roomandtableconsumption/hand/handDetails/billDetails.vue'
import handCheckout from '@/pages/tabbar/home/Roomandtableconsumption/hand/handDetails/handSettleAccounts.vue'
import manyShop from '@/pages/tabbar/home/Roomandtableconsumption/manyShop.vue'
import * as dialogs from '@/platform/dialogs'
import { topScreen } from '@/platform/stack'
import { show } from '@/platform/testing'
import HandCardFloor from './floor/HandCardFloor.vue'
import type { PickedUnits } from './useHandCards'

const reply = (data: unknown) => Promise.resolve({ data: { code: 0, msg: '', data } }) as never

test('items go with the order for which they were picked, whatever the screen beneath has loaded since', async () => {
  vi.spyOn(ApiCatalogue, 'classAll').mockReturnValue(reply({ all: [] }))
  for (const list of ['product', 'card'] as const) vi.spyOn(ApiCatalogue, list).mockReturnValue(reply({ list: [], total: 0 }))
  const posted = vi.spyOn(ApiCatalogue, 'roomconsumepost').mockReturnValue(reply(null))
  const order = { id: 3, room_id: 4, consume_id: 9, revision: 5, post_data: { artificers: [] } }
  const page = { room_consume: { ...order, revision: 6 } }
  show(manyShop, {}, page, { type: 'parent', toPage: 'details', list: '[]', order }).tap('选好了')
  await vi.waitFor(() => expect(posted).toHaveBeenCalledTimes(1))
  expect(JSON.parse(posted.mock.calls[0]![0].rooms)).toMatchObject([{ revision: 5 }])
})

test('items go to the hand card for which they were picked, also when another has taken its place', async () => {
  const card = (id: number) => ({ id, number: `A${id}`, current_order_id: id, order: { revision: 1, created_at: '', product: [] } })
  vi.spyOn(HandCardApi, 'handcardList').mockReturnValue(reply({ list: [card(1), card(2)] }))
  const ordered = vi.spyOn(HandCardApi, 'handcardOrder').mockReturnValue(reply(null))
  const { text, tap } = show(handBill, {}, undefined, { id: '1,2' })
  const page = topScreen()!.state as { handCardList: object[]; postOrder: (picked: PickedUnits) => void }
  await vi.waitFor(() => expect(text()).toContain('A1'))
  tap('添加项目')
  page.handCardList = [card(2), card(1)]
  page.postOrder({ products: [{ product_id: 7, number: 1 }], index: 0 })
  expect(ordered.mock.calls[0]![0]).toMatchObject({ hand_card_id: 1, order_id: 1 })
})

test('a hand card that was chosen is given up with its guest', async () => {
  const card = { id: 1, number: 'A1', duration_type: 0, current_order_id: 1, order: { start_time: 1, product: [] } }
  const cards = vi.spyOn(HandCardApi, 'handcardList').mockReturnValue(reply({ list: [card] }))
  const { element, text, tap } = show(HandCardFloor, { shown: true })
  await vi.waitFor(() => expect(text()).toContain('A1'))
  element.querySelector('article')!.click()
  await vi.waitFor(() => expect(text()).toContain('去结账'))
  cards.mockReturnValue(reply({ list: [{ ...card, current_order_id: 0, order: null }] }))
  vi.spyOn(dialogs, 'confirmed').mockResolvedValue(true)
  tap('关牌')
  await vi.waitFor(() => expect(text()).not.toContain('去结账'))
})

test('the total of hand cards is by list, whatever their member pays, and he stays while more is added', async () => {
  const unit = {
    product_id: 7,
    product: { name: '足疗', attr_name: '' },
    number: 1,
    price: '98.00',
    old_price: '118.00',
    staffs: [],
    addons: [],
  }
  const card = { id: 1, number: 'A1', current_order_id: 1, order: { created_at: '', product: [unit] } }
  const offers = { coupon_discount_canuse: [], coupon_full_minus_canuse: [], full_minus: [] }
  const quote = { ...offers, hand_card: [card], total: '118.00', real_collect: '98.00' }
  vi.spyOn(HandCardApi, 'handcardCommissionApi').mockReturnValue(reply(quote))
  vi.spyOn(ApiCatalogue, 'paymentmethod').mockReturnValue(reply({ payment: [] }))
  vi.spyOn(ScanPayApi, 'paymentDeposits').mockReturnValue(reply({ list: [], awaited: [] }))
  const bill = {}
  const open = () => show(handCheckout, {}, bill, { handCardList: JSON.stringify([card]) })
  const { text } = open()
  await vi.waitFor(() => expect(text()).toMatch(/原价合计:\s*￥118.00/))

  // Something was forgotten: he pays all the same.
  Object.assign(topScreen()!.state!, { orderOBj: { id: 5, name: '周姐' } })
  await nextTick()
  expect(open().text()).toContain('周姐')
})

const start_time = 1_800_000_000
const answer = (total: string, price_config: object | null = { id: 1 }, hand_card: object[] = []) =>
  reply({
    room: { id: 4, name: '茉莉', price_config },
    room_consume: { id: 3, start_time, suspend_time: 0, suspend_minute: 0, total, products: [], artificers: [] },
    consume: { id: 9, remark: '', user: null },
    hand_card,
  })

test('a room that charges nothing but its time has a bill, whose total goes on with it and is not closed unseen', async () => {
  vi.useFakeTimers({ now: start_time * 1000 })
  vi.spyOn(ApiCatalogue, 'roomconsumeinforoom').mockReturnValueOnce(answer('0.00')).mockReturnValue(answer('2.00'))
  const { text, tap } = show(roomBill, {}, undefined, { id: 4 })
  await vi.advanceTimersByTimeAsync(1000)
  expect(text()).toMatch(/添加会员.*合计：￥0\.00/)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(text()).toMatch(/时长：1分钟.*合计：￥2\.00/)
  const asked = vi.spyOn(dialogs, 'confirmed').mockResolvedValue(false)
  tap('关台')
  expect(asked).toHaveBeenCalledWith(expect.stringContaining('￥2.00尚未结账'))
  vi.useRealTimers()
})

test('a member can pay for guests of a room who have all on their hand cards', async () => {
  const line = {
    product_id: 7,
    product: { name: '足疗', attr_name: '', price: '98.00' },
    total: '98.00',
    number: 0.5,
    addon_price: '0.00',
    staffs: [],
    addons: [],
  }
  const card = { id: 1, number: 'A1', current_order_id: 1, order: { created_at: '', product: [line] } }
  vi.spyOn(ApiCatalogue, 'roomconsumeinforoom').mockReturnValue(answer('0.00', null, [card]))
  const { text } = show(roomBill, {}, undefined, { id: 4 })
  await vi.waitFor(() => expect(text()).toMatch(/添加会员.*合计：￥49\.00/))
})
