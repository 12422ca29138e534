import { expect, test } from 'vitest'
import { topScreen } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { show } from '@/platform/testing'
import empty from './empty.vue'
import { toAdd } from './toAdd'

test('where nothing is, whoever may add it is led there', () => {
  const tapped = () => {
    const { element } = show(empty, { add: toAdd('service') })
    element.querySelector('button')?.click()
    return [topScreen()!.path, topScreen()!.query]
  }
  storage.set('is_admin', 0)
  storage.set('menusRouter', ['addStuff'])
  expect(tapped()).toEqual(['/pages/login/login', {}])
  storage.set('menusRouter', ['addProduct'])
  expect(tapped()).toEqual(['/pages/tabbar/home/additem/additem', { itens: 2 }])
})
