import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { show } from '@/platform/testing'
import FollowUps from './FollowUps.vue'

test('a tap beside what is being noted of a member loses nothing of it', async () => {
  vi.spyOn(ApiCatalogue, 'userstrackall').mockResolvedValue({ data: { code: 0, msg: '', data: { all: [] } } } as never)
  const { element, tap } = show(FollowUps, { users_id: 7 })
  tap('添加跟进记录')
  await nextTick()
  const field = element.querySelector('textarea')!
  field.value = '左颊泛红'
  field.dispatchEvent(new Event('input'))
  element.querySelector<HTMLElement>('.van-overlay')!.click()
  await new Promise(later => setTimeout(later))
  expect(field.value).toBe('左颊泛红')
})
