import { jsonText } from '@velmora/contract/wire'
import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { sandbox_charge } from '../platform/outside/schema'
import { testShop } from '../platform/testing'
import { supply_category, supply_goods, supply_sku } from './schema'

const shop = await testShop()
const { db } = shop.service
const [category] = await db.insert(supply_category).values({ name: '耗材' }).returning()

async function offer(name: string, prices: Record<string, string>, overrides: Partial<typeof supply_goods.$inferInsert> = {}) {
  const price = Object.values(prices)[0]!
  const [goods] = await db
    .insert(supply_goods)
    .values({ category_id: category!.id, name, price, image: '/a.svg', ...overrides })
    .returning()
  const rows = Object.entries(prices).map(([name, price]) => ({ goods_id: goods!.id, name, price }))
  const skus = await db.insert(supply_sku).values(rows).returning()
  return skus.map(({ id: sku_id }) => ({ id: goods!.id, sku_id }))
}

const [towel] = await offer('毛巾', { '': '12.50' }, { freight: '8.00' })
const [small, large] = await offer(
  '面膜粉',
  { '蓝,小': '30.00', '蓝,大': '50.00' },
  { spu: [{ name: '规格', item: '小,大' }], freight: '5.00' },
)
const [chair] = await offer('美容椅', { '': '900.00' }, { freight_type: 3, freight: '60.00' })
const [gone] = await offer('旧款', { '': '1.00' }, { shop_on: 0 })

const home = {
  name: '林悦',
  mobile: '13800000001',
  province: '浙江省',
  city: '杭州市',
  area: '滨江区',
  address: '江南大道 588 号',
  is_default: 1,
}
const addresses = async () => (await shop.call('/storeAddress/list')).data
const quote = (goods: object[], extra: object = {}) => shop.reply('/supplierOrder/getOrderGoodsList', { goods: jsonText(goods), ...extra })
const order = (goods: object[], extra: object = {}) => shop.reply('/supplierOrder/createOrder', { goods: jsonText(goods), ...extra })
const info = (id: number) => shop.call('/supplierOrder/info', { id })

/** Somebody outside does something on the sandbox page. */
async function play(what: string, sent: object) {
  const { list } = await shop.sandbox<{ list: { what: string }[] }>('acts')
  const place = list.findIndex(act => act.what === what)
  expect(await shop.sandbox(`act/${place}`, { store: shop.store, sent })).toMatchObject({ code: 0 })
}

test('what is ordered costs what the service says', async () => {
  const cases: [object[], string, string][] = [
    // what is bought, what it costs, freight: once for any number of the same goods, and not here where it is paid on delivery
    [[{ ...towel, number: 3 }], '37.50', '8.00'],
    [
      [
        { ...small, number: 1 },
        { ...large, number: '2' },
        { ...towel, number: 1 },
      ],
      '142.50',
      '13.00',
    ],
    [
      [
        { ...chair, number: 1 },
        { ...towel, number: 1 },
      ],
      '912.50',
      '8.00',
    ],
  ]
  for (const [goods, goods_price, freight_price] of cases)
    expect((await quote(goods)).data).toMatchObject({
      goods_price,
      freight_price,
      total: (Number(goods_price) + Number(freight_price)).toFixed(2),
    })

  for (const [goods, msg] of [
    [[], '请选择商品'],
    [[{ ...towel, number: 0 }], '请输入数量'],
    [[{ ...towel, number: -1 }], '请输入正确的数值'],
    [[{ ...gone, number: 1 }], '旧款已下架'],
    [[{ ...towel, sku_id: large!.sku_id, number: 1 }], '数据不存在'],
  ] as const)
    expect((await quote([...goods])).msg).toBe(msg)
})

test('a store has its own cart and addresses, one of them the default', async () => {
  const putInCart = (number: number) => shop.call('/supplierCart/add', { goods_id: small!.id, sku_id: small!.sku_id, number })
  await putInCart(1)
  await putInCart(2)
  const { list1 } = await shop.call('/supplierCart/list')
  expect(list1).toMatchObject([{ number: 3, goods: { name: '面膜粉' }, sku: { name: '蓝,小', price: '30.00' } }])

  await shop.call('/storeAddress/post', home)
  await shop.call('/storeAddress/post', { ...home, name: '周敏' })
  expect((await addresses()).map(({ name, is_default }) => [name, is_default])).toEqual([
    ['周敏', 1],
    ['林悦', 0],
  ])

  const stranger = await shop.stranger()
  const [address] = await addresses()
  expect((await stranger.reply('/storeAddress/info', { id: address!.id })).msg).toBe('数据不存在')
  expect((await stranger.reply('/storeAddress/del', { id: address!.id })).msg).toBe('数据不存在')
  await stranger.call('/supplierCart/del', { id: String(list1[0]!.id) })
  expect(await stranger.call('/supplierCart/list')).toEqual({ list1: [] })
  expect((await shop.call('/supplierCart/list')).list1).toHaveLength(1)
  expect((await (await shop.operator('shopInfo')).reply('/supplierCart/list')).msg).toBe('您无此权限')

  expect((await shop.reply('/supplierCart/del', { id: '' })).msg).toBe('请选择商品')
  await shop.call('/supplierCart/del', { id: String(list1[0]!.id) })
  expect(await shop.call('/supplierCart/list')).toEqual({ list1: [] })
})

test('an order is paid once, sent, received and put away', async () => {
  const goods = [{ ...towel, number: 3 }]
  const address_id = (await addresses())[0]!.id
  expect((await order(goods)).msg).toBe('请选择地址')
  expect((await order(goods, { address_id, total: '40.00' })).data).toMatchObject({ reason: 'changed' })

  const { id, status } = (await order(goods, { address_id, total: '45.50', remark: '下午送' })).data
  expect(status).toBe(0)
  const pay = async () =>
    (await shop.reply('/supplierOrder/payment', { id, pay_type: 'wechat' })).data as { sandbox: string; amount: string }
  const cashier = (sandbox: string) => shop.http.inject({ method: 'POST', url: sandbox, payload: { status: 'paid' } })
  const [first, second] = [await pay(), await pay()]
  expect(first.amount).toBe('45.50')
  await cashier(first.sandbox)
  await cashier(second.sandbox)
  await shop.followPayments()
  expect((await db.select().from(sandbox_charge)).map(({ status }) => status).toSorted()).toEqual(['paid', 'returned'])
  expect(await info(id)).toMatchObject({ status: 1, pay_price: '45.50', name: '周敏', goods: [{ goods_name: '毛巾', number: 3 }] })
  expect((await shop.reply('/supplierOrder/payment', { id, pay_type: 'alipay' })).msg).toBe('该订单已支付')
  // What others buy is what a store may like.
  expect((await shop.call('/supplierIndex/likeGoodsList', { page: 1, limit: 10 })).data[0]).toMatchObject({ name: '毛巾' })

  expect((await shop.reply('/supplierOrder/finish', { id })).msg).toBe('该订单不能确认收货')
  const { order_no } = await info(id)
  await play('商城订单发货', { order_no })
  expect((await shop.call('/supplierOrder/list', { status: 2 })).data).toMatchObject([{ id, order_no }])
  expect((await shop.reply('/supplierOrder/del', { id })).msg).toBe('只能删除已完成的订单')
  expect((await (await shop.stranger()).reply('/supplierOrder/finish', { id })).msg).toBe('该订单不能确认收货')
  await shop.call('/supplierOrder/finish', { id })
  await shop.call('/supplierOrder/del', { id })
  expect((await shop.call('/supplierOrder/list', { status: '' })).data).toEqual([])
})

test('where couriers collect the payment, nothing is paid in the app', async () => {
  const goods = [{ ...chair, number: 1 }]
  const address_id = (await addresses())[0]!.id
  expect((await order(goods, { address_id, selling_data: 1 })).msg).toBe('本店暂不支持货到付款')
  await play('设置商城货到付款', { on: '1' })
  expect((await shop.call('/store/info')).info.selling_switch).toBe(1)

  const { id, status } = (await order(goods, { address_id, selling_data: 1 })).data
  expect(status).toBe(1)
  expect(await info(id)).toMatchObject({ selling_data: 1, freight_data: 1, total_price: '900.00', pay_price: '0.00' })
  await play('商城订单发货', { order_no: (await info(id)).order_no })
  await shop.call('/supplierOrder/finish', { id })
  expect(await info(id)).toMatchObject({ status: 3, pay_price: '900.00' })
})

test('goods show their combinations, and nothing once they are off the shelf', async () => {
  const detail = await shop.call('/supplierIndex/goodsDetail', { id: small!.id })
  expect(detail).toMatchObject({
    is_multi_props: 1,
    images: '/a.svg',
    brand: null,
    sku: [{ name: '蓝,小' }, { name: '蓝,大', price: '50.00' }],
  })
  await db.update(supply_goods).set({ shop_on: 0 }).where(eq(supply_goods.id, small!.id))
  expect((await shop.reply('/supplierIndex/goodsDetail', { id: small!.id })).msg).toBe('商品已下架')
})
