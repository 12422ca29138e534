import type { ConsumptionRecordType, PaymentMethodId } from '@velmora/contract/codes'
import type { Statistics } from '@velmora/contract/reports/statistics'
import { beforeAll, expect, test } from 'vitest'
import { expend } from '../finance/schema'
import { record_pay, record_product, records } from '../sales/schema'
import { exampleShop } from '../sales/testing'
import { commission } from '../staff/schema'

const { shop, db, X, A, S, G } = await exampleShop()
shop.setTime('2026-03-04T18:00:00+08:00')

/** A bill, paid by these methods. */
async function bill(
  time: string,
  type: ConsumptionRecordType,
  pay: Record<number, string>,
  overrides: Partial<typeof records.$inferInsert> = {},
) {
  const income = Object.entries(pay)
    .reduce((sum, [method, money]) => sum + (method === '5' ? 0 : Number(money)), 0)
    .toFixed(2)
  const [made] = await db
    .insert(records)
    .values({
      store_id: shop.store,
      type,
      users_id: X,
      money: income,
      real_collect: income,
      income,
      created_at: new Date(`${time}+08:00`),
      ...overrides,
    })
    .returning()
  const sharedColumns = { store_id: made!.store_id, record_id: made!.id, created_at: made!.created_at }
  for (const [method, money] of Object.entries(pay))
    await db.insert(record_pay).values({ ...sharedColumns, payment_id: Number(method) as PaymentMethodId, money })
  return sharedColumns
}

beforeAll(async () => {
  const service = await bill('2026-03-04T09:00', 5, { 1: '60.10', 4: '40.00', 5: '20.00' })
  const goods = await bill('2026-03-04T00:00', 3, { 4: '10.00' })
  await bill('2026-03-04T10:00', 1, { 2: '500.00' })
  await bill('2026-03-04T11:00', 5, { 1: '25.00' }, { is_wx_order: 1 })
  await bill('2026-03-04T12:00', 5, { 4: '999.00' }, { refund: 1 })
  await bill('2026-03-04T12:00', 5, { 4: '888.00' }, { store_id: (await shop.stranger()).store })
  await bill('2026-03-03T23:59', 5, { 4: '1.00' })
  await bill('2026-03-01T12:00', 5, { 4: '2.00' })
  await bill('2026-02-28T12:00', 5, { 4: '4.00' })
  await db.insert(record_product).values([
    { ...service, product_id: S, name: 'S', use_number: '1', cost: '5.00' },
    { ...goods, product_id: G, name: 'G', use_number: '2', cost: '30.00' },
    // Half a cent is one in each line, so that days add up to their week.
    ...[1, 2].map(() => ({ ...goods, product_id: G, name: 'G', use_number: '0.5', cost: '0.01' })),
  ])
  const spent = { store_id: shop.store, time_date: '2026-03-04', money: '30.00' }
  await db
    .insert(expend)
    .values([spent, { ...spent, is_cost: 0 }, { ...spent, time_date: '2026-03-05' }, { ...spent, deleted_at: new Date() }])
  await db.insert(commission).values({ ...service, staff_id: A, scene: 6, achievement_type: 2, money: '12.00', achievement: '100.10' })
})

test('the home tab gets what came in, by days that begin at midnight', async () => {
  const total = (money: string) => ({ total: money })
  const figures = await shop.call('/tongji', { type: 'index1_2' })
  expect(figures).toMatchObject({
    today: total('635.10'),
    yesterday: total('1.00'),
    week: total('636.10'),
    month: total('638.10'),
    lastMonth: total('4.00'),
  })
})

test('the statistics tab divides the same income by kind and by method, and reckons the profit', async () => {
  expect(await shop.call('/tongji', { type: 'new_app' })).toMatchObject({
    total: '635.10',
    sk_price: '500.00',
    kk_price: '10.00',
    fkk_price: '100.10',
    wsc_price: '25.00',
    total_profit: '528.08',
    total_prize: '100.10',
    pay: [
      { id: 2, name: '支付宝', value: '500.00' },
      { id: 1, name: '微信', value: '85.10' },
      { id: 4, name: '现金', value: '50.00' },
    ],
  })
  const unnamed = await shop.call('/users/record/consume/fast', { money: '7' })
  expect(((await shop.call('/tongji', { type: 'new_app' })) as Statistics['new_app']).pay.at(-1)).toMatchObject({ id: 0, value: '7.00' })
  await shop.call('/log/refund', { id: unnamed.id })
})

test('whoever may not see them gets no figures', async () => {
  const operator = await shop.operator('cash')
  expect(await operator.call('/tongji', { type: 'index1_2' })).toMatchObject({ today: { total: '0.00' }, month: { total: '0.00' } })
  await expect(operator.call('/tongji', { type: 'new_app' })).rejects.toThrow('您无此权限')
  const counter = await shop.operator('shopCount')
  expect(await counter.call('/tongji', { type: 'new_app' })).toMatchObject({ total: '635.10', total_profit: '0.00', total_prize: '0.00' })
})
