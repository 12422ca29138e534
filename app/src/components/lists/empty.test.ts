import type { Right } from '@velmora/contract/rights'
import { expect, test } from 'vitest'
import { topScreen } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { show } from '@/platform/testing'
import empty from './empty.vue'

test('a text that says where something is added leads there, for those who may add it', () => {
  const item = '/pages/tabbar/home/additem/additem'
  for (const [text, rights, path, query] of [
    ['暂无数据，请在项目商品管理添加', ['addProduct'], item, {}],
    ['暂无服务项目，请在“项目商品”添加', ['addProduct'], item, { itens: 2 }],
    ['暂无数据，请在“预约项目”添加', ['addProduct'], undefined],
    ['暂无会员 请先到“会员管理”添加', [], '/pages/tabbar/home/Fourfunctionsofhomepage/handleCardMember', { addUser: 1, add: 1 }],
    ['暂无数据，可点击右上角“添加”项目商品', ['addProduct'], undefined],
  ] as [string, Right[], string?, object?][]) {
    storage.set('is_admin', 0)
    storage.set('menusRouter', rights)
    const { element } = show(empty, { text })
    element.querySelector('button')?.click()
    expect([text, topScreen()!.path]).toEqual([text, path ?? '/pages/login/login'])
    if (query) expect(topScreen()!.query).toEqual(query)
  }
})
