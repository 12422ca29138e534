import { ProductKind } from '@velmora/contract/codes'
import { jsonText } from '@velmora/contract/wire'
import { expect, test } from 'vitest'
import { product } from '../items/schema'
import { testShop } from '../platform/testing'
import { audit } from '../sales/settle/audit'
import { moveStock } from './ledger'
import { goodsIn } from './testing'

const shop = await testShop()
shop.setTime('2026-03-04T10:00:00')
const tea = await goodsIn(shop, '花茶', { stock: 10 })
const soap = await goodsIn(shop, '香皂', { stock: 3 })
const comb = await goodsIn(shop, '木梳')

const sell = (product_id: number, num: string) =>
  shop.inside(shop => moveStock(shop, [{ product_id, num, type_name: '销售', source: 'record', source_id: 1 }], { sale: true }))
const count = (preview: 0 | 1, ...products: object[]) =>
  shop.reply('/inventory/post', { preview, remarks: '月末 & #1', products: jsonText(products) })

test('a count says first what it would change, books it against the stock of that moment, and leaves other goods alone', async () => {
  const found = [
    { product_id: tea.id, number: 8.5 },
    { product_id: comb.id, number: '4' },
  ]
  // What lies in another store of the chain is not counted here.
  const branch = await shop.branch()
  const delivery = { product_id: tea.id, num: '99', type_name: '采购入库', source: 'test', source_id: 2 }
  await shop.inside(there => moveStock({ ...there, store: branch.store }, [delivery]))
  const { data } = await count(1, ...found)
  expect(data.update).toEqual({
    profit_product_number: 2,
    not_profit_product_number: 1,
    product_number: 12.5,
    profit_number: 4,
    total_profit: '80.00',
    loss_number: 1.5,
    total_loss: '30.00',
  })
  expect(data.insert[0]).toMatchObject({ name: '花茶', number_before: 10, number: 8.5, number_diff: -1.5, total_diff: '-30.00' })
  expect(await tea.left()).toBe(10)

  await sell(tea.id, '-1')
  const seen = data.insert.map(({ product_id, number, number_before }) => ({ product_id, number, number_before }))
  const refused = await count(0, ...seen)
  expect(refused).toMatchObject({ code: -1, data: { reason: 'changed', insert: [{ number_before: 9 }, {}] } })
  expect(await tea.left()).toBe(9)
  expect((await count(0, { ...seen[0], number_before: 9 }, seen[1]!)).code).toBe(0)
  expect([await tea.left(), await soap.left(), await comb.left()]).toEqual([8.5, 3, 4])

  const [row] = (await shop.call('/inventory', { start_time: '2026-03-04', end_time: '2026-03-04' })).list
  expect(row).toMatchObject({ profit_loss: 3.5, total_profit_loss: '70.00', created_at: '2026-03-04 10:00:00' })
  expect((await (await shop.stranger()).reply('/inventory/info', { id: row!.id })).msg).toBe('数据不存在')
  expect((await shop.call('/inventory/info', { id: row!.id })).info).toMatchObject({
    remarks: '月末 & #1',
    loss_number: 0.5,
    total_loss: '10.00',
    products: [{ product: { name: '花茶' }, number_before: 9, number_diff: -0.5 }, { number_diff: 4 }],
  })
  expect(await shop.call('/inventory/product', { time_type: 1 })).toMatchObject({
    all_count: 1,
    all_number: 3.5,
    all_total: '70.00',
    list: { total: 2 },
  })
  expect(await shop.call('/inventory/product/info', { id: tea.id })).toMatchObject({
    count: 1,
    number: -0.5,
    total: '-10.00',
    data: [{ number: 8.5 }],
  })
  const { changes } = await shop.call('GET /product/stock/detail', {
    id: tea.id,
    start_at: '2026-03-04 10:00:00',
    end_at: '2026-03-04 10:00:00',
  })
  expect(changes.list.map(({ type_name, num }) => [type_name, num])).toEqual([
    ['盘亏', -0.5],
    ['销售', -1],
    ['新增商品', 10],
  ])
  expect(await shop.inside(({ tx }) => audit(tx))).toEqual([])
})

test('what is sold or delivered after an item was counted is neither gained nor lost', async () => {
  const milk = await goodsIn(shop, '奶粉', { stock: 5 })
  const line = { product_id: milk.id, number: 3, counted_at: '2026-03-04 10:00:00' }
  shop.setTime('2026-03-04T10:20:00')
  await sell(milk.id, '-6')
  const [{ number_before }] = (await count(1, line)).data.insert
  const delivery = { product_id: milk.id, num: '2', type_name: '采购入库', source: 'purchase', source_id: 1 }
  await shop.inside(shop => moveStock(shop, [delivery]))
  expect(await count(0, { ...line, number_before })).toMatchObject({ code: 0, data: { insert: [{ number_before: 5, number_diff: -2 }] } })
  expect(await milk.left()).toBe(-1)
  await shop.call('/product/del', { uuid: milk.uuid })
})

test('what customers have had but not paid yet stands beside what seems lost', async () => {
  const oil = await goodsIn(shop, '机油', { stock: 5 })
  const { users_id: user_id } = await shop.call('/users/post', { id: '', name: '车主' })
  const order = () => shop.call('/car/create', { id: '', user_id, products: jsonText([{ id: oil.id, number: 2 }]) })
  await order()
  const { id } = await order()
  await shop.call('/car/delete', { id })
  await shop.call('/room/platform/post', { name: '休息室' })
  const room_id = (await shop.call('/room/platform/all')).all[0]!.room[0]!.id
  await shop.call('/room/consume/post', { rooms: jsonText([{ room_id, products: [{ product_id: oil.id, number: 1 }] }]) })
  expect((await count(1, { product_id: oil.id, number: 2 })).data.insert).toMatchObject([{ number_diff: -3, unpaid: 3 }])
  await shop.call('/product/del', { uuid: oil.uuid })
})

test('nothing, less than nothing and the same item twice are no count; none left is one', async () => {
  const one = { product_id: soap.id, number: 1 }
  for (const [products, msg] of [
    [[], '请选择盘点商品'],
    [[{ ...one, number: -1 }], '请输入正确的数值'],
    [[{ ...one, number: '' }], '请输入商品数量'],
    [[one, one], '同一商品不能重复盘点'],
  ] as const)
    expect(await count(0, ...products), msg).toMatchObject({ code: -1, msg })
  expect((await count(0, { ...one, number: 0 })).code).toBe(0)
  expect(await soap.left()).toBe(0)
})

test('a threshold judges all goods at once, those too that never moved, and no deleted ones', async () => {
  const low = async () => (await shop.call('GET /store/stock_warn/list')).list.map(row => [row.name, row.stock])
  const badge = async () => (await shop.call('/store/info')).stock_warn_count
  const warn = (warn_num: string, status = 1) => shop.reply('/store/stock_warn/config', { warn_num, status })
  const fresh = await goodsIn(shop, '新品')
  expect(await shop.call('GET /store/stock_warn/config')).toEqual({ warn_num: '', status: 0 })
  expect([await badge(), (await warn('')).msg]).toEqual([0, '请输入最低警戒值'])
  await warn('5')
  expect(await low()).toEqual([
    ['新品', 0],
    ['木梳', 4],
    ['香皂', 0],
  ])
  const later = await goodsIn(shop, '后来')
  expect([await badge(), (await low()).some(([name]) => name === '后来')]).toEqual([4, true])
  await shop.call('/product/del', { uuid: later.uuid })
  await shop.call('/product/del', { uuid: fresh.uuid })
  await sell(comb.id, '-4')
  expect([await badge(), await low()]).toEqual([
    2,
    [
      ['木梳', 0],
      ['香皂', 0],
    ],
  ])
  await warn('5', 0)
  expect([await badge(), await shop.call('GET /store/stock_warn/config')]).toEqual([0, { warn_num: '5', status: 0 }])
})

test('the least or the most in stock comes first, with what the store has in all', async () => {
  await sell(soap.id, '-2')
  const all = await shop.call('/product', { type: 1, order_type: 5, name: '木' })
  expect(all).toMatchObject({ total: 1, total_stock: 6.5, total_cb: '68.00' })
  const names = async (order_type: number) => (await shop.call('/product', { type: 1, order_type })).list.map(({ name }) => name)
  expect([await names(5), await names(4)]).toEqual([
    ['香皂', '木梳', '花茶'],
    ['花茶', '木梳', '香皂'],
  ])
})

test('all that a shop has is counted at once', async () => {
  const goods = Array.from({ length: 600 }, (_, i) => ({
    store_id: shop.store,
    uuid: `u${i}`,
    type: ProductKind.goods,
    name: `围兜${i}`,
    price: '9',
  }))
  const added = await shop.service.db.insert(product).values(goods).returning()
  const products = jsonText(added.map(({ id }) => ({ product_id: id, number: 1 })))
  expect((await shop.call('/inventory/post', { products })).update.profit_number).toBe(600)
})
