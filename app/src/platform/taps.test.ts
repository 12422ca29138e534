import { expect, test, vi } from 'vitest'
import { back, open } from './stack'
import { guardScreens, helpPressing } from './taps'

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

test('a row that is no button of the browser takes Enter and Space as one, but leaves them to the field in it', () => {
  helpPressing()
  const row = document.createElement('div')
  row.innerHTML = '<input>'
  row.setAttribute('role', 'button')
  const opened = vi.fn()
  row.addEventListener('click', opened)
  document.body.append(row)
  const press = (key: string, on: Element = row) => on.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
  expect([press('Enter'), press(' '), press('Tab'), press(' ', row.firstElementChild!)]).toEqual([false, false, true, true])
  expect(opened).toHaveBeenCalledTimes(2)
  row.remove()
})
