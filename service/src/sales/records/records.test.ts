import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { card_items, card_types } from '../../cards/schema'
import { product } from '../../items/schema'
import { coupon } from '../../marketing/schema'
import { giveCoupons } from '../../members/coupons'
import { users_card, users_card_product } from '../../members/schema'
import { exampleShop } from '../testing'

const { shop, db, S, T, A, member, item } = await exampleShop()
const list = (...rows: object[]) => JSON.stringify(rows)
const pays = (...parts: [method: number, money: number][]) => JSON.stringify(parts.map(([id, money]) => ({ id, money })))

test('older screens read what a card has left, who earned, and the coupons by kind', async () => {
  const users_id = await member('X')
  await shop.call('/users/card/post1', { users_id, type: 2, money: 400, real_collect: 400, product: list({ id: T, number: 5 }) })
  const [held] = await db
    .select({ card: users_card.id, id: users_card_product.id })
    .from(users_card_product)
    .innerJoin(users_card, eq(users_card.id, users_card_product.users_card_id))
    .where(eq(users_card.users_id, users_id))
  const used = await shop.call('/users/record/consume', {
    users_id,
    users_card_id: held!.card,
    users_product: list({ id: held!.id, number: 2 }),
    staff_arr: list({ product_id: T, staff_id: A }),
  })
  expect((await shop.call('/log/info', { id: used.id })).uproduct).toMatchObject([
    { number: 2, uproduct: { product: { name: 'T', price: '80.00' }, number_type: 1, number: 3 }, staffs: [{ name: 'A' }] },
  ])

  const [type] = await db.insert(coupon).values({ store_id: shop.store, type: 3, name: '8折券', discount: 80, validity: 9 }).returning()
  const [spent] = await shop.inside(shop => giveCoupons(shop, users_id, [{ id: type!.id, number: 1 }], 'issue', 1))
  const bill = await shop.call('/users/record/consume/all', {
    users_id,
    products: list({ id: S, number: 1 }),
    coupon_discount_id: spent,
    payment_method: pays([4, 80]),
  })
  expect(await shop.call('/log/info', { id: bill.id })).toMatchObject({
    coupon_discount: { coupon: { name: '8折券' } },
    coupon_gift_list: [],
    is_zd: 0,
    uproduct: [{ uproduct: { number_type: 0 }, staffs: [] }],
  })

  const typed = await shop.call('/users/record/consume/fast', {
    money: 50,
    staff_arr_all: list({ staff_id: A }),
    payment_method: pays([4, 50]),
  })
  expect(await shop.call('/log/info', { id: typed.id })).toMatchObject({
    is_zd: 1,
    staff_log: [{ staff_info: { name: 'A' }, money: '5.00' }],
  })
})

test('a card whose items share their counts says which of them was used', async () => {
  const users_id = await member('X')
  const [type] = await db.insert(card_types).values({ store_id: shop.store, type: 7, name: '任选卡', price: '90', number: 3 }).returning()
  await db.insert(card_items).values([S, T].map(product_id => ({ card_id: type!.id, product_id, number: 0 })))
  await shop.call('/users/card/post', { users_id, card_id: type!.id, real_collect: 90, payment_method: pays([4, 90]) })
  await shop.call('/MultiConsume/timesCard', { users: list({ id: users_id, name: 'X' }), products: list({ product_id: T, number: 1 }) })
  const [used] = (await shop.call('/log/list', { users_id })).list
  expect(used).toMatchObject({ type: 10, log: [{ field: 'T', product_price: '80.00', value: '-1.00', after: 2 }] })
})

test('what a card paid keeps the price of its day', async () => {
  const users_id = await member('X')
  const V = await item('V', 2, '38.50')
  await shop.call('/users/card/post1', { users_id, type: 2, money: 350, real_collect: 350, product: list({ id: V, number: 10 }) })
  await shop.call('/MultiConsume/timesCard', { users: list({ id: users_id, name: 'X' }), products: list({ product_id: V, number: 3 }) })
  await db.update(product).set({ price: '42.00' }).where(eq(product.id, V))
  const [used] = (await shop.call('/log/list', { users_id })).list
  expect(used!.log).toMatchObject([{ field: 'V', product_price: '38.50', value: '-3.00', after: 7 }])
})

test('a receipt reads what members pay less for an item, and that a box set was used up', async () => {
  const users_id = await member('X')
  const V = await item('V', 1, '150.00', { vip_price: '130.00' })
  const bill = await shop.call('/users/record/consume/all', {
    users_id,
    products: list({ id: V, number: 2 }),
    payment_method: pays([4, 260]),
  })
  expect(await shop.call('/log/infoPc', bill)).toMatchObject({ vip_discount: '40.00', userscardclose: 0 })

  const [type] = await db.insert(card_types).values({ store_id: shop.store, type: 5, name: '套盒', price: '0' }).returning()
  await db.insert(card_items).values({ card_id: type!.id, product_id: V, number: 0, number_type: 2 })
  await shop.call('/users/card/post', { users_id, card_id: type!.id, real_collect: 0 })
  const box = (await shop.call('/users/card', { users_id })).list[0]!
  const users_product = list({ id: box.products[0]!.id, number: 1 })
  const service = await shop.call('/users/record/consume', { users_id, users_card_id: box.id, users_product })
  await shop.call('/users/card/close', { id: box.id })
  expect(await shop.call('/log/infoPc', service)).toMatchObject({
    userscardclose: 1,
    product: [{ use_card: { name: '套盒', left: 99_999_999 } }],
  })
})

test('a bill that was written down later stands in the history where it belongs, and says so', async () => {
  const users_id = await member('X')
  const sell = (number: number, created_at?: string) =>
    shop.call('/users/record/consume/all', {
      users_id,
      created_at,
      products: list({ id: S, number }),
      payment_method: pays([4, number * 100]),
    })
  await sell(1)
  await sell(2, '2026-01-05 10:00:00')
  const { list: bills } = await shop.call('/log/list', { users_id })
  expect(bills.map(({ money, entered_at }) => [money, !!entered_at])).toEqual([
    ['100.00', false],
    ['200.00', true],
  ])
})

test('the history of what a member owes names how he paid it back', async () => {
  const users_id = await member('X')
  await shop.call('/users/record/consume/all', { users_id, products: list({ id: T, number: 1 }), payment_method: pays([4, 30], [5, 50]) })
  await shop.call('/users/repayment', { users_id, money: 20, payment_method: pays([1, 20]), remark: '先还一部分' })
  const { list: rows } = await shop.call('/users/log', { users_id, field: 'arrears', page: 1, limit: 20 })
  expect(rows).toMatchObject([
    { type_name: '会员还款', value: '-20.00', after: '30.00', remark: '先还一部分', payment_method: [{ payment_method: '微信' }] },
    { type_name: '零散收银', value: '50.00', after: '50.00' },
  ])
})
