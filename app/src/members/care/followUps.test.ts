import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { show } from '@/platform/testing'
import { dismiss } from '@/platform/topPopup'
import FollowUps from './FollowUps.vue'

test('a tap beside what is being noted of a member loses nothing of it, and neither does the back key', async () => {
  vi.spyOn(ApiCatalogue, 'userstrackall').mockResolvedValue({ data: { code: 0, msg: '', data: { all: [] } } } as never)
  const { element, tap } = show(FollowUps, { users_id: 7 })
  tap('添加跟进记录')
  await nextTick()
  const field = element.querySelector('textarea')!
  field.value = '左颊泛红'
  field.dispatchEvent(new Event('input'))
  const beside = element.querySelector<HTMLElement>('.van-overlay')!
  beside.click()
  expect([dismiss(beside), dismiss(beside)]).toEqual([true, true])
  await new Promise(later => setTimeout(later))
  expect(field.value).toBe('左颊泛红')
})
