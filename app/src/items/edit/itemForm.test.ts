import { expect, test } from 'vitest'
import { bodyOf, emptyItem, problemOf, type ItemForm } from './itemForm'

const item = (fields: Partial<ItemForm>) => ({ ...emptyItem(), price: '68', ...fields })

test.each<[string, 1 | 2, Partial<ItemForm>, string | undefined]>([
  ['a price is enough', 1, {}, undefined],
  ['no price, even when the mall names none', 1, { price: '', wx_price_type: 1 }, '请输入销售价格'],
  ['goods for no points', 1, { switchIntegral: true, integral: '0' }, '请输入兑换本商品所需积分或关闭积分兑换开关'],
  ['a service for no points', 2, { switchIntegral: true }, '请输入兑换本服务所需积分或关闭积分兑换开关'],
  ['a box without a count', 1, { is_taohe: 1 }, '请输入服务次数'],
  ['a box without limit, its points forgotten', 1, { is_taohe: 1, number_type: 2, switchIntegral: true }, undefined],
])('%s', (_, kind, fields, problem) => expect(problemOf(item(fields), kind)).toBe(problem))

test('points count only while they are switched on', () => {
  expect(bodyOf(item({ switchIntegral: true, integral: '100' }), 1).integral).toBe('100')
  expect(bodyOf(item({ integral: '100' }), 1).integral).toBe(0)
})
