import { expect, test, vi } from 'vitest'
import { h, nextTick, ref } from 'vue'
import { listening, put, show } from '@/platform/testing'
import { helpTyping } from '@/platform/typing'
import SearchField from './SearchField.vue'

// oxfmt-ignore
test.each([
  ['"搜索" on the keyboard searches',                              200, false],
  ['the end of a scanned code does, too, and the next may follow', 5,   true],
])('%s', async (_, pause, scanned) => {
  listening(helpTyping)
  const onSearch = vi.fn()
  const { element } = show(SearchField, { modelValue: '', onSearch })
  const input = element.querySelector('input')!
  const clock = vi.spyOn(performance, 'now')
  input.focus()
  for (const [place] of [...'6970'].entries()) {
    clock.mockReturnValue(1000 + place * pause)
    input.value = '6970'.slice(0, place + 1)
    input.dispatchEvent(new Event('input'))
    await nextTick()
  }
  input.dispatchEvent(Object.assign(new KeyboardEvent('keypress', { key: 'Enter', bubbles: true }), { keyCode: 13 }))
  expect([onSearch.mock.lastCall, document.activeElement === input]).toEqual([['6970', scanned], scanned])
})

test('what is only typed is not searched yet; the emptied field shows everything again', async () => {
  const onSearch = vi.fn()
  const onUpdate = vi.fn()
  const { element } = show(SearchField, { modelValue: '香皂', onSearch, 'onUpdate:modelValue': onUpdate })
  const input = element.querySelector('input')!
  const type = (text: string) => ((input.value = text), input.dispatchEvent(new Event('input')), nextTick())
  await type('面霜')
  expect(onUpdate).not.toHaveBeenCalled()
  await type('')
  expect([onUpdate.mock.calls, onSearch.mock.calls]).toEqual([[['']], [['', false]]])
})

test('a screen frees the field for the next text; what was found stays until the field is tapped', async () => {
  const [sought, text] = [ref(''), ref('')]
  const onSearch = vi.fn(() => (text.value = ''))
  const { element } = show(() =>
    h(SearchField, {
      modelValue: sought.value,
      'onUpdate:modelValue': wanted => (sought.value = wanted),
      text: text.value,
      'onUpdate:text': typed => (text.value = typed),
      onSearch,
    }),
  )
  const input = element.querySelector('input')!
  input.value = '香皂'
  input.dispatchEvent(new Event('input'))
  await nextTick()
  element.querySelector<HTMLElement>('.go')!.click()
  await nextTick()
  expect([sought.value, input.value, onSearch.mock.calls]).toEqual(['香皂', '', [['香皂', false]]])
  input.dispatchEvent(new Event('blur'))
  expect([sought.value, onSearch.mock.calls.length]).toEqual(['香皂', 1])
  input.click()
  expect([sought.value, onSearch.mock.lastCall]).toEqual(['', ['', false]])
})

// oxfmt-ignore
test.each([
  ['a button that was tapped',   '<button></button>',                       '6970', ''],
  ['a quantity',                 '<input inputmode="numeric" value="2">',   '6970', '2'],
  ['another text',               '<input value="2">',                       undefined, '269706970'],
])('a scanner types two codes at once into %s', (_, html, searched, left) => {
  const onSearch = vi.fn()
  show(SearchField, { modelValue: '', scan: true, onSearch })
  const other = put(html).firstElementChild as HTMLInputElement
  const pressed = vi.fn()
  other.addEventListener('keydown', ({ key }) => key === 'Enter' && pressed())
  for (const key of [...'6970', 'Enter', ...'6970', 'Enter']) {
    other.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
    if (other.matches('input') && key !== 'Enter') other.value += key
  }
  expect([onSearch.mock.lastCall, other.value, pressed.mock.calls.length]).toEqual([searched && [searched, true], left, searched ? 0 : 2])
})
