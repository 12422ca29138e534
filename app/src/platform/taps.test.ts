import { expect, test, vi } from 'vitest'
import { open } from './stack'
import { guardSecondTaps } from './taps'

test('a second tap presses nothing of the screen that the first one has opened', async () => {
  guardSecondTaps()
  const guard = () => document.querySelector<HTMLElement>('.second-tap')
  open('/pages/login/login')
  expect(guard()).toBeNull()
  window.dispatchEvent(new MouseEvent('click', { clientX: 40, clientY: 700 }))
  open('/pages/tabbar/home/index')
  expect(guard()!.style).toMatchObject({ left: '40px', top: '700px' })
  await vi.waitFor(() => expect(guard()).toBeNull())
})
