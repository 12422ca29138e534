import { expect, test } from 'vitest'
import { isMail } from './mail'

test.each([
  ['boss@shop.cn', true],
  ['lin.yue+members@mail.shop.com.cn', true],
  ['boss @shop.cn', false],
  ['boss@shop', false],
  ['boss@shop.cn ', false],
  ['@shop.cn', false],
])('"%s"', (text, right) => expect(isMail(text)).toBe(right))
