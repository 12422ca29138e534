import { and, eq, isNull } from 'drizzle-orm'
import { afterEach, expect, test } from 'vitest'
import { card_types } from '../cards/schema'
import { users, users_coupon } from '../members/schema'
import { admin, store } from '../platform/schema'
import { audit } from '../sales/settle/audit'
import { exampleShop } from '../sales/testing'
import { saveCommissionSettings } from '../staff/settings'
import { coupon, union_activity } from './schema'

const { shop, db, T, member } = await exampleShop()
const partner = await shop.stranger()
await db.update(store).set({ nickname: '花店', mobile: '13700000001' }).where(eq(store.id, partner.store))
const { id: off20 } = await partner.call('/coupon/post', { type: 1, full: '100', reduce: '20', validity: 7 })
const card = async (store_id: number, overrides: Partial<typeof card_types.$inferInsert> = {}) =>
  (await db.insert(card_types).values({ store_id, type: 2, name: '充200', price: '200', usable: '200', ...overrides }).returning())[0]!.id // oxfmt-ignore
const [ours, theirs] = [await card(shop.store), await card(partner.store)]

afterEach(async () => expect(await shop.inside(({ tx }) => audit(tx))).toEqual([]))

const period = { start_time: '2020-01-01 00:00:00', end_time: '2040-01-01 00:00:00' }
const coupons = JSON.stringify([{ type: 1, value: off20, number: 2 }])
const spends = (value: string) => JSON.stringify({ type: '1', value })
const propose = (extra: object = {}) =>
  shop.reply('/union_activity/form', {
    id: '',
    union_store_id: partner.store,
    ...period,
    condition: spends('80'),
    presents: coupons,
    ...extra,
  })
const agree = async (id: number) => partner.call('/union_activity/reply', { id, answer: 1 })
const buy = async (users_id: number, number = 1) =>
  (await shop.call('/users/record/consume/all', { users_id, products: JSON.stringify([{ id: T, number }]) })).id
/** What the customer with this number has in the partner's store. */
async function gotThere(mobile: string) {
  const [found] = await db
    .select()
    .from(users)
    .where(and(eq(users.mobile, mobile), eq(users.store_id, partner.store)))
  if (!found) return undefined
  const held = await db.$count(users_coupon, and(eq(users_coupon.users_id, found.id), isNull(users_coupon.deleted_at)))
  return { name: found.name, money: found.money, coupons: held }
}

test('a partner is found by his whole number, and by nobody who goes on trying', async () => {
  expect((await propose()).msg).toBe('请选择门店')
  expect((await shop.reply('/union_activity/chooseCoupon', { store_id: partner.store })).code).toBeLessThan(0)
  expect((await shop.reply('/union_activity/chooseStore', { mobile: '1370000' })).msg).toBe('手机号不正确')
  expect((await partner.reply('/union_activity/chooseStore', { mobile: '13700000001' })).msg).toBe('没有找到该商家')
  expect(await shop.call('/union_activity/chooseStore', { mobile: '13700000001' })).toMatchObject({ id: partner.store, nickname: '花店' })
  // A branch has the number of its first operator, and of no other.
  const branch = await shop.branch()
  const operator = (place: number) => ({
    store_id: branch.store,
    username: `分店${place}`,
    mobile: `1380000000${place}`,
    password_hash: '',
  })
  await db.insert(admin).values([operator(1), operator(2)])
  expect(await shop.call('/union_activity/chooseStore', { mobile: '13800000001' })).toMatchObject({
    id: branch.store,
    mobile: '13800000001',
  })
  expect((await shop.reply('/union_activity/chooseStore', { mobile: '13800000002' })).msg).toBe('没有找到该商家')
  expect((await shop.call('/union_activity/chooseCoupon', { store_id: partner.store })).list).toMatchObject([{ id: off20 }])
  expect((await shop.call('/union_activity/chooseCard', { store_id: partner.store })).list).toMatchObject([{ id: theirs }])
  for (let tries = 0; tries < 29; tries++) await partner.reply('/union_activity/chooseStore', { mobile: '13700000002' })
  expect((await partner.reply('/union_activity/chooseStore', { mobile: '13700000002' })).msg).toContain('过于频繁')
})

test.each([
  [{ union_store_id: '' }, '请选择门店'],
  [{ start_time: '' }, '请选择开始时间'],
  [{ end_time: '' }, '请选择结束时间'],
  [{ end_time: period.start_time }, '结束时间不能小于开始时间'],
  [{ condition: spends('') }, '请输入满多少'],
  [{ condition: spends('-5') }, '请输入正确的数值'],
  [{ condition: '{"type":2,"value":""}' }, '请选择卡片'],
  [{ condition: `{"type":2,"value":${theirs}}` }, '数据不存在'],
  [{ presents: '[]' }, '请选择赠送的优惠券或卡片'],
  [{ presents: `[{"type":2,"value":${ours},"number":1}]` }, '数据不存在'],
])('an alliance with %j is refused', async (sent, text) => expect((await propose(sent)).msg).toBe(text))

test('the partner answers to the terms that he has read, and again once they change', async () => {
  const { id } = (await propose()).data
  const invited = await partner.call('/union_activity/index', { type: 2 })
  expect(invited).toMatchObject({
    waitConfirm: 1,
    list: [{ id, reply_at: '', presents: [{ type: 1, number: 2, coupon: { name: '满100减20券' } }] }],
  })
  await propose({ id, condition: spends('90') })
  expect((await partner.reply('/union_activity/reply', { id, answer: 1, version: invited.list[0]!.version })).msg).toContain('已修改')
  expect((await shop.reply('/union_activity/reply', { id, answer: 1 })).code).toBeLessThan(0)
  await agree(id)
  await propose({ id, condition: spends('90') })
  expect(await shop.call('/union_activity/detail', { id })).toMatchObject({ status: 1, condition: { type: 1, value: '90.00' } })
  await propose({ id, condition: spends('80') })
  expect(await shop.call('/union_activity/detail', { id })).toMatchObject({ status: 0, reply_at: '' })
  await db.update(union_activity).set({ end_time: new Date('2021-01-01') })
})

test('whoever spends enough has coupons of the partner, unless he gives the goods back', async () => {
  const { id } = (await propose({ condition: spends('160') })).data
  const customer = await member('林', { mobile: '13900000001' })
  await buy(customer, 2)
  expect(await gotThere('13900000001')).toBeUndefined()
  await agree(id)
  await buy(customer)
  expect(await gotThere('13900000001')).toBeUndefined()
  const sale = await buy(customer, 2)
  expect(await gotThere('13900000001')).toEqual({ name: '林', money: '0.00', coupons: 2 })
  expect((await shop.call('/log/infoPc', { id: sale })).send_coupons).toEqual([])
  await buy(await member('nobody knows his number'), 2)
  expect((await partner.call('/users')).total).toBe(1)
  await shop.call('/log/refund', { id: sale })
  expect(await gotThere('13900000001')).toMatchObject({ coupons: 0 })

  // What the partner has given up is left out.
  await db.update(coupon).set({ deleted_at: new Date() }).where(eq(coupon.id, off20))
  await buy(customer, 2)
  expect(await gotThere('13900000001')).toMatchObject({ coupons: 0 })
  expect(await shop.call('/union_activity/detail', { id })).toMatchObject({ status: 1, presents: [] })
  await db.update(union_activity).set({ end_time: new Date('2021-01-01') })
})

test('whoever buys the card has cards of the partner, which go with its refund while nothing of them is used', async () => {
  const mustNameStaff = (staff_switch: 0 | 1) =>
    shop.inside(shop => saveCommissionSettings({ ...shop, store: partner.store }, { staff_switch }))
  await mustNameStaff(1)
  const gone = await card(partner.store, { name: '不再有的卡' })
  const presents = JSON.stringify([theirs, gone].map(value => ({ type: 2, value, number: 2 })))
  const { id } = (await propose({ condition: `{"type":2,"value":${ours}}`, presents })).data
  await agree(id)
  await db.update(card_types).set({ deleted_at: new Date() }).where(eq(card_types.id, gone))
  const customer = await member('周', { mobile: '13900000002' })
  const sell = async () => (await shop.call('/users/card/post', { users_id: customer, card_id: ours, real_collect: '200' })).id
  await buy(customer, 5)
  expect(await gotThere('13900000002')).toBeUndefined()

  const first = await sell()
  expect(await gotThere('13900000002')).toMatchObject({ money: '400.00' })
  await shop.call('/log/refund', { id: first })
  expect(await gotThere('13900000002')).toMatchObject({ money: '0.00' })

  const second = await sell()
  await mustNameStaff(0)
  const [there] = (await partner.call('/users', { name: '13900000002' })).list
  await partner.call('/users/record/consume/money', { users_id: there!.id, consumption_amount: '50' })
  await shop.call('/log/refund', { id: second })
  expect(await gotThere('13900000002')).toMatchObject({ money: '150.00' })
})
