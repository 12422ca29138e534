import type { Id } from '@velmora/contract/wire'
import { beforeEach, expect, test } from 'vitest'
import { coupon, coupon_product, full_minus } from '../../marketing/schema'
import { moveMember } from '../../members/ledger'
import { users_coupon } from '../../members/schema'
import { exampleShop } from '../testing'

const { shop, db, S, T, G, H, label, level, item, member, offer } = await exampleShop()
const store_id = shop.store

beforeEach(() => db.delete(full_minus))

const lineOf = (id: Id, number = 1, extra: object = {}) => ({ id, number, ...extra })
const lines = (...all: object[]) => JSON.stringify(all)
const quoteForMember = async (sent: object) => (await shop.call('/users/record/consume/all/discount', sent)).data
const enough = async (sent: object) => (await shop.call('/users/record/enough', sent)).data
const newY = () => member('Y', { level_id: level })
const withBalance = async (value: number, extra = {}) => {
  const users_id = await member('X', extra)
  await shop.inside(shop => moveMember(shop, { users_id, field: 'money', value, type_name: '充值' }))
  return users_id
}
const coupons = async (users_id: Id, ...made: (Partial<typeof coupon.$inferInsert> & { for?: Id })[]) => {
  const ids = []
  for (const { for: product_id, ...more } of made) {
    const [template] = await db
      .insert(coupon)
      .values({ store_id, type: 1, name: '券', ...more })
      .returning()
    if (product_id) await db.insert(coupon_product).values({ coupon_id: template!.id, product_id })
    const held = {
      store_id,
      users_id,
      coupon_id: template!.id,
      source: 'test',
      source_id: 1,
      start_time: new Date(0),
      expire_time: new Date('2100-01-01'),
    }
    ids.push((await db.insert(users_coupon).values(held).returning())[0]!.id)
  }
  return ids
}

test('a sale to nobody in particular gets the best offer that it reaches', async () => {
  const quoteAmount = (money: unknown) => shop.call('/users/record/consume/fast/discount', { money })
  await offer('109', '50')
  const best = await offer('100', '10')
  expect(await quoteAmount('108.00')).toEqual({
    full_minus: [{ id: best, full: '100.00', minus: '10.00', start_time: 0, end_time: 0 }],
    max_id: best,
    max_discount: '10.00',
    total_price: '98.00',
  })
  expect(await quoteAmount(20)).toEqual({ full_minus: [], max_id: '', max_discount: '0.00', total_price: '20.00' })
  expect((await shop.reply('/users/record/consume/fast/discount', { money: '-1' })).msg).toBe('请输入正确的数值')
})

test("a member's bill: the grade counts once, however often it is priced", async () => {
  const users_id = await newY()
  const best = await offer('150', '20')
  const first = await quoteForMember({ users_id, calculate: 1, products: lines(lineOf(S, 2, { price: '100.00', addons: '' })) })
  expect(first).toMatchObject({
    old_total: '200.00',
    total: '200.00',
    level_price: '170.00',
    total_real: '150.00',
    max_discount: '20.00',
    full_minus_use_id: best,
  })
  expect(first.product).toMatchObject([{ id: S, name: 'S', number: 2, price: '85.00', old_price: '100.00', typed: 0, staff: [] }])

  const again = { users_id, full_minus_id: best, coupon_full_minus_id: '', money_reward_switch: 0 }
  const products = lines(lineOf(S, 3, { price: '85.00', staff: [{ id: 7, is_zd: '1', self: 0 }] }))
  expect(await quoteForMember({ ...again, products })).toMatchObject({
    old_total: '300.00',
    level_price: '255.00',
    total_real: '235.00',
    product: [{ staff: [{ id: 7, is_zd: 1 }] }],
  })
  expect(await quoteForMember({ ...again, products, full_minus_id: 'xxxx' })).toMatchObject({
    total_real: '255.00',
    full_minus_use_id: 'xxxx',
    full_minus: [{ id: best }],
  })
  expect(
    await quoteForMember({ ...again, products: lines(lineOf(S, 1, { price: '90', typed: 1 }), lineOf(H, 1, { addons: [{ id: label }] })) }),
  ).toMatchObject({ level_price: '114.30' })
  expect(await quoteForMember({ users_id, calculate: 1, money: '200' })).toMatchObject({
    product: [],
    old_total: '200.00',
    level_price: '190.00',
    total_real: '170.00',
  })
  const V = await item('V', 1, '150', { vip_price: '130' })
  const P = await item('P', 1, '0.35')
  expect(await quoteForMember({ users_id, calculate: 1, products: lines(lineOf(P, 3)) })).toMatchObject({
    total_real: '0.96',
    product: [{ price: '0.32' }],
  })
  expect(await quoteForMember({ users_id, calculate: 1, products: lines(lineOf(V)), full_minus_id: 'xxxx' })).toMatchObject({
    total_real: '130.00',
  })
})

test('coupons, offer and reward money lower a bill in this order, and the customer may refuse each', async () => {
  const users_id = await member('X')
  await shop.inside(shop => moveMember(shop, { users_id, field: 'money_reward', value: 15, type_name: '返利' }))
  const [gift, special, ninety, reduce] = await coupons(
    users_id,
    { type: 2, for: H },
    { type: 4, bargain_price: '120', for: G },
    { type: 3, discount: 90 },
    { type: 1, full: '100', reduce: '5' },
  )
  await offer('230', '20')
  const products = lines(lineOf(S), lineOf(G), lineOf(H, 2))
  const quoted = await quoteForMember({ users_id, calculate: 1, products })
  expect(quoted).toMatchObject({
    old_total: '300.00',
    level_price: '300.00',
    total_real: '185.50',
    money_reward: '15.00',
    total_money_reward: '15.00',
  })
  expect(quoted).toMatchObject({
    coupon_gift_use_ids: [gift],
    coupon_bargain_price_use_ids: [special],
    coupon_discount_price_use_id: ninety,
    coupon_full_minus_use_id: '',
  })
  expect(quoted.coupon_gift_canuse).toMatchObject([{ id: gift, type: 2, coupon_product: { product: { id: H, name: 'H' } } }])
  expect(quoted.coupon_bargain_price_canuse).toMatchObject([[{ id: special, bargain_price: '120.00' }]])
  expect(quoted.coupon_full_minus_canuse).toMatchObject([{ id: reduce, store_coupon_name: '券', reduce: '5.00' }])

  const refused = {
    coupon_gift_ids: 'xxxx',
    coupon_bargain_price_ids: 'xxxx',
    coupon_discount_id: '',
    coupon_full_minus_id: 'xxxx',
    full_minus_id: 'xxxx',
    money_reward_switch: 0,
  }
  expect(await quoteForMember({ users_id, products, ...refused })).toMatchObject({
    total_real: '300.00',
    coupon_gift_use_ids: ['xxxx'],
    coupon_bargain_price_use_ids: ['xxxx'],
    coupon_full_minus_use_id: 'xxxx',
    money_reward: '0.00',
    total_money_reward: '15.00',
  })
  expect(await quoteForMember({ users_id, products, ...refused, coupon_full_minus_id: reduce })).toMatchObject({
    total_real: '295.00',
    coupon_full_minus_use_id: reduce,
  })
  // A coupon that the bill no longer reaches gives way to the best.
  expect(
    await quoteForMember({ users_id, products: lines(lineOf(T)), coupon_full_minus_id: reduce, money_reward_switch: 0 }),
  ).toMatchObject({
    total_real: '72.00',
    coupon_discount_price_use_id: ninety,
  })
})

test('stored value pays first; offers look at what it leaves', async () => {
  await offer('50', '20')
  const products = (id: Id) => ({ users_card_id: '', calculate: 1, products: lines(lineOf(id, 1, { staff: [] })) })
  expect(await enough({ users_id: await withBalance(100), ...products(G) })).toMatchObject({
    use_money: '100.00',
    dk_money: '100.00',
    insufficient_money: '50.00',
    real_money: '30.00',
    balance: '0.00',
  })
  expect(await enough({ users_id: await withBalance(500, { level_id: level }), ...products(S) })).toMatchObject({
    total_money: '85.00',
    use_money: '85.00',
    real_money: '0.00',
    balance: '415.00',
    full_minus_canuse: [],
    full_minus_use_id: '',
  })
  expect(await enough({ users_id: await withBalance(50), ...products(T) })).toMatchObject({
    use_money: '50.00',
    real_money: '30.00',
    all_product: [{ id: T, price: '80.00' }],
  })
  expect(
    await enough({
      users_id: await withBalance(50, { level_id: level }),
      users_card_id: '',
      products: '[]',
      consumption_amount: '100',
      calculate: 1,
    }),
  ).toMatchObject({ total_old_price: '100.00', level_price: '95.00', insufficient_money: '45.00' })
})
