import type { SupplyGoods } from '@velmora/contract/mall/supply'
import { expect, test } from 'vitest'
import { findCombination, firstChoice, valuesOf } from './combinations'

const goods = (is_multi_props: 0 | 1, ...names: [string, string][]) =>
  ({ is_multi_props, price: '30.00', sku: names.map(([name, price], id) => ({ id, name, price })) }) as SupplyGoods

test('what is chosen at first', () => {
  expect(firstChoice(goods(1, ['红,小', '30.00'], ['红,大', '30.00'], ['蓝,大', '50.00']))?.id).toBe(1)
  expect(firstChoice(goods(1, ['红', '20.00'], ['蓝', '50.00']))?.id).toBe(0)
  expect(firstChoice(goods(0, ['', '30.00'], ['', '30.00']))?.id).toBe(0)
  expect(firstChoice(goods(0))).toBeUndefined()
})

test('a combination that is not made is none', () => {
  const colours = goods(1, ['红,,小', '30.00'], ['蓝,大', '50.00'])
  expect(findCombination(colours, ['红', '小'])?.id).toBe(0)
  expect(findCombination(colours, ['红', '大'])).toBeUndefined()
  expect(findCombination(goods(0, ['', '30.00']), valuesOf(''))?.id).toBe(0)
})
