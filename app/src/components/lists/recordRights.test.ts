import type { Right } from '@velmora/contract/rights'
import { expect, test, vi } from 'vitest'
import { ApiCatalogue } from '@/api/catalogue'
import Company from '@/pages/tabbar/home/additem/Company.vue'
import { storage } from '@/platform/storage'
import { show } from '@/platform/testing'

test.each<[Right, string]>([
  ['warehousing', '您无此权限'],
  ['editProduct', 'a form'],
])('whoever may not add a record hears it at once: with %s it is %s', async (right, expected) => {
  storage.set('menusRouter', [right])
  vi.spyOn(ApiCatalogue, 'unitAll').mockResolvedValue({
    data: { code: 0, msg: '', data: { all: [{ id: 1, name: '瓶', type: 1 }] } },
  } as never)
  const { element, text } = show(Company)
  await vi.waitFor(() => expect(text()).toContain('瓶'))
  element.querySelector<HTMLElement>('[aria-label=添加]')!.click()
  const answer = () => (element.querySelector('input') ? 'a form' : document.querySelector('.van-toast')?.textContent)
  await vi.waitFor(() => expect(answer()).toBe(expected))
})
