import { expect, test } from 'vitest'
import { show } from '@/platform/testing'
import Amount from './Amount.vue'

test.each([
  ['12345.60', '￥12345.60', ['12', '345']],
  ['-1234567.00', '￥-1234567.00', ['1', '234', '567']],
  ['+68', '￥+68', ['68']],
  [0, '￥0', ['0']],
  ['***', '￥***', []],
  [undefined, '￥--', []],
])('%s reads and is copied as %s, in groups', (value, text, groups) => {
  const { element } = show(Amount, { value })
  expect([element.textContent, [...element.querySelectorAll('.money > span')].map(group => group.textContent)]).toEqual([text, groups])
})
