import { CardKind } from '@velmora/contract/codes'
import { expect, test, vi } from 'vitest'
import { ApiCatalogue } from '@/api/catalogue'
import { screens, topScreen } from '@/platform/stack'
import { show } from '@/platform/testing'
import ChooseCard from './ChooseCard.vue'

test('another stored value pays what is in the cart beneath; counts have a screen of their own', async () => {
  const card = (id: number, card_type: CardKind, name: string) => ({ id, card_type, card: { name }, use_money: '50.00', surplus_number: 3 })
  const list = [card(1, CardKind.discount, '八折卡'), card(2, CardKind.choice, '任选卡')]
  const data = { list, total: 2, user: { money: '0.00', total: 0 } }
  vi.spyOn(ApiCatalogue, 'usersCard').mockResolvedValue({ data: { code: 0, msg: '', data } } as never)
  const choose = async (name: string, beneath: object) => {
    const { text, tap } = show(ChooseCard, { margin: 60 }, beneath, { id: 7 })
    await vi.waitFor(() => expect(text()).toContain(name))
    tap(name)
    return [screens.length, topScreen()!.path.split('/').at(-1)]
  }
  const cart = { payingCard: {} }
  expect(await choose('八折卡', cart)).toEqual([1, 'login'])
  expect(cart.payingCard).toMatchObject({ id: 1 })
  expect(await choose('任选卡', cart)).toEqual([3, 'MemberConsumptiontwo'])
  expect(await choose('八折卡', {})).toEqual([3, 'MemberConsumptiontwoStored'])
})

test('a card that is worth nothing any more can be deleted, a paused one cannot', async () => {
  const card = { card_type: CardKind.duration, card: { name: '月卡' }, surplus_number: 3, products: [], suspend_time: 0, is_expire: 0 }
  const end_time = Date.now() / 1000 + 86_400
  const list = [
    { ...card, id: 1, end_time, suspend_time: 5 },
    { ...card, id: 2, end_time: 9, is_expire: 1 },
  ]
  const data = { list, total: 2, user: { money: '0.00', total: 0 } }
  vi.spyOn(ApiCatalogue, 'usersCard').mockResolvedValue({ data: { code: 0, msg: '', data } } as never)
  const { element } = show(ChooseCard, { margin: 60 }, {}, { id: 7 })
  const buttons = () => [...element.querySelectorAll('button')].filter(one => one.textContent === '删除')
  await vi.waitFor(() => expect(buttons()).toHaveLength(1))
  expect(buttons()[0]!.parentElement!.textContent).toContain('已过期')
})
