import { expect, test } from 'vitest'
import { gb18030 } from './gb18030'
import { wrap } from './layout'

test.each([
  // text, columns, lines
  ['洗剪吹造型', 8, ['洗剪吹造', '型']],
  ['应收68.00元，余额: 1234.50元', 12, ['应收', '68.00元，余', '额:', '1234.50元']],
  ['精油 Lavender 30ml', 10, ['精油', 'Lavender', '30ml']],
  ['AVeryLongBrandName', 8, ['AVeryLon', 'gBrandNa', 'me']],
  ['第一行\n第二行', 32, ['第一行', '第二行']],
])('lines of %s in %i columns', (text, columns, lines) => expect(wrap(text, columns)).toEqual(lines))

test('every character reaches the printer as it reads them, and none commands it', () => {
  const text = 'Aé€￥悦㐀𠮷喆龘😀〇'
  expect(new TextDecoder('gb18030').decode(new Uint8Array(gb18030(text)))).toBe(text)
  expect(gb18030('悦　')).toEqual([0xd4, 0xc3, 0xa1, 0xa1])
  expect(gb18030('王\x1b@\x1dV\x01芳')).toEqual(gb18030('王@V芳'))
})
