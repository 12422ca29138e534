import type { CardKind } from '@velmora/contract/codes'
import { and, eq } from 'drizzle-orm'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { countCard } from '../../built-in'
import { card_items, card_types } from '../../cards/schema'
import { product } from '../../items/schema'
import { coupon, coupon_product } from '../../marketing/schema'
import type { Shop } from '../../platform/shop'
import { testShop } from '../../platform/testing'
import { records } from '../../sales/schema'
import { audit } from '../../sales/settle/audit'
import { giveCoupons } from '../coupons'
import { moveMember, sharedCard } from '../ledger'
import { levels, users_card } from '../schema'

const shop = await testShop()
const { db } = shop.service
const store_id = shop.store
const [haircut, wash] = await db
  .insert(product)
  .values(['理发', '洗头'].map(name => ({ store_id, uuid: name, type: 2 as const, name, price: '100' })))
  .returning()
const [gold, silver] = await db
  .insert(levels)
  .values([
    { store_id, name: '金卡' },
    { store_id, name: '银卡' },
  ])
  .returning()
let users_id = 0

beforeEach(async () => {
  shop.setTime('2026-05-10T10:00:00+08:00')
  users_id = (await shop.call('/users/post', { id: '', name: '王芳' })).users_id
})
afterEach(async () => expect(await shop.inside(({ tx }) => audit(tx))).toEqual([]))

const member = async () => (await shop.call('/users/info', { id: users_id })).user
const card = async () => (await shop.call('/users/card', { users_id })).list[0]!
const log = async () =>
  (await shop.call('/log/usersLog1', { users_id })).list.map(({ type_name, value, field }) =>
    [type_name, Number(value), field].filter(Boolean).join(' '),
  )

/** Sells a card of this kind, as a cashier would. */
async function sell(
  type: CardKind,
  overrides: Partial<typeof card_types.$inferInsert> = {},
  items: Partial<typeof card_items.$inferInsert>[] = [],
) {
  const [made] = await db
    .insert(card_types)
    .values({ store_id, type, name: `${type}号卡`, price: '300', ...overrides })
    .returning()
  if (items.length)
    await db.insert(card_items).values(items.map(item => ({ card_id: made!.id, product_id: haircut!.id, number: 10, ...item })))
  await shop.call('/users/card/post', {
    users_id,
    card_id: made!.id,
    real_collect: '300',
    payment_method: JSON.stringify([{ id: 4, money: '300' }]),
  })
}

test('a balance is raised and lowered, never below zero, and may end on a day', async () => {
  await shop.call('/users/adjust', { users_id, field: 'money', add: '100', reduce: '', remark: '补录', valid_date: '' })
  await shop.call('/users/adjust', { users_id, field: 'money', add: '20', reduce: '50', remark: '', valid_date: '2026-05-12 09:00:00' })
  expect(await member()).toMatchObject({ money: '70.00', total: '120.00', is_expire: 0, expire_text: '1天' })
  expect((await shop.reply('/users/adjust', { users_id, field: 'money', add: '', reduce: '70.01' })).msg).toBe('余额不足')
  // The form sends the end back as it was.
  await shop.call('/users/adjust', { users_id, field: 'money', add: '', reduce: '', remark: '', valid_date: '2026-05-12 09:00:00' })
  expect(await log()).toEqual(['调整有效期 2026-05-12 09:00:00', '手动调整 -50', '手动调整 20', '手动调整 100'])
  expect((await shop.call('/log/usersLog1', { users_id })).list[0]).toMatchObject({ store_admin: { name: '测试', is_admin: 1 } })
  shop.setTime('2026-05-13T10:00:00+08:00')
  expect((await shop.call('/users/card', { users_id })).list).toMatchObject([{ card_type: 2, is_expire: 1, card: { name: '储值卡' } }])
})

test('reward money and points have their own rights, sums and logs', async () => {
  await shop.call('/users/adjust', { users_id, field: 'money_reward', add: '10.5', reduce: '0.25' })
  await shop.call('/users/integral/modify', { user_id: users_id, add: '30', reduce: '', remark: '活动' })
  expect((await shop.reply('/users/integral/modify', { user_id: users_id, add: '', reduce: '31' })).msg).toBe('积分不足')
  expect(await member()).toMatchObject({ money_reward: '10.25', total_reward: '10.50', integral: 30, total_integral: 30 })
  expect((await shop.call('/users/log', { users_id, field: 'money_reward' })).list).toMatchObject([
    { type_name: '调节返利金', value: '-0.25', after: '10.25' },
    { value: '10.50' },
  ])
  expect((await shop.call('/users/integral/log', { user_id: users_id })).list).toMatchObject([
    { value: 30, after: 30, remark: '活动', store_admin: { is_admin: 1 }, expire_time: 0 },
  ])

  const clerk = await shop.operator('changeBounty')
  expect((await clerk.reply('/users/adjust', { users_id, field: 'money_reward', add: '1' })).code).toBe(0)
  expect((await clerk.reply('/users/adjust', { users_id, field: 'money', add: '1' })).msg).toBe('您无此权限')
  expect((await clerk.reply('/users/integral/modify', { user_id: users_id, add: '1' })).msg).toBe('您无此权限')
  expect((await shop.reply('/users/adjust', { users_id, field: 'consume', add: '1' })).code).toBe(-1)
})

test('the counts of an item become what was typed; a used-up item can be taken off', async () => {
  await shop.inside(async shop => {
    const id = await sharedCard(shop, users_id, countCard)
    for (const item of [haircut, wash])
      await moveMember(shop, { users_id, card: id, item: item!.id, field: 'number', value: 5, type_name: '测试', record_id: undefined })
  })
  const [cut, washing] = (await card()).products
  await shop.call('/users/product/adjust', { id: cut!.id, number: '3', remark: '记错' })
  for (const number of ['1.5', '']) expect((await shop.reply('/users/product/adjust', { id: cut!.id, number })).code).toBe(-1)
  expect((await shop.reply('/users/product/del', { id: cut!.id })).msg).toBe('该项目还有剩余次数')
  await shop.call('/users/product/adjust', { id: washing!.id, number: '0' })
  await shop.call('/users/product/del', { id: washing!.id })
  expect(await card()).toMatchObject({ surplus_number: 3, products: [{ product: { name: '理发' }, number: 3 }] })
  expect((await log()).slice(0, 2)).toEqual(['调节用户项目次数 -5 洗头', '调节用户项目次数 -2 理发'])
})

test('a card whose items share one count has that count adjusted', async () => {
  await sell(7, { number: 8 }, [{}, { product_id: wash!.id }])
  const { id } = await card()
  await shop.call('/users/card/adjust/number', { id, number: '9', remark: '' })
  expect(await card()).toMatchObject({ surplus_number: 9, products: [{ number: 0 }, { number: 0 }] })
})

test('the days of a card run, stop, and are added to what is left', async () => {
  await sell(3, { duration: 10 }, [{ number_type: 2 }])
  const { id, end_time } = await card()
  const daysGained = async () => ((await card()).end_time - end_time) / 86_400
  await shop.call('/users/card/adjust/duration', { id, days: '5' })
  await shop.call('/users/card/adjust/duration', { id, days: '-2' })
  expect(await daysGained()).toBe(3)

  shop.setTime('2026-05-10T18:00:00+08:00')
  await shop.call('/users/card/suspend', { id })
  shop.setTime('2026-06-30T10:00:00+08:00')
  expect(await card()).toMatchObject({ is_expire: 0, expire_text: '13天' })
  await shop.call('/users/card/suspend', { id })
  expect(await card()).toMatchObject({ is_expire: 0, expire_text: '13天', suspend_time: 0 })
  // Good until midnight, whenever it was stopped, let run or prolonged.
  shop.setTime('2026-07-13T23:00:00+08:00')
  expect(await card()).toMatchObject({ is_expire: 0, expire_text: '不足1天' })

  shop.setTime('2026-12-30T10:00:00+08:00')
  expect((await card()).is_expire).toBe(1)
  expect((await shop.reply('/users/card/suspend', { id })).msg).toBe('该会员会员卡已到期')
  await shop.call('/users/card/adjust/duration', { id, days: '4' })
  shop.setTime('2026-12-30T20:00:00+08:00')
  expect(await card()).toMatchObject({ is_expire: 0, expire_text: '4天' })
  expect(await log()).toEqual(['调整时长 4', '开始计时', '暂停计时', '调整时长 -2', '调整时长 5'])
})

test('a card that is renewed early begins when the old one ends, unless that is used up', async () => {
  const renew = () => sell(3, { duration: 1, duration_unit: 2 }, [{ number: 1 }])
  const left = async () => (await shop.call('/users/card', { users_id })).list.map(({ expire_text }) => expire_text)
  await renew()
  shop.setTime('2026-05-14T10:00:00+08:00')
  await renew()
  expect(await left()).toEqual(['27天', '57天'])
  // It waits for nothing once that is given back.
  const [first] = await db.select().from(records).where(eq(records.users_id, users_id)).orderBy(records.id)
  await shop.call('/log/refund', { id: first!.id })
  expect(await left()).toEqual(['31天'])
  await shop.call('/users/product/adjust', { id: (await card()).products[0]!.id, number: 0 })
  await renew()
  expect(await left()).toEqual(['31天', '31天'])
})

test('a card that is paused or prolonged takes no day from the next one, which waits for its end', async () => {
  const renew = () => sell(3, { duration: 10 }, [{ number: 1 }])
  const left = async () => (await shop.call('/users/card', { users_id })).list.map(({ expire_text }) => expire_text)
  await renew()
  const held = (await card()).id
  await shop.call('/users/card/suspend', { id: held })
  shop.setTime('2026-06-01T10:00:00+08:00')
  await renew()
  await shop.call('/users/card/suspend', { id: held })
  expect(await left()).toEqual(['10天', '20天'])
  const next = (await shop.call('/users/card', { users_id })).list[1]!.id
  // Whoever stops both, in whatever order, gains nothing by it.
  for (const [until, ...paused] of [
    ['2026-06-30', held],
    ['2026-08-15', held, next],
    ['2026-10-01', next, held],
  ] as const) {
    for (const id of paused) await shop.call('/users/card/suspend', { id })
    shop.setTime(`${until}T10:00:00+08:00`)
    for (const id of paused) await shop.call('/users/card/suspend', { id })
    expect(await left()).toEqual(['10天', '20天'])
  }
  await shop.call('/users/card/adjust/duration', { id: held, days: 3 })
  expect(await left()).toEqual(['13天', '23天'])
  // It waits for nothing once that is thrown away.
  await shop.call('/users/card/del', { id: held })
  expect(await left()).toEqual(['10天'])
})

test('who gives back a lesson or money is told when the card has ended meanwhile', async () => {
  await sell(3, { duration: 1 }, [{ number: 2 }])
  await shop.call('/users/card/post1', { users_id, type: 3, money: 100, real_collect: 100, valid_date: '2026-05-12 00:00:00' })
  const { id: users_card_id, products } = await card()
  const users_product = JSON.stringify([{ id: products[0]!.id, number: 1, price: '100' }])
  for (const [day, is_expire] of [
    ['2026-05-11', 0],
    ['2026-05-12', 1],
  ] as const) {
    shop.setTime('2026-05-10T10:00:00+08:00')
    const bills = [
      await shop.call('/users/record/consume', { users_id, users_card_id, users_product }),
      await shop.call('/users/record/consume/money', { users_id, products: JSON.stringify([{ id: wash!.id, number: 1 }]) }),
    ]
    shop.setTime(`${day}T10:00:00+08:00`)
    for (const { id } of bills) expect(await shop.call('/log/refund', { id })).toMatchObject({ is_expire })
  }
})

test('the grade that a card gives is changed for this member alone, and he follows', async () => {
  await sell(6, { level_id: gold!.id, duration_type: 2, duration: 30 })
  const { id, card: sold } = await card()
  expect(await member()).toMatchObject({ level: { name: '金卡' }, level_data: 2 })
  // The form sends the whole record back.
  const shown = { ...sold, price: '1' }
  await shop.call('/users/card/adjust/level', { ...shown, id, level_id: silver!.id, duration_type: 2, days: 30 })
  expect(await member()).toMatchObject({ level: { name: '银卡' } })
  await shop.call('/users/card/adjust/level', { id, duration_type: 1, days: 30 })
  expect(await member()).toMatchObject({ level: { name: '银卡' }, level_finishtime: 0 })
  for (const days of [undefined, '', '0'])
    expect((await shop.reply('/users/card/adjust/level', { id, duration_type: 2, days })).msg).toBe('请输入剩余时效')
  await shop.call('/users/card/adjust/level', { id, duration_type: 2, days: 7 })
  expect([await card(), await member()]).toMatchObject([{ expire_text: '7天', card: { level: { name: '银卡' } } }, { level_data: 2 }])
  expect(await log()).toEqual(['调整时长 7', '改为永久', '调整等级 银卡'])
  const [type] = await db.select().from(card_types).where(eq(card_types.id, sold.id))
  expect(type).toMatchObject({ level_id: gold!.id, price: '300.00' })

  await shop.call('/users/card/del', { id })
  expect(await member()).toMatchObject({ level_id: null, type: 0 })
  expect((await log())[0]).toBe('卡项作废')
})

test('a voided card leaves with what is on it, and its sale says so', async () => {
  const sales = async () =>
    (
      await db
        .select()
        .from(records)
        .where(and(eq(records.users_id, users_id), eq(records.refund, 0)))
    ).map(({ type, income }) => [type, income])
  await sell(4, { usable: '500' })
  const { id } = await card()
  await shop.call('/users/adjustZkMoney', { users_id, users_card_id: id, add: '', reduce: '100' })
  expect((await card()).use_money).toBe('400.00')
  expect((await (await shop.operator()).reply('/users/card/del', { id })).msg).toBe('您无此权限')
  const shown = { card_type: 4, users_id }
  await shop.call('/users/card/del', { ...shown, id })
  expect([(await shop.call('/users/card', { users_id })).list, await sales()]).toEqual([[], [[9, '300.00']]])

  // A service that came with stored value waits on the count card: without that card, the stored value is still there.
  const gift = JSON.stringify({ product: [{ id: haircut!.id, number: 1 }] })
  await shop.call('/users/card/post1', { users_id, type: 3, money: 5, real_collect: 5, additional: gift })
  const [value, counts] = (await shop.call('/users/card', { users_id })).list
  expect([value, counts]).toMatchObject([{ card_type: 2 }, { card_type: 1 }])
  await shop.call('/users/card/del', { id: counts!.id })
  expect((await sales()).map(([type]) => type).sort()).toEqual([1, 9])
  expect((await shop.reply('/users/card/del', { id: value!.id })).msg).toBe('储值卡还有余额，不能作废')
})

test('a change by hand waits for a sale that is under way, and counts what that brings', async () => {
  const top = (card: number, value: number) => (shop: Shop) =>
    moveMember(shop, { users_id, card, item: haircut!.id, field: 'number', value, type_name: '测试' })
  const id = await shop.inside(shop => sharedCard(shop, users_id, countCard))
  await shop.inside(top(id, 5))
  const besideAnother = async (change: () => Promise<unknown>) => {
    let changed: Promise<unknown>
    await shop.inside(async there => {
      await top(id, 4)(there)
      changed = change()
      await shop.waiting(1)
    })
    await changed!
  }
  await besideAnother(async () => shop.call('/users/product/adjust', { id: (await card()).products[0]!.id, number: 3 }))
  expect((await card()).surplus_number).toBe(3)
  await besideAnother(() => shop.call('/users/card/del', { id }))
  expect((await db.select().from(users_card).where(eq(users_card.id, id)))[0]!.surplus_number).toBe(0)
})

test('each kind of card has its own adjustments', async () => {
  await sell(7, { number: 8 }, [{}])
  const { id, products } = await card()
  const wrong = [
    await shop.reply('/users/product/adjust', { id: products[0]!.id, number: 1 }),
    await shop.reply('/users/card/adjust/duration', { id, days: 1 }),
    await shop.reply('/users/card/suspend', { id }),
    await shop.reply('/users/adjustZkMoney', { users_id, users_card_id: id, add: 1 }),
  ]
  expect(new Set(wrong.map(({ msg }) => msg))).toEqual(new Set(['数据不存在']))
})

test('coupons are listed while they hold, and can be written off once', async () => {
  await shop.inside(async shop => {
    const [made] = await shop.tx
      .insert(coupon)
      .values({ store_id, type: 1, name: '满100减20券', full: '100', reduce: '20', validity: 7 })
      .returning()
    await giveCoupons(shop, users_id, [{ id: made!.id, number: 2 }], 'grant', 1)
  })
  const heldCoupons = async (status: 0 | 1) => (await shop.call('/users/coupon', { users_id, status, limit: 990, type: '' })).list
  const [first] = await heldCoupons(0)
  expect((await member()).coupon_number).toBe(2)
  await shop.call('/users/coupon/used', { id: first!.id })
  expect((await shop.reply('/users/coupon/used', { id: first!.id })).msg).toBe('该优惠券已失效')
  shop.setTime('2026-05-20T10:00:00+08:00')
  expect((await heldCoupons(1)).map(({ admin_use, is_expired, admin }) => [admin_use, is_expired, admin?.name])).toEqual([
    [0, 1, undefined],
    [1, 0, '测试'],
  ])
  expect([await heldCoupons(0), (await member()).coupon_number]).toEqual([[], 0])
})

test('a gift that is handed out for its coupon leaves the stock', async () => {
  const [scarf] = await db
    .insert(product)
    .values({ store_id, uuid: '围巾', type: 1 as const, name: '围巾' })
    .returning()
  const [made] = await db.insert(coupon).values({ store_id, type: 2, name: '围巾礼品券', validity: 7 }).returning()
  await db.insert(coupon_product).values({ coupon_id: made!.id, product_id: scarf!.id })
  const [id] = await shop.inside(shop => giveCoupons(shop, users_id, [{ id: made!.id, number: 1 }], 'grant', 1))
  await shop.call('/users/coupon/used', { id: id! })
  expect((await shop.call('GET /product/stock/detail', { id: scarf!.id })).product.stock).toBe(-1)
})

test('nobody touches the cards of another shop', async () => {
  await sell(3, { duration: 30 }, [{ product_id: haircut!.id, number: 5 }])
  const { id } = await card()
  const stranger = await shop.stranger()
  for (const path of ['/users/card/info', '/users/card/del', '/users/card/suspend'] as const)
    expect((await stranger.reply(path, { id })).msg).toBe('数据不存在')
  expect((await stranger.reply('/users/adjust', { users_id, field: 'money', add: '5' })).msg).toBe('数据不存在')
  expect((await stranger.reply('/users/integral/modify', { user_id: users_id, add: 5 })).msg).toBe('数据不存在')
})
