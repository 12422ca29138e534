// A day at the counter, through the real checkouts, and what each report makes of it.
import type { Id } from '@velmora/contract/wire'
import { eq } from 'drizzle-orm'
import { beforeAll, expect, test } from 'vitest'
import { card_types } from '../cards/schema'
import { product } from '../items/schema'
import { users } from '../members/schema'
import { store } from '../platform/schema'
import { exampleShop } from '../sales/testing'

const { shop, db, S, G, A, B, member } = await exampleShop()
const setClock = (time: string) => shop.setTime(`2026-03-04T${time}:00+08:00`)
setClock('09:00')
const branch = await shop.branch()
await db.update(store).set({ number: '0001' }).where(eq(store.id, shop.store))

const list = (...rows: object[]) => JSON.stringify(rows)
const cash = (money: number) => list({ id: 4, money })
const today = { date_type: 'tody' }
/** One of the reports that are asked by their type. */
const report = async (type: string, sent: object = {}, who = shop) =>
  (await who.call('/tongji', { type, ...today, ...sent } as never)) as unknown as Record<string, unknown> & { result: { data: unknown[] } }

let X: Id
let Y: Id

beforeAll(async () => {
  X = (await shop.call('/users/post', { name: '王芳', mobile: '13800001111' })).users_id
  Y = await member('李敏')
  // 500.00 in cash bring 550.00, and 3 services for 240.00 by WeChat.
  await shop.call('/users/card/post1', {
    users_id: X,
    type: 3,
    money: '500',
    send_money: '50',
    real_collect: '500',
    payment_method: cash(500),
  })
  await shop.call('/users/card/post1', {
    users_id: X,
    type: 2,
    product: list({ id: S, number: 3 }),
    money: '240',
    real_collect: '240',
    payment_method: list({ id: 1, money: 240 }),
  })
  const [card] = (await shop.call('/users/card', { users_id: X })).list.filter(({ card_type }) => card_type === 1)
  const counts = { users_id: X, users_card_id: card!.id, users_product: list({ id: S, number: 1 }) }
  setClock('10:00')
  await shop.call('/users/record/consume', { ...counts, staff_arr: list({ product_id: S, staff_id: A, is_zd: 1 }) })
  // The balance pays goods for 150.00.
  await shop.call('/users/record/consume/money', { users_id: X, products: list({ id: G, number: 1 }) })
  // One walk-in pays 100.00, and a member's 150.00 stay owed, of which he pays back 60.00.
  await shop.call('/users/record/consume/fast', {
    products: list({ id: S, number: 1 }),
    staff_arr: list({ product_id: S, staff_id: B }),
    payment_method: cash(100),
  })
  await shop.call('/users/record/consume/all', {
    users_id: Y,
    products: list({ id: G, number: 1 }),
    staff_arr: list({ product_id: G, staff_id: B }),
    remark: '送货上门',
    payment_method: list({ id: 5, money: 150 }),
  })
  await shop.call('/users/repayment', { users_id: Y, money: '60', payment_method: cash(60) })
  setClock('11:00')
  // The other store of the chain takes a count of this store's member, and this one refunds a count and a sale.
  await branch.call('/users/record/consume', counts)
  const { id } = await shop.call('/users/record/consume', counts)
  await shop.call('/log/refund', { id })
  const sale = await shop.call('/users/record/consume/fast', { products: list({ id: S, number: 5 }), payment_method: cash(500) })
  await shop.call('/log/refund', { id: sale.id })
})

test('the income by kind adds up, in the report as on the tab, and its rows add up to it', async () => {
  const totals = await report('all')
  expect(totals).toMatchObject({
    total1: '900.00',
    sk_price: '740.00',
    ks_price: '100.00',
    fkk_price: '60.00',
    kklf_price: '0.00',
    users_count: 3,
    order_count: 5,
    total2: '0.00',
  })
  expect(await report('new_app')).toMatchObject({ total: '900.00', sk_price: '740.00', fkk_price: '160.00' })
  const rows = async (type: string, sent?: object) =>
    ((await report(type, sent)).data as { real_collect: string; refund: number }[]).map(
      row => `${row.real_collect}${row.refund ? ' 退' : ''}`,
    )
  expect(await rows('sk')).toEqual(['240.00', '500.00'])
  expect(await rows('ks')).toEqual(['500.00 退', '60.00', '0.00', '100.00'])
  expect(await rows('kklf')).toEqual([])
  expect(await rows('store_all', { search: '王芳' })).toEqual(['240.00', '500.00'])
  expect(await rows('store_all', { search: '上门' })).toEqual(['0.00'])
  expect(await rows('ks', { search: 's' })).toEqual(['500.00 退', '100.00'])
})

test('what came in by one method, with the bill behind each payment', async () => {
  const paid = await report('pay_method', { payment_id: 4 })
  expect(paid).toMatchObject({
    total: '660.00',
    result: {
      total: 4,
      data: [
        {
          money: '500.00',
          refund: 1,
          user: null,
          record: { type: 5, users_id: 0 },
          uproduct: [{ uproduct: { product: { name: 'S' }, use_number: 5 } }],
        },
        { money: '60.00', user: { name: '李敏' }, record: { type: 6 } },
        { money: '100.00' },
        { money: '500.00', user: { name: '王芳', mobile: '13800001111' }, card: { card: { name: '储值卡' } } },
      ],
    },
  })
  expect(await report('pay_method', { payment_id: 5 })).toMatchObject({ total: '150.00' })
})

test('cards that paid, here and between the stores of the chain', async () => {
  const own = await report('kk')
  expect(own).toMatchObject({
    total: 2,
    kkje: '150.00',
    kccs: 1,
    user_count: 1,
    result: {
      total: 3,
      data: [
        { refund: 1, card_type: 1 },
        { card: null, card_type: 2, use_money: '150.00', product: [{ product: { name: 'G' } }] },
        { card: { card: { name: '次卡' } }, card_type: 1, log: [{ field: 'S', value: '-1.00' }], user_store: { number: '0001' } },
      ],
    },
  })
  const between = { is_third_consume: '1', consume_type: 2 }
  const taken = { total: 1, kccs: 1, result: { data: [{ store_id: branch.store, user_store: { number: '0001' } }] } }
  expect(await report('kk', between)).toMatchObject({ ...taken, chains: [{ id: branch.store }] })
  expect(await report('kk', { ...between, third_store_id: branch.store })).toMatchObject(taken)
  expect(await report('kk', { ...between, consume_type: 1 })).toMatchObject({ total: 0 })
  expect(await report('kk', { is_third_consume: '1', consume_type: 1 }, branch as typeof shop)).toMatchObject(taken)
  const stranger = await shop.stranger()
  expect(await shop.reply('/tongji', { type: 'kk', ...between, third_store_id: stranger.store })).toMatchObject({ code: -1 })
})

test('items sold, and the bills that sold them', async () => {
  const sold = await shop.call('/stats/top_sales', today)
  expect(sold).toMatchObject({
    total: 2,
    list: [
      { product_id: S, name: 'S', number: 2 },
      { product_id: G, name: 'G', number: 2 },
    ],
  })
  expect(await shop.call('/stats/sale_detail', { ...today, product_id: S })).toMatchObject({
    total: 2,
    list: [{ number: 1 }, { number: 1 }],
  })
})

test('what members still hold', async () => {
  const stranger = await shop.stranger()
  await stranger.call('/users/adjust', { ...(await stranger.call('/users/post', { name: '别家的' })), field: 'money', add: '70' })
  await db.insert(card_types).values({ store_id: shop.store, type: 4, name: '养发卡', price: '200', usable: '300', discount: 80 })
  const [type] = await db.select().from(card_types).where(eq(card_types.name, '养发卡'))
  await shop.call('/users/card/post', { users_id: Y, card_id: type!.id, real_collect: '200', payment_method: cash(200) })
  expect(await shop.call('/users/balanceTotal')).toEqual({
    count: 2,
    total_money: '400.00',
    total_zk_money: '300.00',
    zk: [{ name: '养发卡', total_zk: '300.00' }],
  })
  expect(await shop.call('/users/balanceList')).toMatchObject({
    total: 2,
    data: [
      { name: '王芳', money: '400.00', total_zk: '0.00' },
      { name: '李敏', money: '0.00', total_zk: '300.00' },
    ],
  })
  expect(await report('new_app')).toMatchObject({ total_money: '700.00', total_num: 1 })
  // The counter refuses what has ended.
  const valid = (valid_date: Date | null) => db.update(users).set({ valid_date }).where(eq(users.name, '王芳'))
  await valid(new Date('2020-01-01'))
  expect(await shop.call('/users/balanceTotal')).toMatchObject({ count: 1, total_money: '0.00' })
  expect(await report('new_app')).toMatchObject({ total_money: '300.00' })
  await valid(null)
  expect(await shop.call('/users/frequencyTotal')).toEqual({
    count: 1,
    total_num: 1,
    card1: [{ name: '次卡', num: 1 }],
    card2: [],
    card3: [],
  })
  expect(await shop.call('/users/frequencyList')).toMatchObject({ total: 1, data: [{ id: X, cc: 1, num: 1 }] })
  expect(await shop.call('/users/frequencyTc', { users_id: X })).toEqual([{ name: 'S', number: 1, number_type: 1, card_type: 1 }])
})

test('goods that go with a card cost the store what they cost, unless the sale is refunded', async () => {
  await db.update(product).set({ cost: '30.50' }).where(eq(product.id, G))
  const goods = async () => (await shop.call('/stats/profit', today)).value[5]
  const before = await goods()
  const { id } = await shop.call('/users/card/post1', {
    users_id: Y,
    type: 3,
    money: '100',
    real_collect: '100',
    payment_method: cash(100),
    additional: JSON.stringify({ product: [{ id: G, number: 2 }] }),
  })
  expect([before, await goods()]).toEqual(['0.00', '61.00'])
  await shop.call('/log/refund', { id })
  expect(await goods()).toBe('0.00')
})

test('the staff by what they achieved, and how', async () => {
  const totals = await report('staff_commission_total')
  expect(totals).toMatchObject({ total: '22.50', services: '15.00', goods: '7.50', by_money_achievement: '250.00' })
  expect(await report('new_app')).toMatchObject({ total_prize: totals.achievement })
  const order = async (order: string) => ((await report('staff_commission1', { order })).data as { name: string }[]).map(({ name }) => name)
  expect(await order('achievement desc')).toEqual((await order('achievement asc')).toReversed())
  expect(await report('staff_commission2', { staff_id: A })).toMatchObject({
    results: {
      total: 1,
      data: [
        { scene: 2, is_zd: 1, achievement_type: 1, user: { name: '王芳' }, staff_log: { content: 'S' }, number: 1, record: { type: 2 } },
      ],
    },
    count: { user_count: 1, zd_count: 1, by_money_achievement: '0.00' },
  })
})

test('each report asks for the right of the tab that opens it', async () => {
  const reader = await shop.operator('shopCount')
  const refused = async (path: '/tongji' | '/stats/profit' | '/users/balanceList', sent: object, who = reader) =>
    (await who.reply(path, sent)).code < 0
  expect([await refused('/tongji', { type: 'all' }), await refused('/users/balanceList', {})]).toEqual([false, false])
  expect([await refused('/tongji', { type: 'staff_commission1' }), await refused('/stats/profit', {})]).toEqual([true, true])
  expect(await report('new_app', {}, reader as typeof shop)).toMatchObject({ total_profit: '0.00' })
  const cashier = await shop.operator('cash', 'profitTg', 'seeAchievement')
  expect([await refused('/tongji', { type: 'kk' }, cashier), await refused('/users/balanceList', {}, cashier)]).toEqual([true, true])
  expect([await refused('/tongji', { type: 'staff_commission1' }, cashier), await refused('/stats/profit', {}, cashier)]).toEqual([
    false,
    false,
  ])
  // Numbers are masked for both.
  expect(JSON.stringify(await report('pay_method', { payment_id: 4 }, reader as typeof shop))).toContain('138****1111')
})

test('reward money that was changed by hand says so', async () => {
  await shop.call('/users/adjust', { users_id: X, field: 'money_reward', add: '5.00' })
  expect((await report('jljzs')).result.data[0]).toMatchObject({ type_name: '手动调整', value: '5.00' })
})

test('a cost with a slip takes no report away', async () => {
  await db.update(product).set({ cost: '999999999' }).where(eq(product.id, G))
  await shop.call('/users/record/consume/fast', { products: list({ id: G, number: 2000, price: '0', typed: 1 }) })
  expect(Number((await report('new_app')).total_profit)).toBeLessThan(-1e12)
})
