import type { Id } from '@velmora/contract/wire'
import { eq, inArray } from 'drizzle-orm'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { bookings } from '../../bookings/schema'
import { card_types } from '../../cards/schema'
import { users, users_coupon } from '../../members/schema'
import { audit } from '../../sales/settle/audit'
import { exampleShop } from '../../sales/testing'
import { referral_joined, referral_member, referral_set, reward_withdrawal } from '../schema'
import { askForPayout } from './withdrawals'

const { shop, db, S, T } = await exampleShop()
const { id: off20 } = await shop.call('/coupon/post', { type: 1, full: '100', reduce: '20', validity: 7 })
const [fifty] = await db.insert(card_types).values({ store_id: shop.store, type: 2, name: '充50', price: '50', usable: '50' }).returning()

let number = 13_900_000_000
/** Joins through somebody, or by himself. */
const join = async (parent_id?: Id, extra: object = {}) =>
  (await shop.call('/users/post', { name: '会员', mobile: String(number++), parent_id, ...extra })).users_id
const held = async (id: Id) => {
  const [{ money, money_reward, integral }] = (await db.select().from(users).where(eq(users.id, id))) as [typeof users.$inferSelect]
  const coupons = await db.$count(users_coupon, eq(users_coupon.users_id, id))
  return [money_reward, integral, money, coupons]
}
const nothing = ['0.00', 0, '0.00', 0]
const rewards = async (...ids: Id[]) => {
  const found = await db.select({ id: users.id, money: users.money_reward }).from(users).where(inArray(users.id, ids))
  return ids.map(id => found.find(row => row.id === id)!.money)
}

const forAll = { is_default: 1, status: 1, reward_config_type: 1 } as const
const save = async (extra: object) => (await shop.call('/recommend/set', { ...forAll, ...extra })).id
const chosen = (...ids: Id[]) => ({ is_default: 0, user_ids: ids.join() }) as const
const list = (...rows: object[]) => JSON.stringify(rows) as never

beforeEach(async () => void (await db.update(referral_set).set({ status: 2 })))
afterEach(async () => expect(await shop.inside(({ tx }) => audit(tx))).toEqual([]))

const joining = {
  referee_integral: 10,
  referee_commission: '5',
  referee_coupon_id: off20,
  cover_balance: '8',
  cover_coupon_id: off20,
  l2_referee_integral: 3,
  l2_referee_commission: '2',
  l2_referee_coupon_id: off20,
}

test('whoever joins through a member brings him, and on two levels whoever brought him, a reward, once', async () => {
  const ann = await join()
  const ben = await join(ann)
  await save(joining)
  const cat = await join(ben)
  expect([await held(cat), await held(ben), await held(ann)]).toEqual([['0.00', 0, '8.00', 1], ['5.00', 10, '0.00', 1], nothing]) // oxfmt-ignore
  await save({ ...joining, l2_open: 1 })
  const dan = await join(ben)
  expect([await held(ben), await held(ann)]).toEqual([['10.00', 20, '0.00', 2], ['2.00', 3, '0.00', 1]]) // oxfmt-ignore

  // Neither another referrer nor the same one again is worth anything.
  for (const parent_id of [ann, '', ben]) await shop.call('/users/post', { id: dan, parent_id })
  expect([await held(ben), await held(ann)]).toEqual([['10.00', 20, '0.00', 2], ['2.00', 3, '0.00', 1]]) // oxfmt-ignore
})

test('a reward that cannot be given stops neither the member nor the others', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  await save(joining)
  await shop.call('/coupon/del', { id: off20 })
  const ann = await join()
  await join(ann)
  expect(await held(ann)).toEqual(['5.00', 10, '0.00', 0])
  log.mockRestore()
})

test('an existing member has his first referrer by hand, from those who may reward, and once from two phones', async () => {
  await save({ referee_commission: '5' })
  const [ann, ben, cat] = [await join(), await join(), await join()]
  const clerk = await shop.operator('editMember')
  expect((await clerk.reply('/users/post', { id: cat, parent_id: ann })).msg).toBe('您无此权限')
  expect((await clerk.reply('/recommend/reward', { users_id: cat, parent_id: ann })).msg).toBe('您无此权限')
  const replies = await Promise.all([ann, ben].map(parent_id => shop.reply('/recommend/reward', { users_id: cat, parent_id })))
  expect(replies.map(({ msg, code }) => (code ? msg : 'ok')).sort()).toEqual(['ok', '该被推荐人已有推荐人'])
  expect((await rewards(ann, ben)).sort()).toEqual(['0.00', '5.00'])
  expect(await db.$count(referral_joined, eq(referral_joined.users_id, cat))).toBe(1)
})

test('nobody is brought by somebody whom he has brought himself, however many stand between', async () => {
  const ann = await join()
  const ben = await join(ann)
  const cat = await join(ben)
  for (const parent_id of [ann, ben, cat]) expect((await shop.reply('/users/post', { id: ann, parent_id })).code).toBe(-1)
  expect((await shop.reply('/recommend/reward', { users_id: ann, parent_id: cat })).msg).toContain('不能互为推荐人')
  const [dan, eve] = [await join(), await join()]
  const bind = (users_id: Id, parent_id: Id) => shop.reply('/recommend/reward', { users_id, parent_id })
  const codes = (await Promise.all([bind(dan, eve), bind(eve, dan)])).map(({ code }) => code)
  expect(codes.sort()).toEqual([-1, 0])
})

test('a chosen referrer is in one set, which goes before the one for all; of those for all one is enabled', async () => {
  const [ann, ben] = [await join(), await join()]
  const first = await save({ name: '全部', referee_commission: '1' })
  const vip = await save({ name: '股东', referee_commission: '9', ...chosen(ann) })
  for (const id of [ann, ben]) await join(id)
  expect(await rewards(ann, ben)).toEqual(['9.00', '1.00'])

  expect(await shop.call('/recommend/check', { id: vip, user_ids: String(ann) })).toMatchObject({ status: 0 })
  expect(await shop.call('/recommend/check', { id: '', user_ids: `${ben},${ann}` })).toMatchObject({ status: 1 })
  const other = await save({ name: '店长', referee_commission: '7', ...chosen(ann, ben) })
  expect(await db.select({ set: referral_member.set_id }).from(referral_member)).toEqual([{ set: other }, { set: other }])
  const second = await save({ name: '新' })
  // A draft replaces nothing.
  await save({ name: '草稿', status: 2 })
  const rows = (await shop.call('/recommend/index')).list.filter(({ id }) => id >= first)
  expect(rows.map(({ name, status, user_count }) => [name, status, user_count])).toEqual([
    ['草稿', 2, expect.any(Number)],
    ['新', 1, expect.any(Number)],
    ['店长', 1, 2],
    ['股东', 1, 0],
    ['全部', 2, expect.any(Number)],
  ])
  // Whoever disables his set is back in the one for all.
  await shop.call('/recommend/set', { id: other, status: 2 })
  await shop.call('/recommend/set', { id: second, referee_commission: '3' })
  await join(ann)
  expect(await rewards(ann)).toEqual(['12.00'])
})

test.each([
  [{ is_default: 0, user_ids: '' }, '请选择会员成员'],
  [{ referee_commission_first: '101' }, '比例不能超过100%'],
  [{ reward_config_type: 2, product_sets: list({ data_id: 1, type: 1, ref_1_percent: 101 }) }, '比例不能超过100%'],
  [{ referee_commission: '-1' }, '请输入正确的数值'],
] as const)('a set with %j is refused', async (more, msg) => {
  expect((await shop.reply('/recommend/set', { ...forAll, ...more })).msg).toBe(msg)
})

test('the entries of a set are changed one by one, and go with the share of all spending', async () => {
  const earns = (data_id: Id, ref_1_money: string) => ({ data_id, type: 2, ref_1_money })
  const id = await save({ reward_config_type: 2, product_sets: list(earns(S, '3'), earns(T, '0')), card_sets: list(earns(fifty!.id, '4')) })
  const entries = async () => {
    const { data } = await shop.call('/recommend/get', { id })
    return [data.product_sets, data.card_sets].map(sets => sets.map(({ data_id, ref_1_money }) => [data_id, ref_1_money]))
  }
  expect(await entries()).toEqual([[[S, '3.00']], [[fifty!.id, '4.00']]])
  await save({ id, reward_config_type: 2, product_sets: list(earns(T, '2'), earns(S, '0')) })
  expect(await entries()).toEqual([[[T, '2.00']], [[fifty!.id, '4.00']]])
  await save({ id, product_sets: '', card_sets: '' })
  expect(await entries()).toEqual([[], []])
})

const other = await shop.stranger()
test('a store knows the sets and withdrawals of its own only', async () => {
  const id = await save({})
  for (const [path, sent] of [
    ['/recommend/get', { id }],
    ['/recommend/set', { id, name: 'x' }],
    ['/recommend/set', { ...forAll, referee_coupon_id: off20 }],
    ['/recommend/delete', { id }],
  ] as const)
    expect((await other.reply(path, sent)).msg).toBe('数据不存在')
  expect((await shop.reply('/recommend/delete', { id: '' })).msg).toBe('当前活动尚未保存')
  await shop.call('/recommend/delete', { id })
  expect((await shop.reply('/recommend/get', { id })).msg).toBe('数据不存在')
})

const share = {
  referee_commission_first: '10',
  referee_commission_other: '5',
  l2_open: 1,
  l2_referee_commission_first: '4',
  l2_referee_commission_other: '2',
} as const
const cash = (money: number) => list({ id: 4, money: String(money) })

test('what a member spends is rewarded on two levels by what came in, and taken back with the bill', async () => {
  const ann = await join()
  const ben = await join(ann)
  const cat = await join(ben)
  await save(share)
  const buy = (sent: object) => shop.call('/users/record/consume/all', { users_id: cat, ...sent })
  const one = { products: list({ id: S, number: 1 }), payment_method: cash(100) }
  // What he has given back was no purchase.
  await shop.call('/log/refund', await buy(one))
  // What he had paid for his booking neither.
  const { id: record_id } = await buy({ money: '20', payment_method: cash(20) })
  await db.insert(bookings).values({ store_id: shop.store, record_id, start_at: new Date(0), end_at: new Date() })
  const first = await buy(one)
  await db.delete(bookings)
  await shop.call('/log/refund', { id: record_id })
  expect(await rewards(ben, ann)).toEqual(['10.00', '4.00'])
  // The buyer's record says nothing of it.
  expect(await shop.call('/log/infoPc', { id: first.id })).toMatchObject({ send_money_reward: null })
  await shop.call('/users/card/post', { users_id: cat, card_id: fifty!.id, real_collect: 50, payment_method: cash(50) })
  expect(await rewards(ben, ann)).toEqual(['12.50', '5.00'])
  // The balance was rewarded when it was topped up, and what he owes has not come in.
  await buy({ products: list({ id: T, number: 1 }), payment_method: list({ id: 5, money: '40' }, { id: 4, money: '40' }) })
  expect(await rewards(ben, ann)).toEqual(['14.50', '5.80'])
  await shop.call('/users/record/consume/money', { users_id: cat, products: list({ id: S, number: 0.5 }) })
  expect(await rewards(ben, ann)).toEqual(['14.50', '5.80'])
  await shop.call('/users/repayment', { users_id: cat, money: '40', payment_method: cash(40) })
  expect(await rewards(ben, ann)).toEqual(['16.50', '6.60'])

  await shop.call('/log/refund', { id: first.id })
  expect(await rewards(ben, ann)).toEqual(['6.50', '2.60'])
  // What somebody owes for his first purchase belongs to it.
  const dan = await join(ben)
  await buy({ ...one, users_id: dan, payment_method: list({ id: 5, money: '40' }, { id: 4, money: '60' }) })
  await shop.call('/users/repayment', { users_id: dan, money: '40', payment_method: cash(40) })
  expect(await rewards(ben, ann)).toEqual(['16.50', '6.60'])
})

test('where items earn, what is bought on credit earns as much, once', async () => {
  const ann = await join()
  const ben = await join(ann)
  await save({
    reward_config_type: 2,
    product_sets: list({ data_id: S, type: 1, ref_1_percent: '10' }, { data_id: T, type: 2, ref_1_money: '3' }),
  })
  const owing = (money: number) => list({ id: 5, money: String(money) }, { id: 4, money: String(100 - money) })
  const buy = (sent: object) => shop.call('/users/record/consume/all', { users_id: ben, ...sent })
  const bill = await buy({ products: list({ id: S, number: 1 }), payment_method: owing(60) })
  await buy({ products: list({ id: T, number: 1 }), payment_method: list({ id: 5, money: '80' }) })
  expect(await rewards(ann)).toEqual(['13.00'])
  await shop.call('/users/repayment', { users_id: ben, money: '140', payment_method: cash(140) })
  // His balance was rewarded when it was topped up.
  await shop.call('/users/adjust', { users_id: ben, field: 'money', add: '80' })
  await shop.call('/users/record/consume/money', { users_id: ben, products: list({ id: T, number: 1 }) })
  expect(await rewards(ann)).toEqual(['13.00'])
  await shop.call('/log/refund', bill)
  expect(await rewards(ann)).toEqual(['3.00'])
})

test('lists say how many a referrer has brought, and what he got through whom', async () => {
  const ann = await join(undefined, { name: '安' })
  const ben = await join(ann, { name: '贝' })
  const cat = await join(ben, { name: '凯' })
  await save({ ...share, referee_commission: '0' })
  await shop.call('/users/record/consume/all', { users_id: cat, products: list({ id: S, number: 1 }), payment_method: cash(100) })
  await shop.call('/users/record/consume/all', { users_id: ben, products: list({ id: T, number: 1 }), payment_method: cash(80) })
  const membersWhere = async (query: object) => (await shop.call('/users', query)).list
  expect(await membersWhere({ is_parent: 1, name: '安' })).toMatchObject([{ id: ann, son_number: 1, tg_money: '12.00' }])
  expect(await membersWhere({ parent_id: ann })).toMatchObject([{ id: ben, send_tg_money: '8.00' }])
  expect(await membersWhere({ name: '安' })).toMatchObject([{ id: ann }])
  expect((await membersWhere({ name: '安' }))[0]).not.toHaveProperty('tg_money')
  await shop.call('/users/adjust', { users_id: ann, field: 'money_reward', add: '1' })
  const { list: log } = await shop.call('/users/log', { users_id: ann, tg: 1 })
  expect(log.map(({ value, remark, from_user }) => [value, remark, from_user!.name])).toEqual([
    ['8.00', '推荐首次消费', '贝'],
    ['4.00', '二级推荐首次消费', '凯'],
  ])
})

test('only what came for bringing others is paid out, once, and a refusal returns it', async () => {
  const ann = await join()
  await save({ referee_commission: '30' })
  for (let brought = 0; brought < 2; brought++) await join(ann)
  await shop.call('/users/adjust', { users_id: ann, field: 'money_reward', add: '50' })
  const left = async () => [
    ...(await rewards(ann)),
    (await shop.call('/users', { is_parent: 1 })).list.find(({ id }) => id === ann)!.tg_money,
  ]
  const askForMoney = (money: string) =>
    shop
      .inside(shop => askForPayout(shop, ann, money, { account_type: 'ALIPAY', account: 'a', image: '' }))
      .then(() => 'ok', (error: Error) => error.message) // oxfmt-ignore
  expect(await left()).toEqual(['110.00', '60.00'])
  expect(await askForMoney('60.01')).toBe('可提现奖励金不足')
  expect((await Promise.all([askForMoney('40'), askForMoney('40')])).sort()).toEqual(['ok', '可提现奖励金不足'])
  expect(await left()).toEqual(['70.00', '20.00'])
  expect(await shop.call('/store/reward_count')).toMatchObject({ reward_count: 1 })

  const { id } = (await shop.call('/reword/list')).list[0]!
  expect((await other.reply('/reword/check', { id, status: 1 })).msg).toBe('数据不存在')
  expect((await (await shop.operator('coupon')).reply('/reword/check', { id, status: 1 })).msg).toBe('您无此权限')
  const decisions = await Promise.all([shop.reply('/reword/check', { id, status: 2 }), shop.reply('/reword/check', { id, status: 2 })])
  expect(decisions.map(({ code, msg }) => (code ? msg : 'ok')).sort()).toEqual(['ok', '该申请已拒绝'])
  expect((await shop.call('/reword/list')).list[0]!.admin!.name).toBe('测试')
  expect(await left()).toEqual(['110.00', '60.00'])
  const { user } = await shop.call('/users/info', { id: ann })
  expect(user.total_reward).toBe('110.00')

  // What he spends goes from what he got first.
  await shop.call('/users/record/consume/all', { users_id: ann, products: list({ id: S, number: 1 }), money_reward_switch: 1 })
  expect(await left()).toEqual(['10.00', '0.00'])
  expect(await db.$count(reward_withdrawal)).toBe(1)
})

test('a refund takes back what a referrer has asked for, unless he has enough besides', async () => {
  const ann = await join()
  const cat = await join(ann)
  await save(share)
  const buy = () =>
    shop.call('/users/record/consume/all', { users_id: cat, products: list({ id: S, number: 1 }), payment_method: cash(100) })
  const [first, second] = [await buy(), await buy()]
  const askForMoney = (money: string) =>
    shop.inside(shop => askForPayout(shop, ann, money, { account_type: 'WECHAT', account: 'a', image: '' }))
  const asked = async () => (await shop.call('/reword/list', { limit: 2 })).list.map(({ money, status }) => [money, status])
  await askForMoney('3')
  await askForMoney('7')
  await shop.call('/log/refund', { id: second.id })
  expect([await rewards(ann), await asked()]).toEqual([['0.00'], [['7.00', 0], ['3.00', 0]]]) // oxfmt-ignore
  expect((await shop.call('/log/infoPc', { id: first.id })).lost_reward).toBe('0.00')
  await shop.call('/log/refund', { id: first.id })
  expect([await rewards(ann), await asked()]).toEqual([['0.00'], [['7.00', 2], ['3.00', 2]]]) // oxfmt-ignore
})
