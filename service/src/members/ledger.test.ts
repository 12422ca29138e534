import { and, desc, eq, inArray } from 'drizzle-orm'
import { afterEach, expect, test } from 'vitest'
import { countCard } from '../built-in'
import { product } from '../items/schema'
import { testShop } from '../platform/testing'
import { audit } from '../sales/settle/audit'
import { moveMember, sharedCard, undoMovement, type Movement } from './ledger'
import { lots, member_log, unlimited, users, users_card, users_card_product, type Field } from './schema'

const shop = await testShop()
const { db } = shop.service
const [service] = await db.insert(product).values({ store_id: shop.store, uuid: 's', type: 2, name: '理发', price: '100' }).returning()
const item = service!.id

const newMember = async () => (await db.insert(users).values({ store_id: shop.store, name: '王敏' }).returning())[0]!.id
const figures = async (id: number) => (await db.select().from(users).where(eq(users.id, id)))[0]!
const move = (users_id: number, field: Field, value: number, overrides: Partial<Movement> = {}) =>
  shop.inside(shop => moveMember(shop, { users_id, field, value, type_name: '测试', ...overrides }))
const undo = (id: number) =>
  shop.inside(async shop => undoMovement(shop, (await shop.tx.select().from(member_log).where(eq(member_log.id, id)))[0]!))
/** What is left of each credit, and what one unit of it cost. */
const left = async (users_id: number, field: Field) =>
  (
    await db
      .select()
      .from(lots)
      .where(and(eq(lots.users_id, users_id), eq(lots.field, field)))
      .orderBy(lots.id)
  ).map(lot => [Number(lot.left), Number(lot.unit_paid)])

afterEach(async () => expect(await shop.inside(({ tx }) => audit(tx))).toEqual([]))

test('what expires first is spent first, then the oldest, and what it cost is known', async () => {
  const id = await newMember()
  await move(id, 'integral', 10)
  await move(id, 'integral', 20, { expire_time: new Date('2030-01-02') })
  await move(id, 'integral', 30, { expire_time: new Date('2030-01-01') })
  const [spent] = await db
    .select()
    .from(member_log)
    .where(eq(member_log.id, await move(id, 'integral', -55)))
  expect(spent!.lots.map(lot => Number(lot.qty)).sort()).toEqual([20, 30, 5])
  expect(await figures(id)).toMatchObject({ integral: 5, total_integral: 60 })

  await move(id, 'money', 1200, { paid: '1000' })
  await move(id, 'money', 100)
  await move(id, 'money', -1210)
  expect(await left(id, 'money')).toEqual([
    [0, 0.833333333333],
    [90, 0],
  ])
})

test('what was taken off by mistake and given back is paid for as before; only what goes beyond is a present', async () => {
  const id = await newMember()
  await move(id, 'money', 1000, { paid: '900' })
  await move(id, 'money', -50, { type_name: '消费' })
  for (const [less, more] of [
    [-900, 920],
    [-970, 970],
  ] as const) {
    await move(id, 'money', less)
    await move(id, 'money', more, { corrects: true })
    expect(await left(id, 'money')).toEqual([
      [950, 0.9],
      [20, 0],
    ])
  }
})

test('a figure never falls below zero, but for a balance that may be overdrawn', async () => {
  const id = await newMember()
  const cases: [Field, string][] = [
    ['money', '余额不足'],
    ['integral', '积分不足'],
    ['money_reward', '奖励金不足'],
    ['arrears', '已超过欠款金额'],
  ]
  for (const [field, refusal] of cases) {
    await move(id, field, 5)
    await expect(move(id, field, -6)).rejects.toThrow(refusal)
  }
  await expect(move(id, 'integral', 0.5)).rejects.toThrow('请输入正确的数值')
  await move(id, 'money', -30, { overdraw: true })
  expect(await figures(id)).toMatchObject({ money: '-25.00', total: '5.00', integral: 5 })
})

test('a top-up covers an overdraft first; taking the debit back fills it up again', async () => {
  const id = await newMember()
  await move(id, 'money', 50)
  const bill = await move(id, 'money', -80, { overdraw: true })
  const topUp = await move(id, 'money', 100, { paid: '100' })
  expect(await left(id, 'money')).toEqual([
    [0, 0],
    [70, 1],
  ])
  await undo(bill)
  expect(await figures(id)).toMatchObject({ money: '150.00', total: '150.00' })
  await undo(topUp)
  expect(await figures(id)).toMatchObject({ money: '50.00', total: '50.00' })
})

test('counts stand on one card for each member; unlimited ones stay unlimited', async () => {
  const id = await newMember()
  const card = await shop.inside(shop => sharedCard(shop, id, countCard))
  await move(id, 'number', 10, { card, item, paid: '500' })
  const used = await move(id, 'number', -3, { card, item })
  await expect(move(id, 'number', -8, { card, item })).rejects.toThrow('剩余次数不足')
  await undo(used)
  await db.update(users_card).set({ deleted_at: new Date() }).where(eq(users_card.id, card))
  await move(id, 'number', 2, { card, item })
  const [held] = await db.select().from(users_card).where(eq(users_card.users_id, id))
  expect(held).toMatchObject({ surplus_number: 12, deleted_at: null })

  const [discountCard] = await db.insert(users_card).values({ store_id: shop.store, users_id: id, card_id: 2, card_type: 3 }).returning()
  await move(id, 'number', unlimited, { card: discountCard!.id, item })
  const one = await move(id, 'number', -2, { card: discountCard!.id, item })
  const [left] = await db.select().from(users_card_product).where(eq(users_card_product.users_card_id, discountCard!.id))
  expect(left).toMatchObject({ number: unlimited, number_type: 2 })
  await undo(one)
})

test('counts that were bought singly outlive the unlimited ones that join them', async () => {
  const id = await newMember()
  const card = await shop.inside(shop => sharedCard(shop, id, countCard))
  const left = async () => (await db.select().from(users_card_product).where(eq(users_card_product.users_card_id, card)))[0]!.number
  await move(id, 'number', 5, { card, item })
  const [first, second] = [await move(id, 'number', unlimited, { card, item }), await move(id, 'number', unlimited, { card, item })]
  const used = await move(id, 'number', -2, { card, item })
  await undo(first)
  expect(await left()).toBe(unlimited)
  await undo(second)
  expect(await left()).toBe(3)
  await undo(used)
  expect(await left()).toBe(5)

  await move(id, 'number', unlimited, { card, item })
  const emptied = await move(id, 'number', -unlimited, { card, item })
  expect(await left()).toBe(0)
  await undo(emptied)
  expect(await left()).toBe(unlimited)
})

test('a refund asks for no points that are gone, and a debt repaid since comes back as stored value', async () => {
  const id = await newMember()
  const gained = await move(id, 'integral', 10)
  const spent = await move(id, 'integral', -8)
  const owed = await move(id, 'arrears', 100)
  await move(id, 'arrears', -70)
  await undo(gained)
  await undo(owed)
  expect(await figures(id)).toMatchObject({ integral: 0, total_integral: 8, arrears: '0.00', money: '70.00' })
  // Nor does what they had paid for bring them back.
  await undo(spent)
  expect(await figures(id)).toMatchObject({ integral: 0, total_integral: 0 })
})

test('what was paid into a balance that has ended can be spent, unlike what returns to it', async () => {
  const id = await newMember()
  const end = async (valid_date: Date) => db.update(users).set({ valid_date }).where(eq(users.id, id))
  await move(id, 'money', 50)
  const spent = await move(id, 'money', -30)
  const owed = await move(id, 'arrears', 20)
  await move(id, 'arrears', -20)
  const over = new Date(0)
  await end(over)
  await undo(spent)
  expect(await figures(id)).toMatchObject({ money: '50.00', valid_date: over })
  await undo(owed)
  expect(await figures(id)).toMatchObject({ money: '70.00', valid_date: null })
  const later = new Date('2040-01-01')
  await end(later)
  await move(id, 'money', 10, { paid: '10' })
  expect((await figures(id)).valid_date).toEqual(later)
})

// oxfmt-ignore
test.each([
  // points before, which of the two bills is taken back first, points after each refund
  [0,  ['gained', 'spent'], [0, 0]],
  [0,  ['spent', 'gained'], [10, 0]],
  [3,  ['gained', 'spent'], [0, 3]],
  [20, ['gained', 'spent'], [10, 20]],
] as const)('with %i points, 10 that a bill gave and another took are gone in whatever order both are taken back', async (before, order, after) => {
  const id = await newMember()
  const bills = { gained: await move(id, 'integral', 10), spent: await move(id, 'integral', -10) }
  if (before) await move(id, 'integral', before)
  const points = []
  for (const bill of order) {
    await undo(bills[bill])
    points.push((await figures(id)).integral)
  }
  expect(points).toEqual(after)
})

test('a bill gives back no points that its own had to stand in for', async () => {
  const id = await newMember()
  const first = await move(id, 'integral', 20)
  const second = [await move(id, 'integral', -20), await move(id, 'integral', 16)]
  await undo(first)
  expect((await figures(id)).integral).toBe(0)
  const rows = await db.select().from(member_log).where(inArray(member_log.id, second)).orderBy(desc(member_log.id))
  await shop.inside(async shop => {
    for (const row of rows) await undoMovement(shop, row)
  })
  expect((await figures(id)).integral).toBe(0)
})

test('two phones that take the last count at once get it once', async () => {
  const id = await newMember()
  const card = await shop.inside(shop => sharedCard(shop, id, countCard))
  await move(id, 'number', 1, { card, item })
  const tries = await Promise.allSettled([1, 2, 3].map(() => move(id, 'number', -1, { card, item })))
  expect(tries.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected', 'rejected'])
})
