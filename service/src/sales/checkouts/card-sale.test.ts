import { CardKind } from '@velmora/contract/codes'
import { day } from '@velmora/contract/time'
import { and, eq, isNull, ne } from 'drizzle-orm'
import { afterEach, expect, test } from 'vitest'
import { card_coupons, card_items, card_types } from '../../cards/schema'
import { coupon } from '../../marketing/schema'
import { expirePoints } from '../../members/cards/expiry'
import { levels, unlimited, users, users_card, users_card_product, users_coupon } from '../../members/schema'
import { store } from '../../platform/schema'
import { saveSetting } from '../../platform/settings'
import type { TestUser } from '../../platform/testing'
import { commission } from '../../staff/schema'
import { stock } from '../../stock/schema'
import { goodsIn } from '../../stock/testing'
import { audit } from '../settle/audit'
import { exampleShop } from '../testing'

const { shop, db, S, T, H, A, member, level } = await exampleShop()
const store_id = shop.store
const list = (...rows: object[]) => JSON.stringify(rows)

afterEach(async () => expect(await shop.inside(({ tx }) => audit(tx))).toEqual([]))

const figures = async (id: number) => (await db.select().from(users).where(eq(users.id, id)))[0]!
const cards = (id: number) =>
  db
    .select()
    .from(users_card)
    .where(and(eq(users_card.users_id, id), isNull(users_card.deleted_at)))
const items = async (card: number) =>
  (await db.select().from(users_card_product).where(eq(users_card_product.users_card_id, card)).orderBy(users_card_product.product_id)).map(
    row => row.number,
  )
const coupons = (id: number) =>
  db
    .select()
    .from(users_coupon)
    .where(and(eq(users_coupon.users_id, id), isNull(users_coupon.deleted_at)))

interface Kind {
  kind: string
  type: Partial<typeof card_types.$inferInsert> & { type: number }
  /** Counts of S and T; none is without limit. */
  holds?: (number | undefined)[]
  card: object
  items: number[]
  member?: object
  days?: number
}

test.each<Kind>([
  { kind: 'counts', type: { type: 1 }, holds: [3, 2], card: { card_type: 1, surplus_number: 5 }, items: [3, 2] },
  {
    kind: 'stored value',
    type: { type: 2, usable: '600', level_id: level },
    card: { card_type: 2 },
    items: [],
    member: { money: '600.00', total: '600.00', level_id: level },
  },
  {
    kind: 'a month of S, with 2 T',
    type: { type: 3, duration: 30 },
    holds: [undefined, 2],
    card: { card_type: 3, surplus_number: unlimited },
    items: [unlimited, 2],
    days: 30,
  },
  {
    kind: 'stored value with its own discount',
    type: { type: 4, usable: '550', discount: 80 },
    card: { card_type: 4, use_money: '550.00' },
    items: [],
    member: { money: '0.00' },
  },
  { kind: 'a box set', type: { type: 5 }, holds: [8], card: { card_type: 5, surplus_number: 8 }, items: [8] },
  {
    kind: 'a grade for 10 days, with 50 on it',
    type: { type: 6, usable: '50', level_id: level, duration: 10, duration_type: 2 },
    card: { card_type: 6, level_id: level },
    items: [],
    member: { level_id: level, money: '50.00' },
    days: 10,
  },
  {
    kind: '9 counts for either of two',
    type: { type: 7, number: 9 },
    holds: [1, 1],
    card: { card_type: 7, surplus_number: 9 },
    items: [0, 0],
  },
])(
  'a card with $kind is filled when it is sold, and taken back by a refund',
  async ({ type, holds = [], card, items: counts, member: gets = {}, days }) => {
    const users_id = await member('X')
    const [sold] = await db
      .insert(card_types)
      .values({ store_id, name: '卡', price: '500', ...type })
      .returning()
    for (const [i, number] of holds.entries()) {
      await db
        .insert(card_items)
        .values({ card_id: sold!.id, product_id: [S, T][i]!, number: number ?? 0, number_type: number === undefined ? 2 : 1 })
    }
    const [voucher] = await db.insert(coupon).values({ store_id, type: 1, name: '券', validity: 5 }).returning()
    await db.insert(card_coupons).values({ card_id: sold!.id, coupon_id: voucher!.id, number: 2 })

    const { id } = await shop.call('/users/card/post', {
      users_id,
      card_id: sold!.id,
      real_collect: 500,
      payment_method: list({ id: 4, money: 500 }),
    })
    const held = (await cards(users_id)).find(row => row.card_type === type.type)!
    expect(held).toMatchObject(card)
    expect(await items(held.id)).toEqual(counts)
    expect(await figures(users_id)).toMatchObject({ users_card_number: 1, ...gets })
    expect(await coupons(users_id)).toHaveLength(2)
    if (days) expect(Math.floor((held.end_time!.getTime() - Date.now()) / day)).toBe(days)

    await shop.call('/log/refund', { id })
    expect(await figures(users_id)).toMatchObject({ users_card_number: 0, money: '0.00', total: '0.00', level_id: null })
    expect((await cards(users_id)).map(row => [row.surplus_number, row.use_money])).toEqual(
      type.type < 3 || type.type === 6 ? [[0, '0.00']] : [],
    )
    expect(await coupons(users_id)).toEqual([])
  },
)

test('what comes with a month of S is worth no more than its price, however much the month costs', async () => {
  const users_id = await member('X')
  const [month] = await db.insert(card_types).values({ store_id, type: 3, name: '月卡', price: '5000', duration: 30 }).returning()
  await db.insert(card_items).values([
    { card_id: month!.id, product_id: S, number: 0, number_type: 2 },
    { card_id: month!.id, product_id: T, number: 2, number_type: 1 },
  ])
  await shop.call('/users/card/post', { users_id, card_id: month!.id, real_collect: 5000, payment_method: list({ id: 4, money: 5000 }) })
  const [held] = await cards(users_id)
  const [item] = await db
    .select()
    .from(users_card_product)
    .where(and(eq(users_card_product.users_card_id, held!.id), eq(users_card_product.product_id, T)))
  const users_product = list({ id: item!.id, number: 1, price: '1' })
  const { id } = await shop.call('/users/record/consume', { users_id, users_card_id: held!.id, users_product })
  expect(await figures(users_id)).toMatchObject({ consume: '80.00' })
  await shop.call('/log/refund', { id })
})

test('a card is sold without the coupon that the store has given up since', async () => {
  const users_id = await member('X')
  const [sold] = await db.insert(card_types).values({ store_id, type: 2, name: '卡', price: '500', usable: '500' }).returning()
  const given = await db.insert(coupon).values(['8折券', '9折券'].map(name => ({ store_id, type: 3 as const, name, validity: 5 }))).returning() // oxfmt-ignore
  await db.insert(card_coupons).values(given.map(({ id }) => ({ card_id: sold!.id, coupon_id: id, number: 1 })))
  await shop.call('/coupon/del', { id: given[0]!.id })
  expect((await shop.call('/card/info', { id: sold!.id })).info.coupons).toMatchObject([{ coupon: { id: given[1]!.id } }])
  await shop.call('/users/card/post', { users_id, card_id: sold!.id, real_collect: 500, payment_method: list({ id: 4, money: 500 }) })
  expect(await coupons(users_id)).toMatchObject([{ coupon_id: given[1]!.id }])
})

test('a refunded top-up leaves neither its end nor its coupons to the member, even one that he spent meanwhile', async () => {
  const users_id = await member('X')
  const [voucher] = await db.insert(coupon).values({ store_id, type: 1, name: '券', full: '50', reduce: '5', validity: 5 }).returning()
  const topUp = (extra: object) => shop.call('/users/card/post1', { users_id, type: 3, money: 100, real_collect: 100, ...extra })
  await topUp({ valid_date: '2039-01-01 00:00:00' })
  const { id } = await topUp({ valid_date: '2040-01-01 00:00:00', coupons: list({ id: voucher!.id, number: 2 }) })
  expect((await figures(users_id)).valid_date!.getFullYear()).toBe(2040)
  const [spent] = await coupons(users_id)
  const bill = await shop.call('/users/record/consume/all', {
    users_id,
    products: list({ id: S, number: 1 }),
    coupon_full_minus_id: spent!.id,
  })
  expect((await shop.call('/log/infoPc', { id })).lost_coupons).toBe('5.00')
  await shop.call('/log/refund', { id })
  expect(await figures(users_id)).toMatchObject({ money: '100.00', valid_date: new Date('2039-01-01T00:00:00+08:00') })
  expect(await coupons(users_id)).toMatchObject([{ id: spent!.id, record_id: bill.id }])
  await shop.call('/log/refund', { id: bill.id })
  expect(await coupons(users_id)).toEqual([])
})

test('refunded in whatever order, the latest sale that stands says which grade the member has and until when his money is good', async () => {
  const [gold] = await db.insert(levels).values({ store_id, name: '金' }).returning()
  const kinds = await db
    .insert(card_types)
    .values([level, gold!.id].map(level_id => ({ store_id, type: CardKind.value, name: '储值卡', price: '100', usable: '100', level_id })))
    .returning()
  for (const order of [
    [0, 1],
    [1, 0],
  ]) {
    const users_id = await member('X')
    const sales: number[][] = []
    for (const [place, { id: card_id }] of kinds.entries()) {
      const valid_date = `204${place}-01-01 00:00:00`
      const card = await shop.call('/users/card/post', { users_id, card_id, real_collect: 100, level_type: 2, valid_date })
      const topUp = await shop.call('/users/card/post1', { users_id, type: 3, money: 100, real_collect: 100, valid_date })
      sales.push([card.id, topUp.id])
    }
    const standing = async () => {
      const { level_id, valid_date } = await figures(users_id)
      return [level_id, valid_date?.getFullYear()]
    }
    expect(await standing()).toEqual([gold!.id, 2041])
    for (const id of sales[order[0]!]!) await shop.call('/log/refund', { id })
    expect(await standing()).toEqual(order[0] ? [level, 2040] : [gold!.id, 2041])
    for (const id of sales[order[1]!]!) await shop.call('/log/refund', { id })
    expect(await standing()).toEqual([null, undefined])
  }
})

test('a card may begin later, but its money comes in now', async () => {
  shop.setTime('2026-05-15T12:00:00+08:00')
  const [{ id: card_id } = { id: 0 }] = await db
    .insert(card_types)
    .values({ store_id, type: CardKind.duration, name: '月卡', price: '300', duration: 1, duration_unit: 2 })
    .returning()
  await db.insert(card_items).values({ card_id, product_id: S, number: 5 })
  const users_id = await member('X')
  await shop.call('/users/card/post', { users_id, card_id, real_collect: 300, open_time: '2026-06-01 00:00:00' })
  expect((await cards(users_id))[0]!.end_time).toEqual(new Date('2026-07-01T00:00:00+08:00'))
  expect(await shop.call('/tongji', { type: 'all', date_type: 'tody' })).toMatchObject({ sk_price: '300.00' })
  shop.setTime(new Date().toISOString())
})

test('a top-up never ends sooner what is there', async () => {
  const users_id = await member('X')
  const topUp = async (money: number, year?: number) =>
    (
      await shop.call('/users/card/post1', {
        users_id,
        type: 3,
        money,
        real_collect: money,
        valid_date: year ? `${year}-02-28 23:59:59` : '',
      })
    ).id
  const end = async () => (await figures(users_id)).valid_date?.getFullYear()
  const endless = await topUp(5000)
  const dated = await topUp(100, 2041)
  expect(await end()).toBeUndefined()
  await topUp(100, 2040)
  await shop.call('/log/refund', { id: endless })
  expect(await end()).toBe(2041)
  await shop.call('/log/refund', { id: dated })
  expect(await end()).toBe(2040)
  // Once it is used up, there is nothing to be kept.
  await shop.call('/users/adjust', { users_id, field: 'money', reduce: 100 })
  await topUp(100, 2039)
  expect(await end()).toBe(2039)
})

test('a box leaves the shelf when it is sold, not with each of its services', async () => {
  const users_id = await member('X')
  const [box] = await db.insert(card_types).values({ store_id, type: 5, name: '套盒', price: '500' }).returning()
  await db.insert(card_items).values({ card_id: box!.id, product_id: H, number: 6 })
  const left = async () => Number((await db.select().from(stock).where(eq(stock.product_id, H)))[0]!.stock)
  const before = await left()

  const { id } = await shop.call('/users/card/post', {
    users_id,
    card_id: box!.id,
    real_collect: 500,
    payment_method: list({ id: 4, money: 500 }),
  })
  const [card] = await cards(users_id)
  const [service] = await db.select().from(users_card_product).where(eq(users_card_product.users_card_id, card!.id))
  const served = await shop.call('/users/record/consume', {
    users_id,
    users_card_id: card!.id,
    users_product: list({ id: service!.id, number: 2 }),
    staff_arr: list({ product_id: H, staff_id: A }),
  })
  expect(await left()).toBe(before - 1)
  expect(await db.select().from(commission).where(eq(commission.record_id, served.id))).toMatchObject([{ scene: 2 }])

  await shop.call('/log/refund', { id: served.id })
  await shop.call('/log/refund', { id })
  expect(await left()).toBe(before)
})

test("gifts: goods are handed over, services wait on the member's card", async () => {
  const users_id = await member('X')
  const additional = JSON.stringify({
    product: [
      { id: H, number: 2 },
      { id: T, number: 1 },
    ],
  })
  const { id } = await shop.call('/users/card/post1', { users_id, type: 3, money: 100, real_collect: 100, additional })
  expect(await shop.call('/log/infoPc', { id })).toMatchObject({
    log: { after: '100.00' },
    send: [
      { field: 'T', value: '1.00', after: 1 },
      { field: 'H', value: '2.00' },
    ],
  })
})

test('a gift that was thrown away keeps nobody from returning what it came with, nor is another taken for it', async () => {
  const users_id = await member('X')
  const gift = JSON.stringify({ product: [{ id: T, number: 2 }] })
  const { id } = await shop.call('/users/card/post1', { users_id, type: 3, money: 100, real_collect: 100, additional: gift })
  const counts = async () => (await cards(users_id)).find(({ card_type }) => card_type === CardKind.count)
  await shop.call('/users/card/del', { id: (await counts())!.id })
  await shop.call('/users/card/post1', { users_id, type: 2, money: 80, real_collect: 80, product: list({ id: T, number: 3 }) })
  await shop.call('/log/refund', { id })
  expect([await figures(users_id), await counts()]).toMatchObject([{ money: '0.00' }, { surplus_number: 3 }])
})

test('nobody pays for stored value that has ended', async () => {
  const sale = { users_id: await member('X'), type: 3, money: 100, real_collect: 100, valid_date: '2020-01-01 00:00:00' }
  expect(await shop.reply('/users/card/post1', sale)).toMatchObject({ code: -1, msg: '过期时间应晚于当前时间' })
})

test('a number given with a sale becomes that of a member who has none, never that of another', async () => {
  const [known, users_id] = [await member('已有', { mobile: '13811112222' }), await member('没有')]
  const topUp = (of: number, mobile: string) =>
    shop.reply('/users/card/post1', { users_id: of, type: 3, money: 1, real_collect: 1, mobile, swictch: true })
  expect(await topUp(users_id, '13811112222')).toMatchObject({ code: -1, msg: '该会员已存在' })
  expect(await topUp(users_id, '1381111')).toMatchObject({ code: -1, msg: '手机号不正确' })
  expect([await topUp(users_id, '13811113333'), await topUp(known, '138****2222')]).toMatchObject([{ code: 0 }, { code: 0 }])
  expect(await figures(users_id)).toMatchObject({ is_autograph: 2 })
  expect([(await figures(users_id)).mobile, (await figures(known)).mobile]).toEqual(['13811113333', '13811112222'])
  expect((await shop.call('/users', { name: '13811113333' })).total).toBe(1)
})

test('what a member spends earns him points that end, and the grade that it reaches', async () => {
  await shop.inside(shop =>
    saveSetting(shop, 'integral', { is_open: 1, card_money: '100', use_card_money: '', sell_money: '30', expire_days: 9 }),
  )
  const rises = { store_id, self_advance: 1 }
  const [silver, gold] = await db
    .insert(levels)
    .values([
      { ...rises, name: '银', money: '100' },
      { ...rises, name: '金', money: '250' },
      { ...rises, name: '别家', money: '260', store_id: (await shop.stranger()).store },
    ])
    .returning()
  const users_id = await member('X')
  const buys = async (number: number) => (await shop.call('/users/record/consume/all', { users_id, products: list({ id: S, number }) })).id
  await shop.call('/users/card/post1', { users_id, type: 3, money: 199, real_collect: 199 })
  expect(await figures(users_id)).toMatchObject({ integral: 1, level_id: null, consume: '0.00' })
  await buys(1)
  expect(await figures(users_id)).toMatchObject({ integral: 4, level_id: silver!.id })
  const second = await buys(2)
  expect(await figures(users_id)).toMatchObject({ integral: 10, level_id: gold!.id })
  await shop.call('/log/refund', { id: second })
  expect(await figures(users_id)).toMatchObject({ integral: 4, level_id: silver!.id, consume: '100.00' })
  // What he has got for them is his: the store is told before it pays back.
  const third = await buys(1)
  await shop.call('/users/integral/modify', { user_id: users_id, reduce: 5 })
  expect(await shop.call('/log/infoPc', { id: third })).toMatchObject({ lost_points: 1 })
})

test('after a refund a member has the grade that he would have without that bill', async () => {
  const [reached] = await db.insert(levels).values({ store_id, name: '满500', self_advance: 1, money: '500' }).returning()
  await db.update(levels).set({ self_advance: 0 }).where(ne(levels.id, reached!.id))
  const [byHand] = await db.insert(levels).values({ store_id, name: '手动' }).returning()
  const [rights] = await db
    .insert(card_types)
    .values({ store_id, type: CardKind.equity, name: '权益卡', price: '9', level_id: level })
    .returning()
  const grade = async (of: number) => (await figures(of)).level_id
  const refund = (id: number) => shop.call('/log/refund', { id })
  const buys = async (users_id: number, number: number) =>
    (await shop.call('/users/record/consume/all', { users_id, products: list({ id: S, number }) })).id
  const topUp = async (users_id: number) =>
    (await shop.call('/users/card/post1', { users_id, type: 3, money: 9, real_collect: 9, level_id: level })).id

  // Each of two equal sales gives it.
  const [stored] = await db
    .insert(card_types)
    .values({ store_id, type: CardKind.value, name: '储值卡', price: '9', usable: '9', level_id: level })
    .returning()
  const sellCard = async (users_id: number) => (await shop.call('/users/card/post', { users_id, card_id: stored!.id, real_collect: 9 })).id
  const [spender, holder] = [await member('X'), await member('X')]
  for (const sell of [topUp, sellCard]) {
    const twice = await member('X')
    const [first, second] = [await sell(twice), await sell(twice)]
    await refund(first)
    expect(await grade(twice)).toBe(level)
    await refund(second)
    expect(await grade(twice)).toBeNull()
  }

  // Without the first, the second does not reach it; the third does.
  const large = await buys(spender, 4)
  await buys(spender, 2)
  expect(await grade(spender)).toBe(reached!.id)
  await refund(large)
  expect(await grade(spender)).toBeNull()
  const third = await buys(spender, 5)
  expect(await grade(spender)).toBe(reached!.id)
  await refund(third)

  // What was changed on a card goes with it; what was given to the member himself stays.
  const sold = await shop.call('/users/card/post', { users_id: holder, card_id: rights!.id, real_collect: 9 })
  const [card] = await cards(holder)
  await shop.call('/users/card/adjust/level', { id: card!.id, level_id: byHand!.id, duration_type: 1 })
  expect(await grade(holder)).toBe(byHand!.id)
  // What he has paid for is not lost by choosing another.
  const kept = '是办卡所得，请先在会员详情中清除'
  expect((await shop.reply('/users/post', { id: holder, level_id: level })).msg).toContain(kept)
  expect((await shop.reply('/levelSet/save', { level_id: level, users_ids: String(holder) })).msg).toContain(kept)
  await refund(sold.id)
  expect(await grade(holder)).toBeNull()
  const given = await topUp(holder)
  for (const level_id of ['', level]) await shop.call('/users/post', { id: holder, level_id })
  await refund(given)
  expect(await grade(holder)).toBe(level)
})

test('after a refund a member was last here when his latest bill that stands was made', async () => {
  const users_id = await member('X')
  const buy = (created_at: string) => shop.call('/users/record/consume/all', { users_id, products: list({ id: S, number: 1 }), created_at })
  await buy('2026-01-05 10:00:00')
  const { id } = await buy('2026-02-05 10:00:00')
  await shop.call('/log/refund', { id })
  expect((await figures(users_id)).dissipate_date).toEqual(new Date('2026-01-05T10:00:00+08:00'))
})

test("a branch's members rise to the grades of the chain", async () => {
  const branch = await shop.branch()
  const { users_id } = await branch.call('/users/post', { name: '分店会员' })
  const money = async (amount: number) => branch.call('/users/record/consume/all', { users_id, products: list({ id: S, number: amount }) })
  await money(5)
  expect((await branch.call('/users/info', { id: users_id })).user.level).toMatchObject({ name: '满500' })
})

test('counts are redeemed where their member is served, though the stores no longer share their items', async () => {
  const branch = await shop.branch()
  const { id: theirs } = await goodsIn(branch, '发膜')
  const visitor = await member('X')
  const { users_id } = await branch.call('/users/post', { name: '分店会员' })
  const sold = { type: 2, money: 80, real_collect: 80 }
  await branch.call('/users/card/post1', { ...sold, users_id: visitor, product: list({ id: theirs, number: 2 }) })
  await branch.call('/users/card/post1', { ...sold, users_id, product: list({ id: T, number: 2 }) })
  await db.update(store).set({ product_switch: 0, users_switch: 0 }).where(eq(store.id, branch.store))

  const products = list({ id: T, number: 1, staff: [] })
  expect(await branch.call('/productSet/goodsInfo', { type: 'consume', event: 1, users_id, products })).toMatchObject([
    { product: { id: T } },
  ])
  const redeemOne = async (at: TestUser, users_id: number) => {
    const [card] = await cards(users_id)
    const [held] = await db.select().from(users_card_product).where(eq(users_card_product.users_card_id, card!.id))
    await at.call('/users/record/consume', { users_id, users_card_id: card!.id, users_product: list({ id: held!.id, number: 1 }) })
    return items(card!.id)
  }
  expect([await redeemOne(shop, visitor), await redeemOne(branch, users_id)]).toEqual([[1], [1]])
  expect((await branch.reply('/users/record/consume/all', { users_id, products: list({ id: T, number: 1 }) })).msg).toBe('数据不存在')
})

test('what was corrected by hand and back is no use; of points that have expired none are taken', async () => {
  await shop.inside(shop =>
    saveSetting(shop, 'integral', { is_open: 1, card_money: '1', use_card_money: '', sell_money: '', expire_days: 9 }),
  )
  const users_id = await member('X')
  const bill = { users_id, money: 80, real_collect: 80 }
  const { id } = await shop.call('/users/card/post1', { ...bill, type: 3 })
  const counts = await shop.call('/users/card/post1', { ...bill, type: 2, product: list({ id: T, number: 3 }) })
  const correct = (change: object) => shop.call('/users/adjust', { users_id, field: 'money', ...change })
  await correct({ reduce: 10 })
  await correct({ add: 10 })
  const [held] = (await shop.call('/users/card', { users_id })).list.flatMap(({ products }) => products)
  for (const number of [1, 3]) await shop.call('/users/product/adjust', { id: held!.id, number })

  shop.setTime(new Date(Date.now() + 10 * day).toISOString())
  await expirePoints.run(shop.service)
  expect(await shop.call('/log/infoPc', { id })).toMatchObject({ lost_points: 0 })
  await shop.call('/users/integral/modify', { user_id: users_id, add: 5 })
  await shop.call('/log/refund', { id: counts.id })
  const deducted = await shop.call('/users/record/consume/money', { users_id, products: list({ id: T, number: 1 }) })
  expect((await shop.reply('/log/refund', { id })).msg).toBe('该卡已有扣卡记录，请先退扣卡单')
  await shop.call('/log/refund', { id: deducted.id })
  await shop.call('/log/refund', { id })
  expect(await figures(users_id)).toMatchObject({ money: '0.00', integral: 5, total_integral: 5 })
})
