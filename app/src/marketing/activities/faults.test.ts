import { expect, test } from 'vitest'
import { bargainFault, groupBuyFault, seckillFault } from './faults'

const period = { start_time: '2027-01-31 09:00', end_time: '2027-02-01 09:00' }
const seckill = { ...period, price: '100', price_activity: '80', stock: '9', quota: '' }
const group = { ...period, price: '100', price_activity: '80', people_number: '3', quota: '1', prescription: 24 }
const bargain = { ...period, price: '100', price_min: '50', help_max: '5', help_min: '5' }
const ends = { end_time: period.start_time }

// oxfmt-ignore
test.each([
  [seckillFault, seckill, {}, undefined],
  [seckillFault, seckill, { price: '', stock: '' }, '请输入原价'],
  [seckillFault, seckill, { price: '0', quota: '9' }, undefined],
  [seckillFault, seckill, { quota: '10' }, '限购数量不能大于活动商品数量'],
  [seckillFault, seckill, ends, '结束时间不能小于开始时间'],
  [groupBuyFault, group, {}, undefined],
  [groupBuyFault, group, { prescription: 0 }, '请选择有效成团时效'],
  [groupBuyFault, group, ends, '结束时间不能小于开始时间'],
  [bargainFault, bargain, {}, undefined],
  [bargainFault, bargain, { price: '', price_min: '' }, '最低价不能大于等于原价'],
  [bargainFault, bargain, { price_min: '100' }, '最低价不能大于等于原价'],
  [bargainFault, bargain, { price_min: '120' }, '最低价不可高于原价'],
  [bargainFault, bargain, { price_min: '', help_max: '120' }, '最高一刀不能大于原价'],
  [bargainFault, bargain, { help_max: '3' }, '最高一刀不可小于最低一刀'],
  [bargainFault, bargain, ends, '结束时间必须大于开始时间'],
] as const)('%o %o %o: %s', (fault, form, typed, message) =>
  expect((fault as (fields: object) => string | undefined)({ ...form, ...typed })).toBe(message))
