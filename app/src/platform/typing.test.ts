import { expect, test } from 'vitest'
import { helpTyping } from './typing'

helpTyping()

// oxfmt-ignore
test.each([
  // the field                                            typed       stands
  ['<input inputmode="decimal">',                         '1。5',     '1.5'],
  ['<input inputmode="decimal">',                         '12.345',   '12.34'],
  ['<input inputmode="decimal">',                         '1.2.',     '1.2'],
  ['<input type="number" inputmode="decimal">',           '12.345',   '12.34'],
  ['<p data-decimals="6"><input inputmode="decimal"></p>', '120.155070', '120.155070'],
  ['<input inputmode="tel">',                             '1.234',    '1.234'],
])('%s takes %s as %s', (html, typed, stands) => {
  document.body.innerHTML = html
  const field = document.querySelector('input')!
  field.value = typed
  field.dispatchEvent(new Event('input'))
  expect(field.value).toBe(stands)
})
