import type { MerchantApplicationForm } from '@velmora/contract/finance/merchant-account'
import { WithdrawalType } from '@velmora/contract/finance/withdrawals'
import { MallOrderStatus, MallOrderType } from '@velmora/contract/mall/orders'
import { jsonText, type Id, type Money } from '@velmora/contract/wire'
import { eq, inArray } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { merchant_account, online_ledger, withdrawal } from '../finance/schema'
import { product } from '../items/schema'
import { full_minus } from '../marketing/schema'
import { giveCoupons } from '../members/coupons'
import { moveMember } from '../members/ledger'
import { users } from '../members/schema'
import { inStore } from '../platform/open-shop'
import type { Shop } from '../platform/shop'
import { audit } from '../sales/settle/audit'
import { exampleShop } from '../sales/testing'
import { moveStock } from '../stock/ledger'
import { stock } from '../stock/schema'
import { freightOf } from './freight'
import { checkOrder, receiveOrders } from './hand-over'
import { bookOrder, placeCardOrder, placeOrder, type NewOrder } from './place'
import { askRefund, dropUnpaid, returnExpired, returnOrders } from './refunds'
import { mall_order } from './schema'

const { shop, db, S, G, H, X, Y, A, level, member, item, offer } = await exampleShop()
await db
  .update(product)
  .set({ shop_on: 1, integral: 30 })
  .where(inArray(product.id, [S, G, H]))

const { goods, points } = MallOrderType
const { toShip, shipped, toWriteOff, done, afterSale } = MallOrderStatus
const consignee = { name: '王女士', mobile: '13900000000', address: '滨江路1号' }

const asCustomer = <Result>(run: (shop: Shop) => Promise<Result>) => inStore(shop.service, shop.store, 'a customer', run)
const place = (order: Partial<NewOrder>) =>
  asCustomer(shop => placeOrder(shop, { users_id: X, type: goods, lines: [{ product_id: G, number: 2 }], ...order }))
const charges = async () => (await shop.sandbox<{ list: { id: string; status: string }[] }>('charges')).list
async function paid(order: Partial<NewOrder>): Promise<Id> {
  const { id, due } = await place(order)
  if (Number(due)) await shop.payLastOrder()
  return id
}
const info = (id: Id) => shop.call('/users/order/info', { id })
const left = async (product_id: Id) => (await db.select().from(stock).where(eq(stock.product_id, product_id)))[0]!.stock
const ledger = async (id: Id) => {
  const [row] = await db.select().from(online_ledger).where(eq(online_ledger.source_id, id))
  return row && [row.value, row.status, row.order_status]
}
const check = async (id: Id, product_id: Id, number: number, staff: object[] = [], extra = {}) =>
  shop.reply('/users/order/check', {
    id,
    code: (await info(id)).code,
    status: 1,
    products: jsonText([{ product_id, number, staff: [] }]),
    staff_arr: jsonText(staff),
    ...extra,
  })
/** Begins the second before the first is done: it waits for that, or ends too early. */
async function whileOpen<Result>(first: (shop: Shop) => Promise<unknown>, second: () => Promise<Result>): Promise<Result> {
  let begun!: Promise<Result>
  await asCustomer(async there => {
    await first(there)
    begun = second()
    await Promise.race([begun.catch(() => {}), shop.waiting(1)])
  })
  return begun
}
const books = () => db.transaction(audit)
const letDaysPass = (days: number) => shop.setTime(new Date(Date.now() + days * 86_400_000).toISOString())

test('an order is a bill once it is paid, and its goods leave the shop when they are sent', async () => {
  await shop.call('/shop/freight/post', { name: '水果', first_piece: 1, first_money: '8', add_piece: 2, add_money: '2', free_num: 5 })
  const [template] = (await shop.call('/shop/freight')).list.data.slice(-1)
  await shop.call('/product/post', { id: G, freight_id: template!.id })
  // The chain's other stores sell it, too.
  expect((await (await shop.branch()).call('/shop/freight/info', { id: template!.id })).info.name).toBe('水果')
  const stranger = await shop.stranger()
  for (const path of ['/shop/freight/info', '/shop/freight/del'] as const)
    expect((await stranger.reply(path, { id: template!.id })).msg).toBe('数据不存在')

  const freight = (number: number) => shop.inside(shop => freightOf(shop, [{ freight_id: template!.id, number }]))
  expect([await freight(4), await freight(5)]).toEqual(['12.00', '0.00'])

  const { id, due } = await place({ users_id: Y, consignee })
  // 90 % of 150.00 for his grade, twice, and the freight of two pieces, which no grade lowers.
  expect(due).toBe('280.00')
  for (const scanned of [id, '134567890123456789' as unknown as Id])
    expect((await shop.reply('/users/order/info', { id: scanned })).msg).toBe('没有该订单')
  await shop.payLastOrder()
  expect(await info(id)).toMatchObject({
    order_status: toShip,
    total_price: '270.00',
    freight_price: '10.00',
    pay_price: '280.00',
    check_num: 2,
    ...consignee,
    order_product: [{ data_name: 'G', data_price: '135.00', number: 2, checked_num: 0 }],
  })
  expect([await left(G), await ledger(id)]).toEqual(['10.00', ['280.00', 0, toShip]])
  const waiting = await shop.call('/users/order', { type: goods, status: toShip, search: '王女' })
  expect([waiting.list.map(order => order.id), waiting.total_data]).toEqual([[id], { total1: 1, total9: 0 }])

  const parcel = { id, express_number: 'SF1', express_company: '顺丰' }
  expect((await stranger.reply('/users/order/express', parcel)).msg).toBe('数据不存在')
  await shop.call('/users/order/express', parcel)
  expect(await shop.reply('/users/order/express', parcel)).toMatchObject({ code: -1 })
  expect([await left(G), (await info(id)).order_status]).toEqual(['8.00', shipped])
  await shop.call('/users/order/receiving', { id })
  expect(await ledger(id)).toEqual(['280.00', 1, done])
  expect(await books()).toEqual([])
})

test('what a customer fetches is handed out against his code, piece by piece, and staff earn by it then', async () => {
  const id = await paid({ lines: [{ product_id: H, number: 3 }] })
  const served = [{ product_id: H, staff_id: A, is_zd: 0 }]
  await db.update(product).set({ price: '99.00' }).where(eq(product.id, H))
  const asked = { type: 'check', order_id: id, products: jsonText([{ id: H, number: 2, staff: [{ id: A, is_zd: 0 }] }]) }
  expect(await shop.call('/productSet/goodsInfo', asked)).toMatchObject([{ staff: [{ money: '5.00' }] }])
  expect(await check(id, H, 1, served, { code: '1' })).toMatchObject({ msg: '核销码不正确' })
  expect(await check(id, H, 4, served)).toMatchObject({ msg: '剩余次数不足' })
  // Two phones hand out the same.
  const { code } = await info(id)
  const handed = {
    id,
    code,
    products: [{ product_id: H, number: 2, staff: [] }],
    staff_arr: [{ product_id: H, staff_id: A, is_zd: 0 as const }],
  }
  const late = whileOpen(
    shop => checkOrder(shop, handed),
    () => check(id, H, 2, served),
  )
  expect((await late).msg).toBe('剩余次数不足')
  expect(await info(id)).toMatchObject({
    order_status: toWriteOff,
    checked_num: 2,
    order_log: [{ number: 2, product: { name: 'H', price: '25.00' }, staff: [{ name: 'A', commission_money: '5.00' }] }],
  })
  // All but the last one of them can be ordered.
  await place({ lines: [{ product_id: H, number: 7 }] })
  await check(id, H, 1)
  await db.update(product).set({ price: '25.00' }).where(eq(product.id, H))
  expect([(await info(id)).order_status, await left(H), await ledger(id)]).toEqual([done, '7.00', ['75.00', 1, done]])
  expect(await check(id, H, 1)).toMatchObject({ msg: '该订单不在待核销状态' })
  expect(await books()).toEqual([])
})

test('a refund is asked for by the customer, answered by the shop, and undoes all', async () => {
  const before = await left(H)
  const id = await paid({ lines: [{ product_id: H, number: 1 }] })
  const { order_no } = await info(id)
  const ask = () => asCustomer(shop => askRefund(shop, order_no))
  expect(await shop.reply('/users/order/refund', { id, refund: 2 })).toMatchObject({ msg: '该订单没有待处理的退款申请' })
  await ask()
  await expect(ask()).rejects.toThrow('该订单已申请退款')
  expect(await info(id)).toMatchObject({ order_status: afterSale, refund: 1 })
  expect(await check(id, H, 1)).toMatchObject({ code: -1 })
  await shop.call('/users/order/refund', { id, refund: 3 })
  expect(await info(id)).toMatchObject({ order_status: toWriteOff, refund: 3 })

  await check(id, H, 1)
  await ask()
  await shop.call('/users/order/refund', { id, refund: 2 })
  expect(await info(id)).toMatchObject({ order_status: done, refund: 2 })
  expect([await left(H), await ledger(id)]).toEqual([before, ['25.00', 2, done]])
  await shop.followPayments()
  expect((await charges())[0]!.status).toBe('returned')
  expect(await books()).toEqual([])
})

test('balance and points pay an order at once, or not at all', async () => {
  const money = async (id: Id): Promise<[Money, number]> => {
    const [row] = await db.select().from(users).where(eq(users.id, id))
    return [row!.money, row!.integral]
  }
  const id = await member('Z')
  const give = (field: 'money' | 'integral' | 'money_reward', value: number) =>
    shop.inside(shop =>
      moveMember(shop, { users_id: id, field, value, type_name: '充值', ...(field === 'money' && { paid: String(value) }) }),
    )
  await give('money', 200)
  await give('integral', 40)
  const order = { users_id: id, use_balance: true, lines: [{ product_id: G, number: 1 }], consignee }
  await expect(place(order)).rejects.toThrow('门店未开放余额支付')
  await shop.call('/setting/setTrade', { use_balance: 1 })
  // With 8.00 of freight.
  const first = await paid(order)
  expect(await money(id)).toEqual(['42.00', 40])
  await expect(place(order)).rejects.toThrow('余额不足')

  const bought = { users_id: id, type: points, lines: [{ product_id: S, number: 1 }] }
  const second = await paid(bought)
  expect([await money(id), (await info(second)).points]).toEqual([['42.00', 10], 30])
  await expect(place(bought)).rejects.toThrow('积分不足')
  await give('money_reward', 5)
  expect((await info(await paid({ ...order, use_balance: false, use_reward: true }))).pay_price).toBe('153.00')
  expect([await ledger(first), await ledger(second)]).toEqual([undefined, undefined])
  expect(await books()).toEqual([])
})

test('cards are sold to whoever is allowed to buy them', async () => {
  await shop.call('/card/post', { type: 2, name: '储值500', price: '500', usable: '550' })
  const [card] = (await shop.call('/card')).list
  const buy = () => asCustomer(shop => placeCardOrder(shop, { users_id: X, card_id: card!.id }))
  await expect(buy()).rejects.toThrow('该卡项未开放自助购买')
  await shop.call('/setting/setTrade', { self_open_card: 1, card_ids: 'all' })
  const { id } = await buy()
  await shop.payLastOrder()
  expect(await info(id)).toMatchObject({ type: 7, order_status: done, order_card: { type_name: '储值卡', name: '储值500' } })
  expect((await db.select().from(users).where(eq(users.id, X)))[0]!.money).toBe('550.00')
})

test('the shelf and the reports know what was sold', async () => {
  const { list } = await shop.call('/product', { shop_on: 1, mergeAttrs: 1, sales: 1 })
  // One H was given back.
  expect(list.map(({ name, shop_sales_volume }) => [name, shop_sales_volume]).sort()).toEqual([
    ['G', 4],
    ['H', 3],
    ['S', 1],
  ])
  const today = { date_type: 'tody' } as const
  expect(await shop.call('/tongji', { type: 'all', ...today })).toMatchObject({
    total2: '1008.00',
    wsc_price1: '508.00',
    wsc_price2: '0.00',
    wsc_price7: '500.00',
  })
  const orders = await shop.call('/tongji', { type: 'wsc1', ...today })
  expect(orders).toMatchObject({
    total: 6,
    list: [
      { pay_price: '153.00' },
      { pay_price: '0.00' },
      { pay_price: '0.00' },
      { pay_price: '25.00', refund: 1 },
      { pay_price: '75.00' },
      { pay_price: '280.00' },
    ],
  })
  expect(await shop.call('/tongji', { type: 'index2' })).toEqual({ status1: 2, status2: 1 })
  expect(await shop.call('/users/order/index1')).toMatchObject({ total_data1: 2, total_data5: 1 })
})

test('reports date an order by its payment, as its income', async () => {
  shop.setTime('2026-05-31T23:50:00+08:00')
  await place({ users_id: X, lines: [{ product_id: S, number: 1 }] })
  shop.setTime('2026-06-01T00:05:00+08:00')
  await shop.payLastOrder()
  const june = await shop.call('/tongji', { type: 'wsc1', start_time: '2026-06-01', end_time: '2026-06-30' })
  expect(june).toMatchObject({ total: 1, list: [{ created_at: '2026-06-01 00:05:00' }] })
  letDaysPass(0)
})

test('an order says what its coupon took off', async () => {
  const users_id = await member('W')
  const coupon = await shop.call('/coupon/post', { type: 3, discount: 70, validity: 7, product_use: 1, products: jsonText([H]) })
  await shop.inside(shop => giveCoupons(shop, users_id, [{ id: coupon.id, number: 1 }], 'test', 1))
  const lines = [G, H].map(product_id => ({ product_id, number: 1 }))
  expect(await info(await paid({ users_id, lines }))).toMatchObject({
    total_price: '175.00',
    pay_price: '167.50',
    full_minus_discount: '0.00',
    coupons: [{ type: 3, discount: '7.50' }],
  })
})

test('an order costs what it cost when it was placed', async () => {
  const users_id = await member('V', { level_id: level })
  const give = (value: number) => shop.inside(shop => moveMember(shop, { users_id, field: 'money_reward', value, type_name: '返利' }))
  await give(5)
  const coupon = await shop.call('/coupon/post', { type: 1, full: '100', reduce: '10', validity: 1, product_use: 2 })
  await shop.inside(shop => giveCoupons(shop, users_id, [{ id: coupon.id, number: 1 }], 'test', 1))
  const offered = eq(full_minus.id, await offer('200', '20'))
  const lines = [S, G].map(product_id => ({ product_id, number: 1 }))
  letDaysPass(0.99)
  const { id, due } = await place({ users_id, use_reward: true, lines })
  // 85 % of 100.00 and 90 % of 150.00, less the coupon, the store's offer and the reward.
  expect(due).toBe('185.00')

  await db.update(product).set({ price: '120.00' }).where(eq(product.id, S))
  await db.update(full_minus).set({ minus: '30', deleted_at: new Date() }).where(offered)
  await give(5)
  letDaysPass(1.01)
  await shop.payLastOrder()
  letDaysPass(0)
  const { record_id } = (await db.select().from(mall_order).where(eq(mall_order.id, id)))[0]!
  const bill = await shop.call('/log/infoPc', { id: record_id! })
  expect(bill).toMatchObject({ real_collect: '185.00', full_minus_discount: '20.00', money_reward: '5.00', level_radio_price: '15.00' })
  expect(bill.product.map(line => line.new_product_price)).toEqual(['85.00', '135.00'])
  expect(await books()).toEqual([])
})

test('the mall sells nothing twice, and whoever pays too late has his money back', async () => {
  const Q = await item('Q', 1, '10.00', { shop_on: 1, integral: 1 })
  await shop.inside(shop => moveMember(shop, { users_id: Y, field: 'integral', value: 9, type_name: '赠送' }))
  await shop.inside(shop => moveStock(shop, [{ product_id: Q, num: '3', type_name: '采购入库', source: 'test', source_id: 2 }]))
  const order = (number: number) => ({ users_id: X, type: goods, lines: [{ product_id: Q, number }] })
  await expect(place(order(4))).rejects.toThrow('库存不足')
  await place(order(2))
  const second = whileOpen(
    shop => placeOrder(shop, { ...order(2), use_balance: true }),
    () => place({ ...order(2), users_id: Y, type: points }),
  )
  await expect(second).rejects.toThrow('库存不足')
  await shop.payLastOrder()
  await shop.followPayments()
  expect((await charges())[0]!.status).toBe('returned')

  await expect(place(order(2))).rejects.toThrow('库存不足')
  const last = await paid({ lines: [{ product_id: Q, number: 1 }], consignee })
  expect(await left(Q)).toBe('3.00')
  // The store brings it itself.
  await shop.call('/users/order/receiving', { id: last })
  expect(await left(Q)).toBe('2.00')
  // The counter sells what it has.
  const sold = { products: jsonText([{ id: Q, number: 1 }]), payment_method: jsonText([{ id: 4, money: '10' }]) }
  expect((await shop.reply('/users/record/consume/fast', sold)).code).toBe(0)
  expect(await books()).toEqual([])
})

test('a prize is set aside no longer than what was paid for', async () => {
  const P = await item('P', 1, '10.00', { shop_on: 1 })
  await shop.inside(shop => moveStock(shop, [{ product_id: P, num: '1', type_name: '采购入库', source: 'test', source_id: 3 }]))
  const prize = await place({ type: MallOrderType.luckyDraw, lines: [{ product_id: P, number: 1, price: '0.00' }] })
  const buy = () => place({ lines: [{ product_id: P, number: 1 }] })
  await shop.call('/setting/setTrade', { order_expire_switch: 1, order_expire_days: '10' })
  letDaysPass(9)
  await expect(buy()).rejects.toThrow('库存不足')
  letDaysPass(11)
  await buy()
  expect((await check(prize.id, P, 1)).code).toBe(0)
  letDaysPass(0)
  await shop.call('/setting/setTrade', { order_expire_switch: 0 })
})

test('whatever was bought can be asked back, and what the store has withdrawn it must have again first', async () => {
  const users_id = await member('U')
  const has = async () => {
    const [row] = await db.select().from(users).where(eq(users.id, users_id))
    return [row!.money, row!.integral]
  }
  const answer = async (id: Id) => {
    const { order_no } = await info(id)
    await asCustomer(shop => askRefund(shop, order_no))
    return (await shop.reply('/users/order/refund', { id, refund: 2 })).msg
  }
  await shop.inside(shop => moveMember(shop, { users_id, field: 'integral', value: 30, type_name: '赠送' }))
  const swapped = await paid({ users_id, type: points, lines: [{ product_id: S, number: 1 }] })
  const [card] = (await shop.call('/card')).list
  const bought = await asCustomer(shop => placeCardOrder(shop, { users_id, card_id: card!.id }))
  await shop.payLastOrder()
  expect(await has()).toEqual(['550.00', 0])
  expect(await answer(swapped)).toBe('')

  const { money } = await shop.call('/store/money/log/total')
  const paidOut = { store_id: shop.store, admin_id: shop.id, type: WithdrawalType.wechat, money }
  await db.insert(withdrawal).values(paidOut)
  // What he has not received yet goes back in any case.
  expect(await answer(await paid({ users_id, lines: [{ product_id: H, number: 1 }] }))).toBe('')
  const short = '账户余额不足，暂不能退还顾客￥500.00，请待线上收款补足后再试'
  expect(await answer(bought.id)).toBe(short)
  // Nor is it lost when the store is emptied.
  await expect(shop.inside(here => returnOrders(here, [shop.store]))).rejects.toThrow(short)
  expect(await shop.call('/users/order', { refund: 1 })).toMatchObject({ list: [{ id: bought.id, type: 7 }], total_data: { total9: 1 } })
  expect(await shop.call('/users/order/index1')).toMatchObject({ total_data9: 1 })
  await db.delete(withdrawal)
  await shop.call('/users/order/refund', { id: bought.id, refund: 2 })
  expect(await has()).toEqual(['0.00', 30])

  // Once the store has an account of its own, nothing comes into its balance any more.
  const late = await asCustomer(shop => placeCardOrder(shop, { users_id, card_id: card!.id }))
  await shop.payLastOrder()
  await db.insert(withdrawal).values({ ...paidOut, money: (await shop.call('/store/money/log/total')).money })
  const opened = { pre_content: {} as MerchantApplicationForm, audit_status: '0' as const, submitted_at: new Date() }
  await db.insert(merchant_account).values({ store_id: shop.store, ...opened })
  await asCustomer(async shop => askRefund(shop, (await info(late.id)).order_no))
  expect(await shop.call('/users/order/refund', { id: late.id, refund: 2 })).toEqual({ cash_back: '500.00' })
  await db.delete(merchant_account)
  expect(await books()).toEqual([])
})

test('an order that nobody pays ends after a day', async () => {
  const { id } = await place({ lines: [{ product_id: H, number: 1 }] })
  const exists = async (days: number) => {
    letDaysPass(days)
    await dropUnpaid.run(shop.service)
    return db.$count(mall_order, eq(mall_order.id, id))
  }
  expect([await exists(0.9), await exists(1.1)]).toEqual([1, 0])
  letDaysPass(0)
})

test('by the clock, parcels count as received and what nobody fetched is paid back', async () => {
  const sent = await paid({ lines: [{ product_id: H, number: 1 }], consignee })
  await shop.call('/users/order/express', { id: sent, express_number: '1', express_company: '顺丰' })
  const waiting = await paid({ lines: [{ product_id: H, number: 1 }] })
  const begun = await paid({ lines: [{ product_id: H, number: 2 }] })
  await check(begun, H, 1)
  const states = async () => {
    await receiveOrders.run(shop.service)
    await returnExpired.run(shop.service)
    const rows = await db
      .select()
      .from(mall_order)
      .where(inArray(mall_order.id, [sent, waiting, begun]))
      .orderBy(mall_order.id)
    return rows.map(({ order_status, refund }) => [order_status, refund])
  }
  expect((await shop.reply('/setting/setTrade', { order_expire_switch: 1, order_expire_days: '' })).msg).toBe('请输入天数')
  letDaysPass(13)
  expect(await states()).toEqual([
    [shipped, 0],
    [toWriteOff, 0],
    [toWriteOff, 0],
  ])
  await shop.call('/setting/setTrade', { order_expire_switch: 1, order_expire_days: '10' })
  letDaysPass(15)
  expect(await states()).toEqual([
    [done, 0],
    [done, 2],
    [toWriteOff, 0],
  ])
  expect(await books()).toEqual([])
})

test('whoever waits for his goods when the store is emptied has his money back', async () => {
  const id = await paid({ lines: [{ product_id: G, number: 1 }] })
  // A card that has been used cannot go back, and keeps nobody from emptying his store.
  const [card] = await db.select().from(mall_order).where(eq(mall_order.type, MallOrderType.card)).orderBy(mall_order.id)
  await shop.call('/users/record/consume/money', { users_id: X, consumption_amount: '50' })
  await asCustomer(shop => askRefund(shop, card!.order_no))
  const unused = await asCustomer(async shop => placeCardOrder(shop, { users_id: await member('T'), card_id: card!.card_id! }))
  await shop.payLastOrder()
  await asCustomer(async shop => askRefund(shop, (await info(unused.id)).order_no))
  await shop.inside(here => returnOrders(here, [shop.store]))
  for (const one of [id, unused.id]) expect(await info(one)).toMatchObject({ order_status: done, refund: 2 })
  expect(await info(card!.id)).toMatchObject({ refund: 1 })

  const { id: late } = await place({ lines: [{ product_id: G, number: 1 }] })
  await whileOpen(
    there => bookOrder(there, late),
    () => shop.inside(here => returnOrders(here, [shop.store])),
  )
  expect(await info(late)).toMatchObject({ order_status: done, refund: 2 })
  expect(await books()).toEqual([])
})

test('a parcel for which the customer came before it was sent has left the shop, too', async () => {
  const before = Number(await left(G))
  await shop.call('/users/order/receiving', { id: await paid({ consignee, lines: [{ product_id: G, number: 1 }] }) })
  expect(Number(await left(G))).toBe(before - 1)
})
