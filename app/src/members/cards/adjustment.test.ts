import type { CardKind } from '@velmora/contract/codes'
import type { CardAdjustLogEntry } from '@velmora/contract/sales/records'
import { expect, test } from 'vitest'
import { figureOf, hasDetail } from './adjustment'

const entry = (overrides: Partial<CardAdjustLogEntry>) =>
  ({
    card_type: '',
    type: 0,
    type_name: '手动调整',
    before: '0.00',
    after: '0.00',
    value: '0.00',
    field: '',
    ...overrides,
  }) as CardAdjustLogEntry

test.each<[Partial<CardAdjustLogEntry>, string, string]>([
  [{ card_type: 5, before: '9.00', after: '10.00', value: '1.00' }, '+1次', 'gain'],
  [{ card_type: 1, before: '5.00', after: '3.00', value: '-2.00' }, '-2次', 'loss'],
  [{ value: '-50.00' }, '￥-50.00', 'loss'],
  [{ value: '50.00' }, '+￥50.00', 'gain'],
  [{ card_type: 4, value: '50.00' }, '￥50.00', 'gain'],
  [{ card_type: 3, type_name: '调整时长', value: '2.50' }, '+3天', 'gain'],
  [{ card_type: 3, type_name: '调节用户项目次数', before: '1', after: '4', value: '3' }, '+3次', 'gain'],
  [{ card_type: 3, type_name: '暂停计时' }, '暂停计时', 'gain'],
  [{ card_type: 6, type: 34, type_name: '调整时长', value: '-7.00' }, '调整时长:-7天', 'loss'],
  [{ card_type: 6, type: 35, type_name: '调整等级', field: '银卡' }, '调整等级-银卡', ''],
  [{ type: 35, type_name: '调整等级', field: '无' }, '调整等级-无', ''],
  [{ card_type: 6, type: 36, type_name: '改为永久' }, '改为永久', ''],
  [{ card_type: 1, type_name: '卡项作废' }, '卡项作废', 'loss'],
  [{ card_type: 1, type_name: '卡项作废', before: '3', value: '-3' }, '-3次', 'loss'],
  [{ card_type: 3, type_name: '卡项作废', before: '99999999.00', value: '-99999999.00' }, '不限次数', 'loss'],
  [{ type_name: '调整有效期', field: '永久' }, '调整有效期', ''],
])('%j reads %s', (more, text, tone) => expect(figureOf(entry(more))).toEqual({ text, tone }))

test('counts name their item', () => {
  const named = (card_type: CardKind, type_name: string) => hasDetail(entry({ card_type, type_name, field: '理发' }))
  expect([named(1, '手动调整'), named(3, '调整时长'), named(3, '调节用户项目次数')]).toEqual([true, false, true])
})
