import type { LevelItem } from '@velmora/contract/members/levels'
import { expect, test } from 'vitest'
import { emptyGrade, gradeBody, gradeFault, ownPrice, type LevelItemRow } from './grade'

// oxfmt-ignore
test.each([
  ['9',    90],
  ['8.5',  85],
  ['8.3',  83],
  ['10',   100],
  ['',     100],
  ['0',    100],
  ['-1',   100],
])('%s折 is sent as %d', (rate, sent) => expect(gradeBody({ ...emptyGrade, goods_radio: rate }, undefined, [], []).goods_radio).toBe(sent))

test('what keeps a grade from being saved', () => {
  const gold = { ...emptyGrade, name: '金卡' }
  const faults = [{ name: ' ' }, { zd_radio: '10.5' }, { self_advance: 1 as const }, { money: '-1' }].map(fields =>
    gradeFault({ ...gold, ...fields }),
  )
  expect(faults).toEqual(['请输入等级名称 ', '折扣力度不能大于10', '请输入消费金额', ''])
})

test('of a grade that exists only what was changed is sent: its rates, and single items with what is said of them', () => {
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
  const rows = [rated, priced, plain].map(row => ({ ...row, ...ownPrice(row) }))
  const before = { ...emptyGrade, name: '金卡', goods_radio: '9.00' }
  const sent = (now: object, chosen: LevelItemRow[]) => gradeBody({ ...before, ...now }, before, chosen, [])
  expect(sent({ goods_radio: '9' }, rows)).toEqual({ changed_products: '[]', users_ids: '' })
  const said = [
    { ...rows[0]!, radio: '' },
    { ...rows[1]!, current: '0' as const, radio: '7' },
    { ...rows[2]!, money: '20', current: '1' as const },
  ]
  const { changed_products, ...rates } = sent({ service_radio: '8' }, said)
  expect(rates).toEqual({ service_radio: 80, users_ids: '' })
  expect(JSON.parse(changed_products!)).toEqual([
    { product_id: 1, type: 0, price: null, radio: null },
    { product_id: 2, type: 0, price: null, radio: 70 },
    { product_id: 3, type: 1, price: '20', radio: null },
  ])
})
