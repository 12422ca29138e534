import { expect, test, vi } from 'vitest'
import { show } from '@/platform/testing'
import { helpTyping } from '@/platform/typing'
import SearchField from './SearchField.vue'

test('"搜索" on the keyboard searches, as the end of a scanned code does', () => {
  helpTyping()
  const onSearch = vi.fn()
  const { element } = show(SearchField, { modelValue: '护手霜', onSearch })
  const enter = Object.assign(new KeyboardEvent('keypress', { key: 'Enter', bubbles: true }), { keyCode: 13 })
  element.querySelector('input')!.dispatchEvent(enter)
  expect(onSearch).toHaveBeenCalledWith('护手霜', false)
})
