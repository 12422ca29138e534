import type { ProductLabel } from '@velmora/contract/items/labels'
import type { SkuRow } from '@velmora/contract/items/products'
import { expect, test } from 'vitest'
import { totalOf, unitByUnit, useCart } from './useCart'
import { specificationsOf, withLabels, withValues } from './variants'

const sku = (id: number, price: string, attr_name = '', attr_title = '') =>
  ({ id, uuid: 'tea', name: '茶', price, attr_name, attr_title }) as SkuRow
const label = (id: number, name: string, price: string): ProductLabel => ({ id, name, price })

test.each([
  ['one question', ['红', '蓝'], '颜色', [{ title: '颜色', values: ['红', '蓝'] }]],
  ['no question', ['3-5岁', '6-9岁'], '', [{ title: '规格', values: ['3-5岁', '6-9岁'] }]],
  [
    'two questions',
    ['红-S', '红-M', '蓝-M', '蓝-S'],
    '颜色,尺码',
    [
      { title: '颜色', values: ['红', '蓝'] },
      { title: '尺码', values: ['S', 'M'] },
    ],
  ],
  ['no choice', [''], '', []],
])('specifications with %s', (_, names, attr_title, groups) => {
  expect(specificationsOf(names.map((name, id) => sku(id, '1.00', name, attr_title)))).toEqual(groups)
})

test('a combination that does not exist is no specification', () => {
  const rows = [sku(1, '15.00', '大-冰'), sku(2, '12.00', '小-热')]
  expect([withValues(rows, ['小', '热'])?.id, withValues(rows, ['小', '冰']), withValues([sku(3, '9.00')], [])?.id]).toEqual([
    2,
    undefined,
    3,
  ])
})

test('a variant costs its specification and all its labels', () => {
  const tea = withLabels(sku(1, '15.00'), [label(5, '少冰', ''), label(8, '加蜂蜜', '2.00'), label(9, '珍珠', '1.50')])
  expect(tea).toMatchObject({
    price: '18.50',
    old_price: '15.00',
    addon_price: '3.50',
    addon_name: '少冰、加蜂蜜、珍珠',
    addon_id: '5,8,9',
  })
  expect(withLabels(sku(1, '15.00'), [label(5, '少冰', '0.00')])).toMatchObject({ price: '15.00', addon_price: '0.00' })
})

test('the cart has one line for each variant, and counts an item in all of them', () => {
  const cart = useCart()
  const honey = withLabels(sku(1, '15.00'), [label(8, '加蜂蜜', '2.00')])
  const plain = withLabels(sku(1, '15.00'), [label(7, '不加糖', '0')])
  cart.set(honey, 2)
  cart.add(plain)
  cart.add(sku(2, '12.00', '小'))
  cart.add(honey)
  expect(cart.lines.map(line => [line.id, line.addon_id, line.number])).toEqual([
    [1, '8', 3],
    [1, '7', 1],
    [2, undefined, 1],
  ])
  expect([cart.count, cart.total, cart.unitsOf('tea'), cart.units(honey)]).toEqual([5, '78.00', 5, 3])
  cart.set(plain, '')
  cart.set(cart.lines[1]!, '2.5')
  expect([cart.lines.length, cart.total]).toEqual([2, '81.00'])
})

test('labels that are chosen for a scanned item are charged', () => {
  const cart = useCart()
  cart.add(sku(1, '15.00'))
  const honey = withLabels(sku(1, '15.00'), [label(8, '加蜂蜜', '2.00')])
  expect(cart.units(honey)).toBe(1)
  cart.set(honey, 1)
  expect([cart.lines.length, cart.total]).toEqual([1, '17.00'])
  cart.add(sku(1, '15.00'))
  expect([cart.lines.length, cart.total]).toEqual([2, '32.00'])
})

test('a line of several goes out as several, a part of a unit as the last', () => {
  const lines = unitByUnit([
    { number: '2.35', price: '4.00' },
    { number: 1, price: '1.00' },
  ])
  expect(lines.map(line => line.number)).toEqual([1, 1, 0.35, 1])
  expect(totalOf(lines)).toBe('10.40')
})
