import { expect, test, vi } from 'vitest'
import { h, ref } from 'vue'
import { show } from '@/platform/testing'
import PasswordPrompt from './PasswordPrompt.vue'

test('a password that was typed and given up does not answer the next question', async () => {
  const asking = ref(true)
  const { element } = show({ setup: () => () => h(PasswordPrompt, { show: asking.value, title: '', busy: false }) })
  const input = element.querySelector('input')!
  input.value = 'secret'
  input.dispatchEvent(new Event('input'))
  asking.value = false
  await vi.waitFor(() => expect(input.value).toBe(''))
})
