import type { LevelItem, LevelItemOverride } from '@velmora/contract/members/levels'
import { expect, test } from 'vitest'
import { emptyGrade, gradeBody, gradeFault, overrides, ownPrice } from './grade'

// oxfmt-ignore
test.each([
  ['9',    90],
  ['8.5',  85],
  ['8.3',  83],
  ['10',   100],
  ['',     100],
  ['0',    100],
  ['-1',   100],
])('%s折 is sent as %d', (said, sent) => expect(gradeBody({ ...emptyGrade, goods_radio: said }, '', [], []).goods_radio).toBe(sent))

test('what keeps a grade from being saved', () => {
  const gold = { ...emptyGrade, name: '金卡' }
  const faults = [{ name: ' ' }, { zd_radio: '10.5' }, { self_advance: 1 as const }, { money: '-1' }].map(fields =>
    gradeFault({ ...gold, ...fields }),
  )
  expect(faults).toEqual(['请输入等级名称 ', '折扣力度不能大于10', '请输入消费金额', ''])
})

test('overrides: as shown in the rows, without empty ones; stored ones of other items stay', () => {
  const item = (id: number, level_set: LevelItem['level_set']): LevelItem => ({
    id,
    type: 1,
    name: '',
    attr_name: '',
    image: '',
    price: '100.00',
    level_set,
  })
  const rated = item(1, { type: 0, radio: 85, price: null })
  const priced = item(2, { type: 1, radio: null, price: '50.00' })
  const plain = item(3, { type: null, radio: null, price: null })
  const stored: LevelItemOverride[] = [
    { product_id: 1, type: 0, radio: 85, price: null },
    { product_id: 9, type: 1, radio: null, price: '9.00' },
  ]
  const rows = [rated, priced, plain].map(row => ({ ...row, ...ownPrice(row) }))
  expect(overrides(rows, stored)).toEqual([stored[0], { product_id: 2, type: 1, price: '50.00', radio: null }, stored[1]])
  // The other kind was chosen, and nothing typed.
  expect(overrides([{ ...rows[0]!, current: '1' }], stored)).toEqual([stored[1]])
})
