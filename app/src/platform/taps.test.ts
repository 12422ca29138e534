import { expect, test, vi } from 'vitest'
import { back, open } from './stack'
import { guardScreens } from './taps'

const guard = () => document.querySelector<HTMLElement>('.second-tap')

test('a second tap presses nothing of the screen that has come to lie under it, except to go back further', async () => {
  guardScreens()
  open('/pages/login/login')
  const screen = document.createElement('div')
  screen.innerHTML = '<button class="back"></button><button></button>'
  document.body.append(screen)
  const tap = (place: number) =>
    screen.querySelectorAll('button')[place]!.dispatchEvent(new PointerEvent('pointerdown', { clientX: 40, clientY: 700, bubbles: true }))
  tap(1)
  open('/pages/tabbar/home/index')
  expect(guard()!.style).toMatchObject({ left: '40px', top: '700px' })
  await vi.waitFor(() => expect(guard()).toBeNull())
  tap(0)
  back()
  expect(guard()).toBeNull()
  screen.remove()
})
