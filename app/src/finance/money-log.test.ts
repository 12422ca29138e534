import { expect, test } from 'vitest'
import { kindOf, stateOf } from './money-log'

// oxfmt-ignore
test.each([
  // status type order             what it is called
  [1, 0, null,                     '【已完成】扫码收款'],
  [2, 0, [2, 1],                   '【已作废】拼团商品'],
  [3, 1, [1, 3],                   '【非代收】预约定金'],
  [0, 0, [1, 1],                   '【未发货】普通商品'],
  [0, 0, [7, 3],                   '【未核销】自助办卡'],
  [0, 0, [9, 2],                   '积分商品'],
  [0, 1, null,                     '【未到店】预约定金'],
] as const)('status %i, type %i, order %j', (status, type, order, text) => {
  const row = { status, type, order: order && { type: order[0], order_status: order[1] } }
  expect(stateOf(row) + kindOf(row)).toBe(text)
})
