// The rules of money as examples that a shop owner could check by hand. The shop of testing.ts stands behind them:
// services S 100.00 and T 80.00; goods G 150.00 and H 25.00, a label on H for 2.00; 10 of each in stock.
// Member X has no grade; Y pays 90 % for goods, 85 % for services, 95 % of typed amounts. A earns 10 %, B 5 %.
import type { Calls } from '@velmora/contract'
import type { QuoteCalls } from '@velmora/contract/sales/quotes'
import type { ConsumptionRecord } from '@velmora/contract/sales/records'
import type { Id } from '@velmora/contract/wire'
import { and, asc, desc, eq, inArray, isNull } from 'drizzle-orm'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { countCard } from '../../built-in'
import { card_items, card_types } from '../../cards/schema'
import { product } from '../../items/schema'
import { coupon, coupon_product, full_minus } from '../../marketing/schema'
import { giveCoupons } from '../../members/coupons'
import { moveMember } from '../../members/ledger'
import { users, users_card, users_card_product, users_coupon } from '../../members/schema'
import { idsOf } from '../../platform/database/rows'
import { asMoney, sum } from '../../platform/money'
import { saveSetting } from '../../platform/settings'
import { incomeOf } from '../../reports/income'
import { commission, commission_rule, commission_rule_job } from '../../staff/schema'
import { saveCommissionSettings } from '../../staff/settings'
import { moveStock } from '../../stock/ledger'
import { stock } from '../../stock/schema'
import { records } from '../schema'
import { exampleShop } from '../testing'
import type { Bill, Pay } from '../types'
import { audit } from './audit'
import { settle as settleBill } from './settle'

const { shop, db, S, T, G, H, A, B, label, level, member, offer, reward } = await exampleShop()
const store_id = shop.store

/** Each example starts afresh. */
beforeEach(async () => {
  await shop.inside(async shop => {
    await saveCommissionSettings(shop, { royalty_method: 2, royalty_method_cck: 0, zd_commission_switch: 0 })
    const left = await shop.tx.select().from(stock)
    const refill = left.map(row => ({
      product_id: row.product_id,
      num: String(10 - Number(row.stock)),
      type_name: '盘点',
      source: 'test',
      source_id: 1,
    }))
    await moveStock(shop, refill, { sale: true })
  })
  await db.delete(full_minus)
})
/** However a bill went, every balance, count and stock is what its ledger says. */
afterEach(async () => expect(await shop.inside(({ tx }) => audit(tx))).toEqual([]))

const X = () => member('X')
const Y = () => member('Y', { level_id: level })
const credit = (users_id: Id, field: 'money' | 'money_reward' | 'integral' | 'arrears', value: number) =>
  shop.inside(shop => moveMember(shop, { users_id, field, value, paid: field === 'money' ? String(value) : undefined, type_name: '测试' }))
const withMoney = async (customer: () => Promise<Id>, money: number) => {
  const id = await customer()
  await credit(id, 'money', money)
  return id
}
const figures = async (id: Id) => (await db.select().from(users).where(eq(users.id, id)))[0]!
const inStock = async (id: Id) => Number((await db.select().from(stock).where(eq(stock.product_id, id)))[0]!.stock)
const commissionsFor = async (id: Id) =>
  (await db.select().from(commission).where(eq(commission.record_id, id)).orderBy(asc(commission.id))).map(row => row.money)
const income = () => shop.inside(shop => incomeOf(shop, { from: new Date(0), to: new Date('2100-01-01') }))
const takings = async () => Number((await income()).total)

type Post = { [P in keyof Calls]: Calls[P]['data'] extends { id: Id } ? P : never }[keyof Calls]
/** Settles a bill and answers its record, as a receipt would read it. */
async function settle(path: Post, sent: object): Promise<ConsumptionRecord> {
  const { id } = (await shop.call(path, sent as never)) as { id: Id }
  return shop.call('/log/infoPc', { id })
}

const list = (...rows: object[]) => JSON.stringify(rows)
const pays = (...parts: [method: number, money: number][]) => JSON.stringify(parts.map(([id, money]) => ({ id, money })))
const served = (product_id: Id | undefined, ...staff: Id[]) => JSON.stringify(staff.map(staff_id => ({ product_id, staff_id, is_zd: 0 })))

const quote = async (path: keyof QuoteCalls, sent: object): Promise<object> => {
  const quoted = await shop.call(path, sent)
  return 'data' in quoted ? quoted.data : quoted
}
const walkIn = '/users/record/consume/fast/discount'
const paid = '/users/record/consume/all/discount'
const byCard = '/users/record/enough'

/** Bills of one visit. `quoted`: what the screens ask for on the way, with what they show. */
interface Example {
  what: string
  customer?: () => Promise<Id>
  /** An offer of the store. */
  offer?: [full: string, minus: string]
  quoted: [path: keyof QuoteCalls, sent: object, shown: object][]
  post: Post
  sent: object
  record: object
  /** The member's figures afterwards, and the stock of what was sold. */
  leaves?: object
  stock?: [item: Id, left: number]
  earned?: string[]
}

const examples: Example[] = [
  {
    what: '1. a walk-in customer buys 4 H with a label, served by A; 10 off from 100, 8 off by hand',
    offer: ['100', '10'],
    quoted: [[walkIn, { money: '108.00' }, { total_price: '98.00' }]],
    post: '/users/record/consume/fast',
    sent: {
      products: list({ id: H, number: 4, price: '27.00', addons: [label] }),
      staff_arr: served(H, A),
      discount: '8',
      payment_method: pays([4, 90]),
    },
    record: {
      type: 5,
      type_name: '零散收银',
      money: '108.00',
      real_collect: '90.00',
      user: { id: 0 },
      product: [{ addons: '珍珠', use_number: 4 }],
    },
    stock: [H, 6],
    earned: ['10.80'],
  },
  {
    what: '2. Y has 2 S, then 3, served by A; 20 off from 150; 100 stay owed',
    customer: Y,
    offer: ['150', '20'],
    quoted: [
      [paid, { calculate: 1, products: list({ id: S, number: 2, price: '100.00' }) }, { old_total: '200.00', total_real: '150.00' }],
      [
        paid,
        { products: list({ id: S, number: 3, price: '85.00' }) },
        { old_total: '300.00', level_price: '255.00', total_real: '235.00' },
      ],
      [paid, { products: list({ id: S, number: 3, price: '85.00' }), full_minus_id: 'xxxx' }, { total_real: '255.00' }],
    ],
    post: '/users/record/consume/all',
    sent: { products: list({ id: S, number: 3, price: '85.00' }), staff_arr: served(S, A), payment_method: pays([1, 135], [5, 100]) },
    record: { type: 5, money: '300.00', real_collect: '135.00', level_radio_price: '45.00' },
    leaves: { arrears: '100.00', consume: '235.00' },
    earned: ['25.50'],
  },
  {
    what: '3. Y pays a typed amount of 200 with his phone, served by A; 20 off from 150',
    customer: Y,
    offer: ['150', '20'],
    quoted: [[paid, { calculate: 1, money: '200' }, { old_total: '200.00', level_price: '190.00', total_real: '170.00' }]],
    post: '/users/record/consume/all',
    sent: { products: '[]', money: '200', staff_arr_all: served(undefined, A), payment_method: pays([10, 170]) },
    record: {
      type: 5,
      money: '200.00',
      real_collect: '170.00',
      pay_method: [{ payment_id: 10, payment_method: '扫码收款', money: '170.00' }],
    },
    leaves: { consume: '170.00' },
    earned: ['19.00'],
  },
  {
    what: '4. the same on the calculator, which prices for nobody in particular',
    customer: Y,
    offer: ['150', '20'],
    quoted: [[walkIn, { money: '200' }, { total_price: '180.00' }]],
    post: '/users/record/consume/all',
    sent: { money: '200', staff_arr_all: served(undefined, A), payment_method: pays([4, 180]) },
    record: { type: 5, real_collect: '180.00', level_radio_price: '0.00' },
    leaves: { consume: '180.00' },
    earned: ['20.00'],
  },
  {
    what: '6. X pays G with his balance of 100; 20 off from 50; 10 stay owed',
    customer: () => withMoney(X, 100),
    offer: ['50', '20'],
    quoted: [
      [
        byCard,
        { calculate: 1, products: list({ id: G, number: 1 }) },
        { use_money: '100.00', insufficient_money: '50.00', real_money: '30.00' },
      ],
    ],
    post: '/users/record/consume/money',
    sent: { products: list({ id: G, number: 1, price: '150.00' }), payment_method: pays([1, 20], [5, 10]) },
    record: { type: 3, real_collect: '20.00', use_money: '100.00', card: null, card_type: 2, log: { after: '0.00' } },
    leaves: { money: '0.00', arrears: '10.00', consume: '130.00' },
    stock: [G, 9],
  },
  {
    what: '7. Y pays S with his balance of 500, served by A: no offer where nothing is left to pay',
    customer: () => withMoney(Y, 500),
    offer: ['50', '20'],
    quoted: [
      [byCard, { calculate: 1, products: list({ id: S, number: 1 }) }, { use_money: '85.00', real_money: '0.00', full_minus_canuse: [] }],
    ],
    post: '/users/record/consume/money',
    sent: { products: list({ id: S, number: 1, price: '85.00' }), staff_arr: served(S, A), payment_method: pays([1, 0]) },
    record: { type: 3, real_collect: '0.00', pay_method: [], log: { after: '415.00' } },
    leaves: { money: '415.00', consume: '85.00' },
    earned: ['8.50'],
  },
  {
    what: '8. X pays T with his balance of 50 and overdraws it',
    customer: () => withMoney(X, 50),
    quoted: [[byCard, { calculate: 1, products: list({ id: T, number: 1 }) }, { use_money: '50.00', real_money: '30.00' }]],
    post: '/users/record/consume/money',
    sent: { products: list({ id: T, number: 1, price: '80.00' }), use_balance: 1 },
    record: { type: 3, real_collect: '30.00', use_balance: 1, log: { after: '-30.00' } },
    leaves: { money: '-30.00', consume: '80.00' },
  },
]

test.each(examples)('$what', async ({ customer, offer: terms, quoted, post, sent, record, leaves, stock, earned: commissions = [] }) => {
  const users_id = await customer?.()
  const full_minus_id = terms && (await offer(...terms))
  for (const [path, asked, shown] of quoted) expect(await quote(path, { users_id, ...asked })).toMatchObject(shown)
  for (const { id, money } of JSON.parse('payment_method' in sent ? String(sent.payment_method) : '[]')) {
    if (id === 10) await shop.call('/payment/scanPay', { authCode: '1', tradeAmt: money })
  }
  const before = await takings()

  const settled = await settle(post, { users_id, full_minus_id, ...sent })
  expect(settled).toMatchObject(record)
  expect(await commissionsFor(settled.id)).toEqual(commissions)
  expect((await takings()) - before).toBeCloseTo('use_balance' in sent ? 0 : Number(settled.real_collect))
  if (leaves) expect(await figures(users_id!)).toMatchObject(leaves)
  if (stock) expect(await inStock(stock[0])).toBe(stock[1])
})

const itemsOf = (id: Id) =>
  db
    .select()
    .from(users_card_product)
    .innerJoin(users_card, eq(users_card.id, users_card_product.users_card_id))
    .where(eq(users_card.users_id, id))
/** How many of an item a member has on his card for single counts. */
const counts = async (id: Id) =>
  (await itemsOf(id)).find(({ users_card }) => users_card.card_id === countCard)?.users_card_product.number ?? 0
const onlyRecord = async (id: Id) => (await db.select().from(records).where(eq(records.users_id, id)).orderBy(desc(records.id)))[0]!
const refund = (id: Id) => shop.reply('/log/refund', { id })

/** Deducts counts of the member's only item. */
async function use(users_id: Id, number: number) {
  const [held] = await itemsOf(users_id)
  const { users_card: card, users_card_product: item } = held!
  return settle('/users/record/consume', {
    users_id,
    users_card_id: card.id,
    users_product: list({ id: item.id, number, price: '999.00' }),
    staff_arr: served(item.product_id, A),
  })
}

test('5. reward money, coupons and an offer lower one bill, one after the other', async () => {
  const users_id = await X()
  await credit(users_id, 'money_reward', 15)
  const give = async (product_id: Id | undefined, terms: Partial<typeof coupon.$inferInsert>) => {
    const [made] = await db
      .insert(coupon)
      .values({ store_id, name: '券', type: 3, validity: 9, ...terms })
      .returning()
    if (product_id) await db.insert(coupon_product).values({ coupon_id: made!.id, product_id })
    return (await shop.inside(shop => giveCoupons(shop, users_id, [{ id: made!.id, number: 1 }], 'test', 1)))[0]!
  }
  const gift = await give(H, { type: 2 })
  const special = await give(G, { type: 4, bargain_price: '120' })
  const ninety = await give(undefined, { discount: 90 })
  const full_minus_id = await offer('230', '20')

  const products = list({ id: S, number: 1 }, { id: G, number: 1 }, { id: H, number: 2 })
  expect(await quote(paid, { users_id, calculate: 1, products })).toMatchObject({
    old_total: '300.00',
    total_real: '185.50',
    money_reward: '15.00',
  })
  const record = await settle('/users/record/consume/all', {
    users_id,
    products,
    full_minus_id,
    money_reward_switch: 1,
    discount: '5.50',
    coupon_gift_ids: String(gift),
    coupon_bargain_price_ids: `${special}`,
    coupon_discount_id: ninety,
    coupon_full_minus_id: '',
    payment_method: pays([4, 150], [5, 30]),
  })
  expect(record).toMatchObject({ real_collect: '150.00', money_reward: '15.00' })
  expect(record.coupon.map(({ discount }) => discount).sort()).toEqual(['24.50', '25.00', '30.00'])
  expect(await figures(users_id)).toMatchObject({ money_reward: '0.00', arrears: '30.00', consume: '180.00' })
  expect([await inStock(G), await inStock(H)]).toEqual([9, 8])
  expect(
    await db
      .select()
      .from(users_coupon)
      .where(and(eq(users_coupon.users_id, users_id), isNull(users_coupon.used_at))),
  ).toEqual([])

  await refund(record.id)
  expect(await figures(users_id)).toMatchObject({ money_reward: '15.00', arrears: '0.00', consume: '0.00' })
  expect(
    await db
      .select()
      .from(users_coupon)
      .where(and(eq(users_coupon.users_id, users_id), isNull(users_coupon.used_at))),
  ).toHaveLength(3)
})

test('9. ten T on a card for 500 are worth 50.00 each, whoever serves them', async () => {
  const users_id = await X()
  const [type] = await db.insert(card_types).values({ store_id, type: 1, name: 'T十次', price: '500' }).returning()
  await db.insert(card_items).values({ card_id: type!.id, product_id: T, number: 10 })
  await reward(3, type!.id)
  const sale = await settle('/users/card/post', {
    users_id,
    card_id: type!.id,
    real_collect: '500',
    staff_arr: served(undefined, A),
    payment_method: pays([4, 500]),
  })
  expect(sale).toMatchObject({
    type: 1,
    open_type: 1,
    money: '500.00',
    card: { card: { name: 'T十次', type_name: '次卡' } },
    log: [{ field: 'T', value: '10.00', after: 10 }],
  })
  expect(await commissionsFor(sale.id)).toEqual(['50.00'])

  const two = await use(users_id, 2)
  expect(two).toMatchObject({ type: 2, money: '160.00', real_collect: '0.00', log: [{ field: 'T', value: '-2.00', after: 8 }] })
  expect(await commissionsFor(two.id)).toEqual(['16.00'])
  expect((await figures(users_id)).consume).toBe('100.00')

  await shop.inside(shop => saveCommissionSettings(shop, { royalty_method_cck: 1 }))
  const one = await use(users_id, 1)
  expect(await commissionsFor(one.id)).toEqual(['5.00'])
  expect(await counts(users_id)).toBe(7)
  expect(await refund(sale.id)).toMatchObject({ code: -1, msg: '该卡已有扣卡记录，请先退扣卡单' })
})

test('what does not divide into cents comes to what was paid once all is used', async () => {
  const users_id = await X()
  await shop.inside(shop => saveCommissionSettings(shop, { royalty_method_cck: 1 }))
  await settle('/users/card/post1', { users_id, type: 2, money: 1000, real_collect: 1000, product: list({ id: T, number: 7 }) })
  await settle('/users/card/post1', { users_id, type: 3, money: 2000, send_money: 333, real_collect: 2000 })
  const bills = []
  for (let time = 0; time < 7; time++) bills.push(await use(users_id, 1))
  expect((await figures(users_id)).consume).toBe('1000.00')

  const set = [S, T, H].map(id => ({ id, number: 1 }))
  await settle('/users/card/post1', { users_id, type: 2, money: 1000, real_collect: 1000, product: list(...set) })
  const held = (await itemsOf(users_id)).map(row => row.users_card_product).filter(item => Number(item.number))
  const users_product = list(...held.map(({ id }) => ({ id, number: 1, price: '1' })))
  await settle('/users/record/consume', { users_id, users_card_id: held[0]!.users_card_id, users_product })
  expect((await figures(users_id)).consume).toBe('2000.00')
  bills.push(
    await settle('/users/record/consume/money', {
      users_id,
      products: list({ id: S, number: 1, price: '2333' }),
      staff_arr: served(S, A),
    }),
  )
  const earned = await db
    .select()
    .from(commission)
    .where(inArray(commission.record_id, idsOf(bills)))
  expect(asMoney(sum(earned.map(row => row.achievement)))).toBe('3000.00')
})

test('10 and 11. 1200 for 1000 of which 300 stay owed; then a service and, for less than their price, 5 T from the balance', async () => {
  const users_id = await X()
  await shop.inside(shop => saveCommissionSettings(shop, { royalty_method_cck: 1 }))
  const sale = await settle('/users/card/post1', {
    users_id,
    type: 3,
    money: '1000',
    send_money: '200',
    real_collect: '1000',
    staff_arr: served(undefined, A),
    payment_method: pays([4, 700], [5, 300]),
  })
  expect(sale).toMatchObject({
    type: 1,
    open_type: 3,
    real_collect: '700.00',
    use_money: '1200.00',
    send_money: '200.00',
    card: { card: { type_name: '储值卡' } },
  })
  expect(await commissionsFor(sale.id)).toEqual(['100.00'])
  expect(await figures(users_id)).toMatchObject({ money: '1200.00', arrears: '300.00' })

  const service = await settle('/users/record/consume/money', {
    users_id,
    products: list({ id: S, number: 1, price: '100.00' }),
    staff_arr: served(S, A),
  })
  expect([service.type, await commissionsFor(service.id)]).toEqual([3, ['8.33']])

  const topUp = await settle('/users/card/post1', {
    users_id,
    type: 2,
    money: '200',
    real_collect: '180',
    product: list({ id: T, number: 5 }),
    use_balance: 1,
  })
  expect(topUp).toMatchObject({ type: 1, open_type: 2, real_collect: '180.00', use_balance: 1 })
  expect((await onlyRecord(users_id)).income).toBe('0.00')
  expect([(await figures(users_id)).money, await counts(users_id)]).toEqual(['920.00', 5])
})

test('16. two T from each of two members: all or none, and the one who has too few is named', async () => {
  const [x, z] = [await X(), await member('Z')]
  const fill = async (users_id: Id, number: number) =>
    shop.call('/users/card/post1', { users_id, type: 2, money: '80', real_collect: '80', product: list({ id: T, number }) })
  await fill(x, 5)
  await fill(z, 1)
  const batch = {
    users: list({ id: x, name: 'X' }, { id: z, name: 'Z' }),
    products: list({ product_id: T, number: 2 }),
    staff_arr: served(T, A),
  }
  expect(await shop.reply('/MultiConsume/timesCard', batch)).toMatchObject({ code: -1, msg: 'Z剩余次数不足' })
  expect([await counts(x), await counts(z)]).toEqual([5, 1])
  await fill(z, 1)
  await shop.call('/MultiConsume/timesCard', batch)
  expect([await counts(x), await counts(z), (await onlyRecord(z)).type]).toEqual([3, 0, 10])
})

test('a class of 31 gives one T each, but for the one who has none left: he is named, and nobody gives any', async () => {
  const ids: Id[] = []
  for (let n = 0; n <= 30; n++) ids.push(await member(`学员${n}`))
  const fill = (users_id: Id) =>
    shop.call('/users/card/post1', { users_id, type: 2, money: '80', real_collect: '80', product: list({ id: T, number: 1 }) })
  for (const id of ids.slice(1)) await fill(id)
  const batch = { users: list(...ids.map(id => ({ id, name: '' }))), products: list({ product_id: T, number: 1 }) }
  expect((await shop.reply('/MultiConsume/timesCard', batch)).msg).toBe('学员0剩余次数不足')
  expect(await counts(ids[1]!)).toBe(1)
  await fill(ids[0]!)
  await shop.call('/MultiConsume/timesCard', batch)
  expect(await counts(ids[30]!)).toBe(0)
})

test.each([
  ['each earns the whole commission', 1, ['15.00', '5.00']],
  ['they share it, but for what is extra', 2, ['10.00', '2.50']],
])('17. S by A, whom the customer asked for, and B: %s', async (_, compute_mode, commissions) => {
  await shop.inside(shop => saveCommissionSettings(shop, { zd_commission_switch: 1 }))
  await db.update(commission_rule).set({ compute_mode }).where(eq(commission_rule.target_id, S))
  const [rule] = await db.select().from(commission_rule).where(eq(commission_rule.target_id, S))
  await db.update(commission_rule_job).set({ zd_type: 2, zd_money: '5' }).where(eq(commission_rule_job.rule_id, rule!.id))
  const staff_arr = list({ product_id: S, staff_id: A, is_zd: '1' }, { product_id: S, staff_id: B, is_zd: 0 })
  const record = await settle('/users/record/consume/fast', {
    products: list({ id: S, number: 1 }),
    staff_arr,
    payment_method: pays([4, 100]),
  })
  expect(await commissionsFor(record.id)).toEqual(commissions)
  await db.update(commission_rule).set({ compute_mode: 1 })
})

test('18. X pays back the 10 that he owes, and gets 3 H for 30 of his 100 points each', async () => {
  const users_id = await X()
  await credit(users_id, 'arrears', 10)
  await credit(users_id, 'integral', 100)
  await db.update(product).set({ integral: 30 }).where(eq(product.id, H))
  expect((await shop.reply('/users/repayment', { users_id, money: '10.01' })).msg).toBe('已超过欠款金额')
  // No debt pays another.
  expect((await shop.reply('/users/repayment', { users_id, money: '10', payment_method: pays([5, 10]) })).msg).toBe('请输入正确的数值')
  const before = await takings()
  await shop.call('/users/repayment', { users_id, money: '10', payment_method: pays([4, 10]) })
  expect((await takings()) - before).toBeCloseTo(10)
  const [theirs] = await db
    .insert(product)
    .values({ store_id: (await shop.stranger()).store, uuid: '别家', type: 1, name: '别家', integral: 1 })
    .returning()
  expect((await shop.reply('/users/exchange', { users_id, products: list({ id: theirs!.id, number: 1 }) })).msg).toBe('数据不存在')
  const exchange = await settle('/users/exchange', { users_id, products: list({ id: H, number: 3 }) })
  expect(exchange).toMatchObject({ type_name: '积分兑换', integral: { value: 90 }, product: [{ use_number: 3 }] })
  expect(await figures(users_id)).toMatchObject({ arrears: '0.00', integral: 10 })
  expect(await inStock(H)).toBe(7)
  const refusal = async () => (await shop.reply('/users/exchange', { users_id, products: list({ id: H, number: 1 }) })).msg
  expect(await refusal()).toBe('积分不足')
  await shop.inside(shop => saveSetting(shop, 'integral', { exchange_min: '500' }))
  expect(await refusal()).toBe('累计获得500积分后才能兑换')
  await shop.inside(shop => saveSetting(shop, 'integral', { exchange_min: '' }))
  expect((await shop.call('/log/list', { users_id })).total).toBe(0)
})

test.each([
  ['at once', 0, { arrears: '0.00', money: '0.00', consume: '0.00' }],
  ['after he has paid back the 100: they become stored value', 100, { arrears: '0.00', money: '100.00', consume: '0.00' }],
])('20. example 2 is refunded %s', async (_, repaid, leaves) => {
  const users_id = await Y()
  const record = await settle('/users/record/consume/all', {
    users_id,
    products: list({ id: S, number: 3 }),
    payment_method: pays([1, 155], [5, 100]),
  })
  if (repaid) await shop.call('/users/repayment', { users_id, money: repaid })
  const before = await takings()
  expect(await refund(record.id)).toMatchObject({ code: 0, data: { to_balance: leaves.money } })
  expect((await takings()) - before).toBeCloseTo(-155)
  expect(await figures(users_id)).toMatchObject(leaves)
  expect((await refund(record.id)).msg).toBe('该记录已退单')
})

test('a repayment that was typed wrong is taken back, also after the bill that it paid', async () => {
  const users_id = await Y()
  const owing = { users_id, products: list({ id: S, number: 3 }), payment_method: pays([1, 155], [5, 100]) }
  const bill = await settle('/users/record/consume/all', owing)
  const repay = async () => (await shop.call('/users/repayment', { users_id, money: '60', payment_method: pays([4, 60]) })).id
  const before = await takings()
  expect((await refund(await repay())).code).toBe(0)
  expect([await takings(), (await figures(users_id)).arrears]).toEqual([before, '100.00'])
  const second = await repay()
  await refund(bill.id)
  expect(await figures(users_id)).toMatchObject({ arrears: '0.00', money: '60.00' })
  // He owes no more than he has spent of it.
  await settle('/users/record/consume/money', { users_id, products: list({ id: H, number: 1 }), use_balance: 1 })
  expect((await refund(second)).code).toBe(0)
  expect(await figures(users_id)).toMatchObject({ arrears: '22.50', money: '0.00' })
})

test('21. a top-up that covered an overdraft can be refunded once the overdrawn bill has been', async () => {
  const users_id = await withMoney(X, 50)
  const bill = await settle('/users/record/consume/money', { users_id, products: list({ id: T, number: 1 }), use_balance: 1 })
  const topUp = await settle('/users/card/post1', { users_id, type: 3, money: '100', real_collect: '100', payment_method: pays([4, 100]) })
  const balance = async () => (await figures(users_id)).money
  expect(await balance()).toBe('70.00')
  expect((await refund(topUp.id)).msg).toBe('该卡已有扣卡记录，请先退扣卡单')
  await refund(bill.id)
  expect(await balance()).toBe('150.00')
  expect((await refund(topUp.id)).code).toBe(0)
  expect(await balance()).toBe('50.00')
})

test('a top-up that has bought counts waits until they are taken back', async () => {
  const users_id = await X()
  const topUp = await settle('/users/card/post1', { users_id, type: 3, money: '100', real_collect: '100', payment_method: pays([4, 100]) })
  const counts = { users_id, type: 2, money: 80, real_collect: 80, product: list({ id: T, number: 1 }), use_balance: 1 }
  const sale = await settle('/users/card/post1', counts)
  expect((await refund(topUp.id)).msg).toBe('该卡余额已用于办卡，请先在“办卡记录”中退单')
  await refund(sale.id)
  expect((await refund(topUp.id)).code).toBe(0)
})

test('two phones refund a walk-in sale once', async () => {
  const { id } = await settle('/users/record/consume/fast', { products: list({ id: H, number: 2 }), payment_method: pays([4, 50]) })
  const replies = await shop.atOnce(...[1, 2].map(() => () => refund(id)))
  expect([replies.map(({ msg }) => msg).toSorted(), await inStock(H)]).toEqual([['', '该记录已退单'], 10])
})

test('cash of another day or store is missing in the till of whoever gives it back', async () => {
  const branch = await shop.branch()
  const offTill = async (created_at: string, till: Pick<typeof shop, 'call'> = shop) => {
    const { id } = await shop.call('/users/record/consume/fast', { money: '30', created_at, payment_method: pays([4, 20], [1, 10]) })
    return (await till.call('/log/refund', { id })).off_till
  }
  expect([await offTill(''), await offTill('2024-02-29 10:00:00'), await offTill('', branch)]).toEqual(['0.00', '20.00', '20.00'])
})

/** Checkouts of other areas settle the orders that they keep; here the bill is made by hand. */
const bill: Omit<Bill & Pay, 'from' | 'lines' | 'created_at'> = {
  card: 'auto',
  gift: 'none',
  special: 'none',
  coupon: 'none',
  full_minus: 'none',
  reward: false,
  discount: '0',
  pay: [],
  use_balance: false,
  sources: [],
  info: {},
}
const line = (product_id: Id, number = '1', staff: Id[] = []) => ({
  product_id,
  number,
  addons: [],
  staffs: staff.map(staff_id => ({ staff_id, is_zd: 0, self: 0 }) as const),
})
async function settleOrder(order: Pick<Bill, 'from' | 'lines'> & Partial<Bill & Pay>) {
  const done = await shop.inside(shop => settleBill(shop, { ...bill, created_at: shop.now(), ...order }))
  return { ...done, record: await shop.call('/log/infoPc', { id: done.id }) }
}

test('12. car: a card with its own discount pays S, served by A', async () => {
  const users_id = await X()
  const [type] = await db
    .insert(card_types)
    .values({ store_id, type: 4, name: '八折卡', price: '500', usable: '500', discount: 80 })
    .returning()
  await shop.call('/users/card/post', { users_id, card_id: type!.id, real_collect: '500' })
  const { record, used_card } = await settleOrder({ from: 'car', users_id, lines: [line(S, '1', [A])] })
  expect(record).toMatchObject({ type: 5, type_name: '储值卡', use_money: '80.00', real_collect: '0.00', pay_method: [] })
  expect(used_card.zhekou).toEqual([{ name: '八折卡', use_money: '80.00', balance: '420.00' }])
  expect(record.used_card.zhekou).toEqual(used_card.zhekou)
  expect(await commissionsFor(record.id)).toEqual(['8.00'])
})

test('13. room: the count that X has left pays one of 2 T, served by A; the other and H are paid, less 5', async () => {
  const users_id = await X()
  await shop.call('/users/card/post1', { users_id, type: 2, money: '80', real_collect: '80', product: list({ id: T, number: 1 }) })
  const { record, use_card } = await settleOrder({
    from: 'room',
    users_id,
    lines: [line(T, '2', [A]), line(H)],
    discount: '5',
    pay: [{ id: 4, money: '100.00' }],
  })
  expect(record).toMatchObject({ type: 5, type_name: '零散收银', money: '185.00', real_collect: '100.00', discount: '5.00' })
  expect(use_card).toMatchObject([{ card_type: 1, product_id: T, card_surplus_number: 0, card: { card: { name: '次卡' } } }])
  expect(record.product.map(line => line.use_card)).toEqual([{ name: '次卡', card_type: 1, left: 0 }, null, null])
  expect([await counts(users_id), await inStock(H), await commissionsFor(record.id)]).toEqual([0, 9, ['8.00', '8.00']])
})

test('19. mall: goods leave the stock when they are handed out, and the money is no income of the counter', async () => {
  const before = await income()
  const { record } = await settleOrder({
    from: 'mall',
    users_id: await X(),
    card: 'none',
    lines: [line(H, '3', [A])],
    pay: [{ id: 1, money: '75.00' }],
  })
  expect(record).toMatchObject({ type: 5, is_wx_order: 1, real_collect: '75.00', commission: [] })
  expect(await inStock(H)).toBe(10)
  expect(await income()).toMatchObject({
    cards: before.cards,
    on_top: before.on_top,
    bills: before.bills,
    mall: '75.00',
  })
})
