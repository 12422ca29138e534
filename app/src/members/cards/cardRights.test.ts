import { CardKind } from '@velmora/contract/codes'
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick, type Component } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { storage } from '@/platform/storage'
import { show } from '@/platform/testing'
import CountCard from './CountCard.vue'
import MoneyCard from './MoneyCard.vue'

const reply = (data: object) => Promise.resolve({ data: { code: 0, msg: '', data } }) as never
vi.spyOn(ApiCatalogue, 'usersinfo').mockImplementation(() =>
  reply({ user: { name: '王芳', mobile: '', avatar: '', money: '30.00', valid_date: '' } }),
)
vi.spyOn(ApiCatalogue, 'usersCardInfo').mockImplementation(({ id: card_type }) =>
  reply({ info: { card_type, surplus_number: 5, end_time: 4_102_416_000, products: [] } }),
)
beforeEach(() => localStorage.clear())

test.each<[string, Component, object, string?]>([
  ['counts', CountCard, { card_id: CardKind.choice }, '调整次数'],
  ['days', CountCard, { card_id: CardKind.duration }, '调整时长'],
  ['a balance', MoneyCard, { users_id: 1 }],
])('%s: whoever may not change what is left has nothing to fill in', async (_, card, props, button) => {
  for (const may of [false, true]) {
    storage.set('menusRouter', may ? ['changeMoneyRemaining'] : [])
    const { text, tap, element, close } = show(card, { ...props })
    await vi.waitFor(() => expect(text()).toMatch(/余5次|调整时长|余额30.00/))
    if (button) tap(button)
    await nextTick()
    expect(element.querySelectorAll('input, textarea').length > 0).toBe(may)
    close()
  }
})
