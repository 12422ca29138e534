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
vi.spyOn(ApiCatalogue, 'usersCardInfo').mockImplementation(() => reply({ info: { card_type: 7, surplus_number: 5, products: [] } }))
beforeEach(() => localStorage.clear())

test.each<[string, Component, object]>([
  ['counts', CountCard, { card_id: 1 }],
  ['a balance', MoneyCard, { users_id: 1 }],
])('%s: whoever may not change what is left has nothing to fill in', async (_, card, props) => {
  for (const may of [false, true]) {
    storage.set('menusRouter', may ? ['changeMoneyRemaining'] : [])
    const { text, tap, element, close } = show(card, { ...props })
    await vi.waitFor(() => expect(text()).toMatch(/余5次|余额30.00/))
    if (card === CountCard) tap('调整次数')
    await nextTick()
    expect(element.querySelectorAll('input, textarea').length > 0).toBe(may)
    close()
  }
})
