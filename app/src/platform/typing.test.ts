import { expect, test } from 'vitest'
import { listening, put } from './testing'
import { helpTyping } from './typing'

listening(helpTyping)

function entered(html: string) {
  const field = put(html).querySelector('input')!
  field.focus()
  return field
}

/** Presses keys one by one, as a browser tells of them: "<" deletes, "^" goes to the front, and "!" is an amount refused by the app. */
function press(field: HTMLInputElement, keys: string) {
  for (const key of keys) {
    if (key === '^') field.setSelectionRange(0, 0)
    else if (key === '!') field.value = '0'
    else {
      field.dispatchEvent(new Event('beforeinput'))
      const [start, end] = [field.selectionStart!, field.selectionEnd!]
      const from = key === '<' && start === end ? start - 1 : start
      const typed = key === '<' ? '' : key
      field.value = field.value.slice(0, from) + typed + field.value.slice(end)
      field.setSelectionRange(from + typed.length, from + typed.length)
      field.dispatchEvent(new Event('input'))
    }
  }
  return `${field.value.slice(0, field.selectionStart!)}|${field.value.slice(field.selectionStart!)}`
}

const amount = '<input inputmode="decimal">'
const whole = '<input inputmode="numeric">'
const signed = '<p data-signed><input inputmode="text"></p>'
const place = '<p data-decimals="6" data-signed><input inputmode="decimal"></p>'

// oxfmt-ignore
test.each([
  // the field                                 keys             stands
  ['an amount',                        amount, '1。5',          '1.5|'],
  ['no third decimal',                 amount, '12.345',        '12.34|'],
  ['one point',                        amount, '1.2.',          '1.2|'],
  ['no letter, and the cursor stays',  amount, '34^1x2',        '12|34'],
  ['nine digits',                      amount, '1234567890.5',  '123456789.5|'],
  ['no minus',                         amount, '-5',            '5|'],
  ['a minus where one is meant',       place,  '-120.1550701',  '-120.155070|'],
  ['so it does beside letters',        signed, '－5a',          '-5|'],
  ['a 0 gives way',                    amount, '200!20',        '20|'],
  ['a 0 gives way behind the cursor',  amount, '200!^20',       '20|'],
  ['a 0 stands before a point',        amount, '0.05',          '0.05|'],
  ['a 0 comes before a point',         amount, '.5',            '0.5|'],
  ['a 0 that is left of a 10 stays',   amount, '01^1<2',        '2|1'],
  ['a 0 that is left of a 10 stays',   amount, '10^2<3',        '3|10'],
  ['a whole number ends',              whole,  '1.52',          '1|'],
  ['a whole number ends',              whole,  '。5',           '0|'],
  ['deleting lets it begin anew',      whole,  '12.5<3',        '13|'],
  ['a code',  '<input inputmode="tel">',       '01.234',        '01.234|'],
  ['a password', '<input type="password" inputmode="numeric">', '^012345', '012345|'],
])('%s: %s, %s', (_, html, keys, stands) => expect(press(entered(html), keys)).toBe(stands))

test('what is entered anew is replaced, and takes a whole number again', () => {
  const field = entered(whole)
  press(field, '1.5')
  field.blur()
  field.focus()
  expect(press(field, '15')).toBe('15|')
  press(field, '.')
  field.select()
  expect(press(field, '2')).toBe('2|')
})

test('a tap replaces the figure also when the field moves away under the finger; a second tap does not', () => {
  const field = entered('<input inputmode="decimal" value="12.5">')
  const selected = () => [field.selectionStart, field.selectionEnd]
  field.setSelectionRange(2, 2)
  document.body.click()
  expect(selected()).toEqual([0, 4])
  field.setSelectionRange(2, 2)
  field.click()
  expect(selected()).toEqual([2, 2])
})

test('what a keyboard composes is heard, and corrected, once it is finished', () => {
  const field = entered(amount)
  press(field, '0')
  const heard: string[] = []
  field.addEventListener('input', () => heard.push(field.value))
  field.dispatchEvent(new Event('compositionstart'))
  for (const text of ['02', '020']) {
    field.value = text
    field.dispatchEvent(Object.assign(new Event('input'), { isComposing: true }))
  }
  field.dispatchEvent(new Event('compositionend'))
  expect(heard).toEqual(['20'])
})
