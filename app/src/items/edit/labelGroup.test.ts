import { expect, test } from 'vitest'
import { emptyBlock, titlesOf } from './labelGroup'

const block = (title: string, ...names: string[]) => ({ ...emptyBlock(), title, labels: names.map(name => ({ name, price: '0' })) })

test.each([
  ['no block', [], '请添加标签'],
  ['a question without labels', [block('糖度')], '请检查标签信息是否完整'],
  ['labels without a question, beside a complete block', [block('糖度', '全糖'), block(' ', '少冰')], '请输入标签标题名'],
  [
    'empty blocks are left out',
    [block('糖度', '全糖'), block(''), block('温度')],
    [{ title: '糖度', labels: [{ name: '全糖', price: '0' }] }],
  ],
  [
    'a label that was typed and not confirmed counts',
    [{ ...block('糖度'), inputTitle: '加糖 ', inputPrice: '2' }],
    [{ title: '糖度', labels: [{ name: '加糖', price: '2' }] }],
  ],
])('%s', (_, blocks, saved) => expect(titlesOf(blocks)).toEqual(saved))
