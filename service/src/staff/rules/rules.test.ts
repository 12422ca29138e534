import { and, eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { card_items, card_types } from '../../cards/schema'
import { product } from '../../items/schema'
import { searchPieces } from '../../platform/database/search'
import { store } from '../../platform/schema'
import type { TestUser } from '../../platform/testing'
import { exampleShop } from '../../sales/testing'
import { commission_rule, job, staff } from '../schema'

const { shop, db, S, T, G, H, A, item } = await exampleShop()
const [{ job_id }] = (await db.select({ job_id: staff.job_id }).from(staff).where(eq(staff.id, A))) as [{ job_id: number }]

const earned = async (product_id: number, who: TestUser = shop) => {
  const products = JSON.stringify([{ product_id, number: 1, price: '100', staff: [{ id: A }] }])
  return (await who.call('/productSet/goodsInfo', { type: 'fast', products }))[0]!.staff[0]!.money
}
const save = (sent: Record<string, unknown>) => shop.reply('/productSet/save', { compute_mode: 1, deduct_data: 0, cost_ratio: '', ...sent })
const sets = (extra: object) => JSON.stringify([{ id: 7, name: 'A', person_num: 1, job_id, ...extra }])

await db
  .update(product)
  .set({ search: searchPieces('S') })
  .where(eq(product.id, S))

test('a rule takes the place of the old one of each chosen item, and of nothing else', async () => {
  const list = (name = '') => shop.call('/productSet/list', { type: 2, type_data: 2, name })
  const more = await item('没有提成', 2, '10.00')
  const { all_ids, set_ids } = await list()
  expect([all_ids!.sort(), set_ids!.sort()]).toEqual([[S, T, more].sort(), [S, T].sort()])
  expect(await list('S')).toMatchObject({ list: { total: 1, data: [{ id: S, set: true }] } })
  expect(await list('S')).not.toHaveProperty('all_ids')

  // A service's id among goods is none of theirs.
  expect((await save({ type_data: 1, product_ids: `${G},${S}`, sets: sets({ radio: '20', fkk_money: '3' }) })).msg).toBe('设置成功')
  expect([await earned(G), await earned(H), await earned(S)]).toEqual(['30.00', '2.50', '10.00'])
  expect(await shop.call('/productSet/getInfo', { id: G, type_data: 1 })).toMatchObject([
    { job_id, type: 1, radio: '20', money: '', fkk_type: 1, fkk_money: '3', compute_mode: 1, deduct_data: 0, cost_ratio: '' },
  ])
  expect(await db.$count(commission_rule, eq(commission_rule.type_data, 1))).toBe(2)

  for (const [wrong, msg] of [
    [{ sets: sets({ radio: '101' }) }, '提成比例不能大于100'],
    [{ sets: sets({ money: '-1' }) }, '请输入正确的数值'],
    [{ deduct_data: 1, cost_ratio: '120' }, '请填写按比例扣除成本'],
    [{ sets: JSON.stringify([{ job_id: 999 }]) }, '数据不存在'],
    [{ product_ids: '999' }, '数据不存在'],
  ] as const)
    expect((await save({ type_data: 1, product_ids: `${G}`, ...wrong })).msg).toBe(msg)
  expect(await earned(G)).toBe('30.00')
})

test('amounts have one rule; positions come without any field of it', async () => {
  await save({ type_data: 6, sets: sets({ radio: '30' }) })
  const money = JSON.stringify({ price: '100', staff: [{ id: A }] })
  expect((await shop.call('/productSet/goodsInfo', { type: 'zd', money }))[0]!.staff[0]!.money).toBe('30.00')
  expect((await shop.call('/productSet/jobList'))[0]).toEqual({ id: job_id, name: 'A', person_num: 1 })
})

test('cards show what is on them, and a branch gets the rule of its chain until it has its own', async () => {
  const store_id = shop.store
  const [card] = await db.insert(card_types).values({ store_id, type: 1, name: '十次卡', price: '800' }).returning()
  await db.insert(card_items).values({ card_id: card!.id, product_id: S, number: 10 })
  await save({ type_data: 3, card_ids: card!.id.toString(), sets: sets({ type: 2, money: '50' }) })
  const { list, all_ids } = await shop.call('/productSet/list1', {})
  expect(all_ids).toEqual([card!.id])
  expect(list).toMatchObject([{ name: '十次卡', set: true, products: [{ product: { name: 'S' }, number: 10, number_type: 1 }] }])

  const branch = await shop.branch()
  const theirs = async () => (await branch.call('/productSet/getInfo', { id: card!.id, type_data: 3 }))[0]!.money
  expect(await theirs()).toBe('50')
  await branch.call('/productSet/save', { type_data: 3, card_ids: String(card!.id), sets: sets({ type: 2, money: '60' }) })
  expect([await theirs(), await db.$count(commission_rule, and(eq(commission_rule.type_data, 3)))]).toEqual(['60', 2])
  expect((await shop.call('/productSet/getInfo', { id: card!.id, type_data: 3 }))[0]!.money).toBe('50')
})

test('ladders are saved together, each stage on its own ladder', async () => {
  const set = (ladder_type: 1 | 2, ladders: Record<number, object[]>) =>
    shop.reply('/commissionLadder/set', {
      ladder_type,
      ...Object.fromEntries([1, 2, 3, 4, 5].map(kind => [`ladder_data${kind}`, JSON.stringify(ladders[kind] ?? [])])),
    })
  expect(await shop.call('/commissionLadder/get')).toEqual({ ladder_type: 1, ladder: [] })
  const stage = (start: string, end: string, radio = '') => ({ start, end, radio })
  await set(2, { 1: [stage('0', '500', '3')], 3: [stage('0', '1000', '5'), stage('1000', '3000')] })
  expect(await shop.call('/commissionLadder/get')).toEqual({
    ladder_type: 2,
    ladder: [
      { type: 1, start: '0', end: '500', radio: '3' },
      { type: 3, start: '0', end: '1000', radio: '5' },
      { type: 3, start: '1000', end: '3000', radio: '' },
    ],
  })
  for (const wrong of [[stage('5', '5')], [stage('0', '1000'), stage('500', '2000')]])
    expect((await set(1, { 1: wrong })).msg).toBe('请输入正确的阶段')
  expect((await set(1, { 1: [stage('0', '9', '101')] })).msg).toBe('提成比例不能大于100')
  expect((await shop.call('/commissionLadder/get')).ladder).toHaveLength(3)
})

test('switches and ladders are those of the head store for each branch that shares them', async () => {
  const branch = await shop.branch()
  const stages = JSON.stringify([{ start: '0', end: '700', radio: '4' }])
  await branch.call('/commissionSet/save', { royalty_method: 2 })
  await branch.call('/commissionLadder/set', { ladder_type: 1, ladder_data1: stages })
  const there = async (who: typeof branch) => [
    (await who.call('/commissionSet/info')).info.royalty_method,
    (await who.call('/setting', { key: 'payment_commission' })).setting,
    (await who.call('/commissionLadder/get')).ladder,
  ]
  expect(await there(branch)).toEqual(await there(shop))
  expect(await there(shop)).toMatchObject([2, { commission_set: { royalty_method: 2 } }, [{ end: '700' }]])
  // Both earn 4 % more.
  expect(await earned(S)).toBe('14.00')
  expect(await earned(S, branch)).toBe('14.00')

  await db.update(store).set({ commission_switch: 0 }).where(eq(store.id, branch.store))
  expect(await there(branch)).toMatchObject([1, { commission_set: { royalty_method: 1 } }, []])
  await branch.call('/commissionLadder/set', { ladder_type: 1, ladder_data1: '[]' })
  await shop.call('/commissionSet/save', { royalty_method: 1 })
  expect(await there(shop)).toMatchObject([1, {}, [{ end: '700' }]])
})

test('only whoever settles commissions may read or change their rules', async () => {
  const other = await shop.operator('editStuff')
  for (const path of ['/commissionSet/info', '/commissionSet/save', '/productSet/list1', '/commissionLadder/get'] as const)
    expect((await other.reply(path, {})).msg).toBe('您无此权限')
  await shop.call('/commissionSet/save', { staff_switch: '1' })
  expect((await shop.call('/commissionSet/info')).info).toMatchObject({ staff_switch: 1, royalty_method: 1 })
  expect((await (await shop.stranger()).reply('/productSet/save', { type_data: 2, product_ids: String(S), sets: '[]' })).msg).toBe(
    '数据不存在',
  )
  expect(await db.$count(job)).toBe(2)
  const [theirs] = await db
    .insert(job)
    .values({ store_id: (await shop.stranger()).store, name: '别家的岗位' })
    .returning()
  expect((await save({ type_data: 1, product_ids: `${G}`, sets: sets({ job_id: theirs!.id }) })).msg).toBe('数据不存在')
})

test('positions of several stores with one name are one in a rule', async () => {
  const named = async () => (await shop.call('/productSet/jobList')).filter(({ name }) => name === 'A')
  const before = await named()
  await (await shop.branch()).call('/job/post', { name: 'A' })
  expect(await named()).toEqual(before)
})
