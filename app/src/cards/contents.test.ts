import { expect, test } from 'vitest'
import { contentsOf } from './contents'

test.each<[Record<string, unknown>, string]>([
  [
    {
      type: 1,
      products: [
        ['洗剪吹', 10, 1],
        ['护理', 0, 1],
      ],
    },
    '包含项目：洗剪吹10次+护理',
  ],
  [
    {
      type: 3,
      products: [
        ['洗剪吹', 10, 1],
        ['护理', 0, 2],
      ],
    },
    '包含项目：洗剪吹10次+无限护理',
  ],
  [{ type: 1, products: [['短袖 140', 2, 1]] }, '包含项目：短袖 140x2次'],
  [{ type: 5, products: [['护理', 0, 1]], number_type: 2 }, '服务次数：不限次数用尽为止'],
  [{ type: 5, products: [], number: 8 }, '服务次数：'],
  [{ type: 6, level: { name: '金卡' } }, '权益：金卡'],
  [{ type: 7, number: 8 }, '任选项目：8次'],
  [{ type: 4, usable: '1200.00' }, '可消费金额：1200.00'],
])('%o: %s', ({ products = [], ...card }, text) => {
  const contents = (products as [string, number, number][]).map(([name, number, number_type]) => ({
    product: { name },
    number,
    number_type,
  }))
  expect(contentsOf({ number_type: 1, level: null, usable: '', ...card, products: contents } as never).join('：')).toBe(text)
})
