import type { LegacyActions } from '@velmora/contract/reports/imported'
import { expect, test } from 'vitest'
import { testShop } from '../platform/testing'
import { imported_records } from './schema'

const shop = await testShop()
shop.setTime('2026-06-13 17:30')

type Row = typeof imported_records.$inferInsert
const add = async (...rows: Partial<Row>[]) =>
  (
    await shop.service.db
      .insert(imported_records)
      .values(rows.map(row => ({ store_id: shop.store, kind: 1, mobile: '13812345678', created_at: new Date('2026-06-13 10:00'), ...row })))
      .returning()
  ).map(({ id }) => id)
const [topUp, , walkIn] = await add(
  { name: '充值', kind: 2, card_type: 2, money: '500', car_numbers: ['浙A1'] },
  { name: '开卡', kind: 0, card_type: 1, money: '300', created_at: new Date('2026-06-10 23:59:59') },
  { name: '散客', money: '80' },
  { name: '扣卡', card_type: 1, money: '60' },
)

const callLegacy = async <Action extends keyof LegacyActions>(action: Action, sent: Partial<LegacyActions[Action]['sent']>, who = shop) =>
  (await who.call('/curl', { action, ...sent })).data as LegacyActions[Action]['data']

test('old records are listed by what they were, and each opens', async () => {
  const names = async (status: number) =>
    (await callLegacy('getLog', { status, page: 1, count: 20 })).list.map(({ account_info, zl }) => `${account_info.name}${zl}`)
  expect(await Promise.all([0, 1, 2, 3].map(names))).toEqual([
    ['开卡开卡'],
    ['充值续卡'],
    ['扣卡扣卡', '散客扣卡'],
    ['扣卡扣卡', '散客扣卡', '充值续卡', '开卡开卡'],
  ])
  expect(await callLegacy('getLogInfo', { id: walkIn })).toMatchObject({ name: '散客', money: '80.00', createtime: '2026-06-13 10:00:00' })
})

test('the totals of a period have their customers behind them; a last day counts whole', async () => {
  const today = await callLegacy('census', { type: 'tody' })
  expect(today).toMatchObject({ num1: '500.00', num2: '80.00', num3: '60.00', num4: 1 })
  expect(today.list1).toMatchObject([{ id: topUp, search_type: 2, issue: 1, typelist: 0 }])
  expect(today.list4).toMatchObject([{ name: '扣卡', search_type: 1, issue: 1, typelist: 1 }])
  const range = await callLegacy('census', { type: '', start_time: '2026-06-01', end_time: '2026-06-10' })
  expect([range.num1, range.list1.map(({ issue }) => issue)]).toEqual(['300.00', [0]])
})

test('only those see them who may', async () => {
  const stranger = await shop.stranger()
  expect(await stranger.reply('/curl', { action: 'getLogInfo', id: walkIn })).toMatchObject({ code: -1, msg: '数据不存在' })
  const { data } = await stranger.call('/curl', { action: 'getLog', status: 3, id: shop.store })
  expect(data).toMatchObject({ list: [], total: 0 })
  const clerk = await shop.operator()
  expect(await clerk.reply('/curl', { action: 'census', type: 'tody' })).toMatchObject({ code: -1, msg: '您无此权限' })
  expect((await clerk.call('/curl', { action: 'getLogInfo', id: walkIn })).data).toMatchObject({ mobile: '138****5678' })
})
