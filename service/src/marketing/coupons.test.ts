import { expect, test } from 'vitest'
import { product } from '../items/schema'
import { testShop } from '../platform/testing'

const shop = await testShop()
const [shampoo] = await shop.service.db
  .insert(product)
  .values({ store_id: shop.store, uuid: 'shampoo', name: '洗发水', type: 1, price: '40' })
  .returning()
const products = JSON.stringify([shampoo!.id])

test.each<[object, string | object]>([
  [
    { type: 1, full: '100', reduce: '20.5', validity: 7, id: '' },
    { name: '满100减20.5券', full: '100.00', reduce: '20.50', products: [] },
  ],
  [{ type: 1, full: '10', reduce: '20', validity: '7' }, { name: '满10减20券' }],
  [
    { type: 2, products, validity: 7, total: '' },
    { name: '洗发水礼品券', products: [{ product: { id: shampoo!.id, name: '洗发水' } }] },
  ],
  [
    { type: 3, discount: 85, validity: 7, product_use: 2, products: [], productsList: [], total: 0 },
    { name: '8.5折券', product_use: 2 },
  ],
  [
    { type: 4, bargain_price: '9.9', validity: 7, products: [shampoo!.id], productsList: [] },
    { name: '9.9元特价券', bargain_price: '9.90' },
  ],
  [{ type: 1, full: 'much', reduce: '1', validity: 7 }, '请输入正确的数值'],
  [{ type: 1, full: '10', reduce: '-1', validity: 7 }, '请输入正确的数值'],
  [{ type: 1, full: '10', reduce: '1', validity: 0 }, '请输入可用天数'],
  [{ type: 2, products: '[]', validity: 7 }, '请选择商品项目'],
  [{ type: 3, discount: 105, validity: 7 }, '请输入正确的折扣'],
  [{ type: 4, bargain_price: '9.9', validity: 7 }, '请选择商品项目'],
  [{ type: 4, bargain_price: '40.01', products, validity: 7 }, '价格不能大于商品金额'],
])('%j is %j', async (sent, made) => {
  const { code, msg, data } = await shop.reply('/coupon/post', sent)
  if (typeof made === 'string') return expect([code < 0, msg]).toEqual([true, made])
  expect(await shop.call('/coupon/info', { id: data.id })).toMatchObject({ data: { ...made, validity: 7 } })
})

test('the stores of a chain have the same coupons, and strangers none of them', async () => {
  const { id } = await shop.call('/coupon/post', { type: 3, discount: 90, validity: 7 })
  const [branch, stranger] = [await shop.branch(), await shop.stranger()]
  expect((await branch.call('/coupon', { type: 3 })).list.map(coupon => coupon.name)).toEqual(['9折券', '8.5折券'])
  expect((await stranger.call('/coupon')).total).toBe(0)
  expect((await stranger.reply('/coupon/del', { id })).code).toBeLessThan(0)
  await branch.call('/coupon/del', { id })
  expect((await shop.call('/coupon', { type: 3 })).total).toBe(1)
})

test('rebates and lucky draws add coupons too, but only whoever looks after them gives them up', async () => {
  const [draws, cashier] = [await shop.operator('raffleEvent'), await shop.operator('consume')]
  const { id } = await draws.call('/coupon/post', { type: 3, discount: 70, validity: 7 })
  expect((await draws.reply('/coupon/del', { id })).msg).toBe('您无此权限')
  expect((await cashier.reply('/coupon/post', { type: 3, discount: 70, validity: 7 })).msg).toBe('您无此权限')
})
