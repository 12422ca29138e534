import { expect, test, vi } from 'vitest'
import { back, open } from './stack'
import { guardScreens, helpPressing } from './taps'
import { put } from './testing'

const guard = () => document.querySelector<HTMLElement>('.second-tap')

test('a second tap presses nothing of the screen that has come to lie under it, except to go back further', async () => {
  guardScreens()
  open('/pages/login/login')
  const screen = put('<button class="back"></button><button></button>')
  const tap = (place: number) =>
    screen.querySelectorAll('button')[place]!.dispatchEvent(new PointerEvent('pointerdown', { clientX: 40, clientY: 700, bubbles: true }))
  tap(1)
  open('/pages/tabbar/home/index')
  expect(guard()!.style).toMatchObject({ left: '40px', top: '700px' })
  await vi.waitFor(() => expect(guard()).toBeNull())
  tap(0)
  back()
  expect(guard()).toBeNull()
})

test('a row that is no button of the browser takes Enter and Space as one, but leaves them to the field in it', () => {
  helpPressing()
  const row = put('<input>')
  row.setAttribute('role', 'button')
  const opened = vi.fn()
  row.addEventListener('click', opened)
  const press = (key: string, on: Element = row) => on.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
  expect([press('Enter'), press(' '), press('Tab'), press(' ', row.firstElementChild!)]).toEqual([false, false, true, true])
  expect(opened).toHaveBeenCalledTimes(2)
  const field = row.querySelector('input')!
  expect(field.tabIndex).toBe(0)
  field.readOnly = true
  press('Tab')
  expect(field.tabIndex).toBe(-1)
})
