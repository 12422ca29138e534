import { expect, test, vi } from 'vitest'
import { back, open } from './stack'
import { guardScreens } from './taps'

const guard = () => document.querySelector<HTMLElement>('.second-tap')

test('a second tap presses nothing of the screen that has come to lie under it, except to go back further', async () => {
  guardScreens()
  open('/pages/login/login')
  const [button, backButton] = [document.createElement('button'), document.createElement('button')]
  backButton.className = 'back'
  document.body.append(button, backButton)
  const tap = (on: HTMLElement) => on.dispatchEvent(new PointerEvent('pointerdown', { clientX: 40, clientY: 700, bubbles: true }))
  tap(button)
  open('/pages/tabbar/home/index')
  expect(guard()!.style).toMatchObject({ left: '40px', top: '700px' })
  await vi.waitFor(() => expect(guard()).toBeNull())
  tap(backButton)
  back()
  expect(guard()).toBeNull()
  // What others put beside them stays.
  button.remove()
  backButton.remove()
})
