import { afterAll, expect, test, vi } from 'vitest'
import { listening, put } from '../testing'
import { helpTyping } from '../typing'
import { chooseFiles } from './album'
import { fitIPhone } from './iphone'

vi.stubGlobal('navigator', { userAgent: 'Mozilla/5.0 (iPhone; CPU iPhone OS 15_4 like Mac OS X)' })
afterAll(() => document.body.removeAttribute('style'))

test('the app ends where the keyboard begins, and stays as high when fingers zoom', () => {
  put('<meta name="viewport" content="width=device-width">')
  const seen = Object.assign(new EventTarget(), { height: 800, scale: 1 })
  vi.stubGlobal('visualViewport', seen)
  const push = vi.spyOn(window, 'scrollTo')
  fitIPhone()
  const height = (change: Partial<typeof seen>) => {
    Object.assign(seen, change).dispatchEvent(new Event('resize'))
    return document.body.style.height
  }
  expect(height({ height: 460 })).toBe('460px')
  expect(push).toHaveBeenCalledTimes(1)
  expect(height({ height: 230, scale: 2 })).toBe('460px')
  expect(push).toHaveBeenCalledTimes(1)
  expect(height({ height: 800, scale: 1 })).toBe('800px')
})

test('a figure that may fall below zero gets a keypad with a minus, and stays a figure', () => {
  listening(helpTyping)
  const field = put('<input inputmode="numeric" data-signed value="3">').querySelector('input')!
  field.focus()
  expect(field.inputMode).toBe('text')
  for (const text of ['-', '-1', '-1.', '-1.5']) {
    field.dispatchEvent(new Event('beforeinput'))
    field.value = text
    field.dispatchEvent(new Event('input'))
  }
  expect(field.value).toBe('-1')
})

test('the file field stays on the page while the user chooses', async () => {
  const chosen = chooseFiles()
  const field = document.querySelector('input[type=file]')!
  field.dispatchEvent(new Event('cancel'))
  expect(await chosen).toEqual([])
  expect(field.isConnected).toBe(false)
})
