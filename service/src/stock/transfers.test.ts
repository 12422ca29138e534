import { jsonText } from '@velmora/contract/wire'
import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { clearStores } from '../home/clear'
import { store } from '../platform/schema'
import { testShop, type TestUser } from '../platform/testing'
import { audit } from '../sales/settle/audit'
import { goodsIn } from './testing'

const shop = await testShop()
shop.setTime('2026-03-04T10:00:00')
const branch = await shop.branch()
const tea = await goodsIn(shop, '花茶', { stock: 10 })
const soap = await goodsIn(shop, '香皂', { stock: 1 })

const shares = (product_switch: 0 | 1) => shop.service.db.update(store).set({ product_switch }).where(eq(store.id, branch.store))
const transfer = (number: unknown = 4, extra: object = {}) => ({
  status: 0,
  from_store: shop.store,
  to_store: branch.store,
  time: '2026-3-4',
  remarks: '急用',
  products: jsonText([{ product_id: tea.id, number }]),
  ...extra,
})
const newest = async (status = 0, at: TestUser = shop) => (await at.call('/allocation', { status })).list[0]!.id
const info = async (id: number, at: TestUser = branch) => (await at.call('/allocation/info', { id })).info

test('goods leave with the document and arrive once, as the same item where both stores sell it', async () => {
  await shop.call('/allocation/post', transfer())
  const id = await newest(0, branch)
  expect([await tea.left(), await tea.left(branch)]).toEqual([6, 0])
  expect((await shop.reply('/product/del', { uuid: tea.uuid })).msg).toBe('有调拨单尚未收货，不能删除')
  expect([(await branch.call('/store/info')).allocation, (await shop.call('/store/info')).allocation]).toEqual([1, 0])
  const document = await info(id)
  expect(document).toMatchObject({ is_sync: 1, to_store: branch.store, remarks: '急用', product_number: 4, to_admin: null })
  expect(document.products).toEqual([{ id: expect.any(Number), product: { id: tea.id, name: '花茶', image: '' }, number: 4, cost: '8.00' }])

  const confirm = {
    id,
    status: 1,
    transfers: 1,
    to_remarks: '收到',
    remarks: '改',
    products: jsonText([{ id: 1, number: 99, to_product_id: '' }]),
  }
  expect(await shop.reply('/allocation/post', confirm)).toMatchObject({ code: -1, msg: '数据不存在' })
  const replies = await Promise.all([branch.reply('/allocation/post', confirm), branch.reply('/allocation/post', confirm)])
  expect(replies.map(({ code }) => code).sort()).toEqual([-1, 0])
  expect([await tea.left(), await tea.left(branch)]).toEqual([6, 4])
  expect(await info(id, shop)).toMatchObject({ status: 1, remarks: '急用', to_remarks: '收到', products: [{ to_product: { id: tea.id } }] })
  expect((await shop.reply('/allocation/tovoid', { id })).msg).toBe('该调拨单已处理')
})

test('a store with a catalogue of its own says what each item is there', async () => {
  await shares(0)
  const theirs = await goodsIn(branch, '茉莉花茶')
  await shop.call('/allocation/post', transfer(2))
  const id = await newest()
  const { is_sync, products } = await info(id)
  expect(is_sync).toBe(0)
  const confirm = (to_product_id: number | '') =>
    branch.reply('/allocation/post', { id, status: 1, products: jsonText([{ id: products[0]!.id, to_product_id }]) })
  expect((await confirm('')).msg).toBe('请选择对应商品')
  expect((await confirm(tea.id)).code).toBe(-1)
  expect((await confirm(theirs.id)).code).toBe(0)
  expect(await theirs.left(branch)).toBe(2)

  const any = { time_type: 5 }
  expect(await shop.call('/allocation/product', any)).toMatchObject({
    all_total: 2,
    all_send_num: 6,
    all_get_num: 0,
    list: { total: 1, list: [{ product: { id: tea.id }, send_num: 6, get_num: 0 }] },
  })
  expect(await branch.call('/allocation/product', any)).toMatchObject({ all_total: 2, all_send_num: 0, all_get_num: 6, list: { total: 2 } })
  expect(await branch.call('/allocation/product/info', { id: theirs.id })).toMatchObject({
    count: 1,
    send_num: 0,
    get_num: 2,
    data: [{ number: 2 }],
  })
  await shares(1)
})

test('the sender may void what waits, either store deletes what is voided', async () => {
  const before = await tea.left()
  // Written down two days late.
  await shop.call('/allocation/post', transfer(1, { time: '2026-3-2' }))
  const id = await newest()
  expect((await shop.call('/allocation', { status: 0, end_time: '2026-03-02' })).list).toMatchObject([{ id, created_at: '2026-03-02' }])
  expect(await shop.call('/allocation/product', { time_type: 5, end_time: '2026-03-02' })).toMatchObject({ all_send_num: 1 })
  expect((await branch.reply('/allocation/tovoid', { id })).code).toBe(-1)
  expect((await shop.reply('/allocation/del', { id })).msg).toBe('请先作废该调拨单')
  await shop.call('/allocation/tovoid', { id })
  expect(await tea.left()).toBe(before)
  expect((await branch.reply('/allocation/post', { id, status: 1, products: '[]' })).code).toBe(-1)
  await branch.call('/allocation/del', { id })
  expect((await shop.call('/allocation', { status: 2 })).list).toEqual([])
})

test('nothing goes to strangers, to the store itself, or beyond what there is', async () => {
  const stranger = await shop.stranger()
  const left = await tea.left()
  for (const [sent, msg] of [
    [transfer(1, { to_store: stranger.store }), '数据不存在'],
    [transfer(1, { to_store: shop.store }), '不能选择当前店铺'],
    [transfer(1, { to_store: '' }), '请选择调入店铺'],
    [transfer(''), '请输入商品数量'],
    [transfer(-1), '请输入正确的数值'],
    [transfer(0), '请选择调拨商品'],
    [transfer(1, { products: jsonText([{ product_id: soap.id, number: 2 }]) }), '“香皂”库存不足'],
  ] as const)
    expect(await shop.reply('/allocation/post', sent), JSON.stringify(sent)).toMatchObject({ code: -1, msg })
  expect(await tea.left()).toBe(left)
  expect((await stranger.reply('/allocation/info', { id: await newest(1) })).code).toBe(-1)
  const keeper = await shop.operator('changeStock')
  expect((await info(await newest(1), keeper)).products[0]!.cost).toBeNull()
  expect(await shop.inside(({ tx }) => audit(tx))).toEqual([])
})

test('goods on their way are taken in, though their sender has been emptied since', async () => {
  await shares(1)
  const before = [await tea.left(), await tea.left(branch)].map(Number)
  await branch.call('/allocation/post', transfer(1, { to_store: shop.store }))
  const id = await newest()
  await shop.inside(here => clearStores(here, [branch.store]))
  await shop.call('/allocation/post', { id, status: 1, products: '[]' })
  expect([await tea.left(), await tea.left(branch)]).toEqual([before[0]! + 1, 0])
})

test('goods that a customer brings back to another store stay there, unless it does not sell them', async () => {
  const bottle = await goodsIn(shop, '奶瓶', { stock: 5 })
  const sell = { products: jsonText([{ id: bottle.id, number: 2 }]), payment_method: jsonText([{ id: 4, money: 40 }]) }
  const left = []
  for (const shared of [1, 0] as const) {
    const { id } = await shop.call('/users/record/consume/fast', sell)
    await shares(shared)
    await branch.call('/log/refund', { id })
    left.push(await bottle.left())
  }
  expect(left).toEqual([3, 3])
  await shares(1)
  expect(await bottle.left(branch)).toBe(2)
})

test('what a member fetches where he has not left it comes out of that store, and the other one keeps his', async () => {
  const bait = await goodsIn(shop, '饵料', { stock: 5 })
  const { users_id: user_id } = await shop.call('/users/post', { id: '', name: '钟强' })
  const book = (at: TestUser, type: 1 | 2, number: number) =>
    at.reply('/stash/form', { user_id, type, products: jsonText([{ id: bait.id, number }]) })
  await book(shop, 1, 10)
  await book(branch, 1, 1)
  expect((await book(branch, 2, 12)).msg).toBe('剩余数量不足')
  await book(branch, 2, 4)
  expect([await bait.left(), await bait.left(branch)]).toEqual([8, -3])
  expect(await branch.call('/stash/index', { user_id })).toMatchObject([{ number: 7 }])
  await book(shop, 2, 7)
  expect([await bait.left(), await bait.left(branch)]).toEqual([8, -3])
})
