import { LuckyDrawPrizeType, LuckyDrawType, type LuckyDrawSettings } from '@velmora/contract/marketing/lucky-draw'
import { minute } from '@velmora/contract/time'
import type { Id } from '@velmora/contract/wire'
import { eq } from 'drizzle-orm'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { outsiders } from '../../finance/testing'
import { product } from '../../items/schema'
import { mall_order } from '../../mall/schema'
import { moveMember } from '../../members/ledger'
import { indexForSearch } from '../../members/profile/list'
import { users, users_coupon } from '../../members/schema'
import { visitAgain } from '../../messaging/care'
import { outgoing } from '../../messaging/schema'
import { inStore } from '../../platform/open-shop'
import { store } from '../../platform/schema'
import { audit } from '../../sales/settle/audit'
import { exampleShop } from '../../sales/testing'
import { lucky_prize } from '../schema'
import { draw } from './draws'

const { shop, db, S, G, H, X, Y, member } = await exampleShop()
const { free, points, money } = LuckyDrawType
const { goods, service, balance, points: integral, coupon, nothing } = LuckyDrawPrizeType

const now = new Date()
beforeEach(async () => {
  shop.setTime(now.toISOString())
  await db.delete(lucky_prize)
})
afterEach(async () => expect(await db.transaction(audit)).toEqual([]))

const drawn = (users_id: Id, type: LuckyDrawType = free) => inStore(shop.service, shop.store, 'a draw', shop => draw(shop, users_id, type))
const allow = (rules: Partial<LuckyDrawSettings>) => shop.call('/luckdraw/set', { ...off, ...rules })
const off = {
  member_switch: 0,
  member_frequency_all: '',
  member_frequency: '',
  integral_switch: 0,
  integral: '',
  integral_frequency: '',
  pay_switch: 0,
  pay: '',
  pay_frequency: '',
}
const often: Partial<LuckyDrawSettings> = { member_switch: 1, member_frequency: 99, member_frequency_all: 99 }
const makeCoupon = () => shop.call('/coupon/post', { type: 1, validity: 30, full: '100', reduce: '10' }) as unknown as Promise<{ id: Id }>

/** Everybody wins the first prize. */
async function wheel(won: Partial<typeof lucky_prize.$inferInsert> = {}) {
  await db.delete(lucky_prize)
  const blank = { store_id: shop.store, type: nothing, name: '谢谢参与', image: '/a.png', probability: 1 }
  await db.insert(lucky_prize).values([{ ...blank, probability: 10_000, ...won }, ...Array<typeof blank>(7).fill(blank)])
}

test('eight prizes share all draws, whoever adds them at once', async () => {
  const post = (probability: unknown, extra: object = {}) =>
    shop.reply('/luckdraw/prize/post', { type: balance, name: '', image: '/a.png', probability, balance: '5', ...extra })
  const faults = [
    [await post(''), '请输入概率'],
    [await post(0), '请输入概率'],
    [await post('12.5'), '概率请输入正整数'],
    [await post(10_001), '概率不能大于剩余概率'],
    [await post(1, { image: '' }), '请上传图片'],
    [await post(1, { balance: '' }), '请输入账户余额'],
    [await post(1, { type: integral }), '请输入账户积分'],
    [await post(1, { type: goods }), '请选择商品'],
    [await post(1, { type: goods, product_id: S }), '该项目商品已删除'],
    [await post(1, { type: coupon }), '请选择优惠券'],
  ] as const
  for (const [reply, msg] of faults) expect(reply).toMatchObject({ code: -1, msg })

  const { id: coupon_id } = await makeCoupon()
  await post(1000, { type: service, product_id: S })
  await post(1000, { type: coupon, coupon_id })
  for (let more = 0; more < 4; more++) await post('500', { type: nothing })
  expect((await shop.atOnce(...[1, 2].map(() => () => post(2000)))).map(({ msg }) => msg).sort()).toEqual([
    '',
    '最后一个奖品的概率须为万分之4000',
  ])
  expect(await shop.call('/luckdraw/prize/getProbability')).toEqual({ probability_max: 4000 })
  await post(4000)
  expect(await post(1)).toMatchObject({ msg: '奖品数量不能超过8个' })

  const { lists } = await shop.call('/luckdraw/prize')
  expect(lists.map(({ name }) => name)).toEqual(['S', '满100减10券', ...Array(4).fill('谢谢参与'), '账户余额', '账户余额'])
  const { id } = lists[0]!
  expect((await shop.call('/luckdraw/prize/info', { id })).prize).toMatchObject({ type: service, product_id: S, probability: 1000 })
  expect(await (await shop.stranger()).reply('/luckdraw/prize/del', { id })).toMatchObject({ msg: '数据不存在' })
  expect(await (await shop.operator('coupon')).reply('/luckdraw/prize/del', { id })).toMatchObject({ msg: '您无此权限' })
  await shop.call('/luckdraw/prize/del', { id })
  expect(await shop.call('/luckdraw/prize/getProbability')).toEqual({ probability_max: 1000 })
  await allow(often)
  await expect(drawn(X)).rejects.toThrow('该抽奖活动未开启')
})

test('whatever is won arrives, even if the store does not sell it any more', async () => {
  await allow(often)
  const has = async () => (await db.select().from(users).where(eq(users.id, X)))[0]!
  const before = await has()
  await wheel({ type: balance, name: '账户余额', balance: '8.80' })
  await drawn(X)
  await wheel({ type: integral, name: '账户积分', integral: 50 })
  await drawn(X)
  expect(await has()).toMatchObject({ money: (Number(before.money) + 8.8).toFixed(2), integral: before.integral + 50 })

  const { id: coupon_id } = await makeCoupon()
  await wheel({ type: coupon, name: '满100减10券', coupon_id })
  await shop.call('/coupon/del', { id: coupon_id })
  await drawn(X)
  expect(await db.$count(users_coupon, eq(users_coupon.users_id, X))).toBe(1)

  const { store: other } = await shop.branch()
  const [elsewhere] = await db.insert(product).values({ store_id: other, uuid: 'E', name: 'E', type: 1, price: '9.00' }).returning()
  await wheel({ type: goods, name: 'E', product_id: elsewhere!.id })
  await db.update(store).set({ product_switch: 0 })
  await drawn(X)
  await wheel({ type: goods, name: 'G', product_id: G })
  await db.update(product).set({ deleted_at: new Date() }).where(eq(product.id, G))
  expect(await drawn(X)).toMatchObject({ prize: { name: 'G' } })

  const [order] = await db.select().from(mall_order).orderBy(mall_order.id).offset(1)
  expect(order).toMatchObject({ type: 6, order_status: 3, pay_price: '0.00' })
  const [last, , third] = (await shop.call('/luckdraw/join', { users_id: X })).list
  expect([last, third]).toMatchObject([
    { prize_type: goods, status: 0, receive_time: 0 },
    { prize_type: coupon, prize_name: '满100减10券', type: free },
  ])
  await shop.call('/users/order/check', { id: order!.id, code: order!.code, products: JSON.stringify([{ product_id: G, number: 1 }]) })
  const received = Math.floor(now.getTime() / 1000)
  expect((await shop.call('/luckdraw/join', { users_id: X })).list[0]).toMatchObject({ status: 1, receive_time: received })
})

test('members draw as often as the rules say, however fast they tap', async () => {
  await wheel()
  const atOnce = async (type: LuckyDrawType) =>
    (await Promise.allSettled([1, 2, 3, 4].map(() => drawn(Y, type)))).filter(({ status }) => status === 'fulfilled').length
  expect(await shop.call('/luckdraw/get')).toHaveProperty('luckdraw')
  await allow({ member_switch: 1 })
  expect(await atOnce(free)).toBe(0)
  await allow({ member_switch: 1, member_frequency: 2, member_frequency_all: 3 })
  expect(await atOnce(free)).toBe(2)
  shop.setTime(new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1).toISOString())
  expect(await atOnce(free)).toBe(1)
  await expect(drawn(Y)).rejects.toThrow('抽奖次数已用完')
  // A limit that was left empty is none.
  await allow({ member_switch: 1, member_frequency: 2 })
  expect(await atOnce(free)).toBe(1)

  await allow({ integral_switch: 1, integral_frequency: 9 })
  expect(await atOnce(points)).toBe(0)
  await allow({ integral_switch: 1, integral_frequency: 1, integral: 20 })
  await shop.inside(shop => moveMember(shop, { users_id: Y, field: 'integral', value: 70, type_name: '测试' }))
  expect(await atOnce(points)).toBe(1)
  await allow({ integral_switch: 1, integral: 20 })
  expect(await atOnce(points)).toBe(2)
  await expect(drawn(Y, points)).rejects.toThrow('积分不足')
  expect((await shop.call('/luckdraw/join', { users_id: Y })).list.map(({ pay_integral }) => pay_integral)).toEqual([
    20, 20, 20, 0, 0, 0, 0,
  ])
})

test('a draw that is paid for takes place once, and its refund takes back what was won', async () => {
  const charges = async () => (await shop.sandbox<{ list: { id: string; status: string }[] }>('charges')).list
  const state = async () => (await shop.followPayments(), (await charges()).map(({ status }) => status))
  await wheel({ type: goods, name: 'H', product_id: H })
  await allow({ pay_switch: 1, pay_frequency: 1 })
  await expect(drawn(Y, money)).rejects.toThrow('该抽奖活动未开启')
  await allow({ pay_switch: 1, pay: '5', pay_frequency: 1 })
  expect(await drawn(Y, money)).toEqual({ due: '5.00' })
  await drawn(Y, money)
  const ordered = await vi.waitFor(async () => {
    const list = await charges()
    expect(list).toHaveLength(2)
    return list
  })
  for (const { id } of ordered) await shop.sandbox(`charge/${id}`, { status: 'paid' })
  expect(await state()).toEqual(['paid', 'returned'])

  const { list } = await shop.call('/luckdraw/join', { users_id: Y, limit: 1 })
  expect(list).toMatchObject([{ type: money, pay: '5.00', prize_name: 'H' }])
  const bill = (await shop.call('/log/list', { users_id: Y, type: 3 })).list.find(({ real_collect }) => real_collect === '5.00')!
  await shop.call('/log/refund', { id: bill.id })
  expect(await state()).toEqual(['returned', 'returned'])
  const [order] = await db.select().from(mall_order).where(eq(mall_order.users_id, Y))
  expect(order).toMatchObject({ refund: 2 })
})

test('who has drawn is seen by whoever looks after the draw', async () => {
  const [somebody, gone] = [await member('李小姐', { mobile: '13900000001' }), await member('王先生', { mobile: '13900000002' })]
  await shop.inside(shop => indexForSearch(shop, somebody))
  await wheel()
  await allow(often)
  for (const id of [gone, somebody]) await drawn(id)
  await db.update(users).set({ deleted_at: new Date() }).where(eq(users.id, gone))
  const host = await shop.operator('raffleEvent')
  const user = { name: '李小姐', mobile: '139****0001' }
  expect((await host.call('/luckdraw/join', { limit: 2 })).list).toMatchObject([{ user }, { user: null }])
  expect(await host.call('/luckdraw/join', { search: '李小' })).toMatchObject({ total: 1, list: [{ user }] })
  const cashier = await shop.operator()
  expect(await cashier.reply('/luckdraw/join')).toMatchObject({ msg: '您无此权限' })
  expect(await cashier.call('/luckdraw/join', { users_id: somebody })).toMatchObject({ total: 1 })
})

test('a prize is no purchase: whoever won it is neither written to nor taken for somebody who came', async () => {
  const winner = await member('林')
  await allow(often)
  await wheel({ type: goods, name: 'H', product_id: H })
  await db.update(store).set({ consume_sms_notify: 1 })
  await db.update(users).set({ mobile: '13900000009' }).where(eq(users.id, winner))
  await shop.call('/return/visit/set', { day: '', hour: '', minute: 5, status: 1, content: '还满意吗？' })
  await outsiders(shop)('自动回访', 'approved')
  const lastVisit = async () => (await db.select().from(users).where(eq(users.id, winner)))[0]!.dissipate_date
  const before = await lastVisit()
  const inMinutes = (minutes: number) => shop.setTime(new Date(now.getTime() + minutes * minute).toISOString())
  inMinutes(1)
  await drawn(winner)
  inMinutes(10)
  await visitAgain.run(shop.service)
  expect([await db.$count(outgoing), await lastVisit()]).toEqual([0, before])
})
