import { CardKind } from '@velmora/contract/codes'
import { day } from '@velmora/contract/time'
import type { Id } from '@velmora/contract/wire'
import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { countCard } from '../../built-in'
import { card_prices, card_types } from '../../cards/schema'
import { cardToSell } from '../../cards/sold-card'
import { product } from '../../items/schema'
import { coupon, coupon_product, full_minus } from '../../marketing/schema'
import { moveMember, sharedCard } from '../../members/ledger'
import { level_items, users_card, users_card_product, users_coupon } from '../../members/schema'
import { exampleShop } from '../testing'
import type { Bill, Line } from '../types'
import { quote } from './quote'

const { shop, db, S, T, G, H, label, level, item, member, offer } = await exampleShop()
const store_id = shop.store
const daysFromNow = (days: number) => new Date(Date.now() + days * day)

const line = (product_id: Id, overrides: Partial<Line> = {}): Line => ({
  product_id,
  number: '1',
  addons: [],
  typed: false,
  staffs: [],
  ...overrides,
})
const quoteBill = (lines: Line[], overrides: Partial<Bill> = {}) =>
  shop.inside(shop =>
    quote(shop, {
      from: 'walkin',
      lines,
      card: 'none',
      gift: 'best',
      special: 'best',
      coupon: 'best',
      full_minus: 'best',
      reward: true,
      discount: '0',
      ...overrides,
    }),
  )

test('catalogue prices, labels, grade and its own prices come from the records', async () => {
  await db.insert(level_items).values({ store_id, level_id: level, product_id: T, type: 1, price: '50' })
  const lines = [line(S), line(T, { number: '2' }), line(H, { addons: [label] }), line(H)]
  const Y = await member('Y', { level_id: level })
  expect(await quoteBill(lines, { users_id: Y })).toMatchObject({
    list: '312.00',
    level: '231.80',
    lines: [{ price: '85.00' }, { price: '50.00' }, { price: '24.30' }, { price: '22.50' }],
  })
  const former = await member('Y', { level_id: level, level_finishtime: daysFromNow(-1) })
  expect((await quoteBill(lines, { users_id: former })).due).toBe('312.00')
  expect((await quoteBill(lines, { users_id: former, came_at: daysFromNow(-2) })).due).toBe('231.80')
})

test('only what is valid now, or was when the bill was opened, lowers it', async () => {
  const X = await member('X')
  const [template] = await db.insert(coupon).values({ store_id, type: 2, name: 'G礼品券' }).returning()
  await db.insert(coupon_product).values({ coupon_id: template!.id, product_id: G })
  const held = { store_id, users_id: X, coupon_id: template!.id, source: 'test', source_id: 1 }
  const [, good] = await db
    .insert(users_coupon)
    .values([
      { ...held, start_time: daysFromNow(-9), expire_time: daysFromNow(-1) },
      { ...held, start_time: daysFromNow(-9), expire_time: daysFromNow(1) },
      { ...held, start_time: daysFromNow(-9), expire_time: daysFromNow(1), used_at: daysFromNow(-1) },
    ])
    .returning()
  const past = { full: '1', minus: '50', start_time: daysFromNow(-9), end_time: daysFromNow(-1) }
  await db.insert(full_minus).values([
    { store_id, ...past, status: 3 },
    { store_id, full: '1', minus: '99', status: 2 },
    { store_id: (await shop.stranger()).store, full: '1', minus: '99' },
  ])
  const best = await offer('100', '10')

  const now = await quoteBill([line(G), line(S)], { users_id: X })
  expect(now).toMatchObject({ coupons: [{ id: good!.id, off: '150.00' }], offer: { id: best, off: '10.00' }, due: '90.00' })
  expect(now.usable).toHaveLength(1)
  for (const since of ['created_at', 'came_at']) expect((await quoteBill([line(S)], { [since]: daysFromNow(-2) })).due).toBe('50.00')
  await db.delete(full_minus)
})

test('cards pay by what is on them; ended and paused ones do not', async () => {
  const X = await member('X')
  const [type] = await db.insert(card_types).values({ store_id, type: 4, name: '八折卡', discount: 80 }).returning()
  await db.insert(card_prices).values({ card_id: type!.id, product_id: T, type: 1, price: '30' })
  const card = await shop.inside(shop => cardToSell(shop, type!.id))
  const [discountCard] = await db.insert(users_card).values({ store_id, users_id: X, card_id: type!.id, card_type: 4, card }).returning()
  const times = { store_id, users_id: X, card_id: type!.id, card_type: CardKind.duration, surplus_number: 9 }
  const [ended, paused] = await db
    .insert(users_card)
    .values([
      { ...times, end_time: daysFromNow(-1) },
      { ...times, end_time: daysFromNow(9), suspend_time: daysFromNow(-1) },
    ])
    .returning()
  for (const { id } of [ended!, paused!])
    await db.insert(users_card_product).values({ store_id, users_card_id: id, product_id: S, number: 9 })
  await shop.inside(async shop => {
    const movement = { users_id: X, type_name: '办卡' }
    await moveMember(shop, { ...movement, field: 'use_money', card: discountCard!.id, value: 110 })
    await moveMember(shop, { ...movement, field: 'money', value: 100 })
    await moveMember(shop, { ...movement, field: 'number', card: await sharedCard(shop, X, countCard), item: S, value: 1 })
  })

  const room = await quoteBill([line(S), line(S), line(T), line(S)], { from: 'room', card: 'auto', users_id: X })
  expect(room.lines.map(({ price, use_card }) => [price, use_card?.card_type])).toEqual([
    ['100.00', 1],
    ['80.00', 4],
    ['30.00', 4],
    ['100.00', 2],
  ])
  expect(room).toMatchObject({ list: '380.00', used: '210.00', due: '0.00' })

  const count = (card: Id, number: string) => quoteBill([line(S, { number })], { from: 'count', card, users_id: X })
  await expect(count(ended!.id, '1')).rejects.toThrow('该会员会员卡已到期')
  await expect(count(paused!.id, '1')).rejects.toThrow('该会员会员卡已暂停计时')
  await expect(quoteBill([line(S, { number: '2' })], { from: 'batch', card: 'auto', users_id: X })).rejects.toThrow('剩余次数不足')
  for (const [card, why] of [
    [ended!, '会员卡已到期'],
    [paused!, '会员卡已暂停计时'],
  ] as const) {
    const users_id = await member('Y')
    await db.update(users_card).set({ users_id }).where(eq(users_card.id, card.id))
    await expect(quoteBill([line(S)], { from: 'batch', card: 'auto', users_id })).rejects.toThrow(why)
  }
  const late = await member('X', { valid_date: daysFromNow(-1) })
  await expect(quoteBill([line(S)], { from: 'stored', card: 'balance', users_id: late })).rejects.toThrow('卡项已过期')
  await shop.inside(shop => moveMember(shop, { users_id: late, field: 'money', value: 500, type_name: '充值' }))
  for (const from of ['room', 'hand', 'car', 'laundry'] as const)
    expect(await quoteBill([line(S)], { from, card: 'auto', users_id: late })).toMatchObject({ used: '0.00', due: '100.00' })
})

test("somebody else's items, members and cards are unknown", async () => {
  const other = await shop.stranger()
  const [foreign] = await db.insert(product).values({ store_id: other.store, uuid: 'x', type: 2, name: 'x' }).returning()
  const [mine, theirs] = [await member('X'), await member('X', { store_id: other.store })]
  const [card] = await db
    .insert(users_card)
    .values({ store_id, users_id: await member('Z'), card_id: 2, card_type: 2 })
    .returning()
  await expect(quoteBill([line(foreign!.id)])).rejects.toThrow('数据不存在')
  await expect(quoteBill([line(S)], { users_id: theirs })).rejects.toThrow('数据不存在')
  await expect(quoteBill([line(S)], { users_id: mine, from: 'stored', card: card!.id })).rejects.toThrow('数据不存在')
  const branch = await shop.branch()
  const shared = await item('共享', 2, '9.00', { store_id: branch.store })
  expect((await quoteBill([line(shared)])).due).toBe('9.00')
})
