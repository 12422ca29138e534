import type { LaundryBill, SentGarment } from '@velmora/contract/laundry/orders'
import { desc, eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { countCard } from '../built-in'
import { card_types } from '../cards/schema'
import { product, product_class } from '../items/schema'
import { coupon, coupon_product } from '../marketing/schema'
import { giveCoupons } from '../members/coupons'
import { moveMember, sharedCard } from '../members/ledger'
import { users, users_coupon } from '../members/schema'
import { giveCard } from '../sales/checkouts/card-sale'
import { records } from '../sales/schema'
import { audit } from '../sales/settle/audit'
import { exampleShop } from '../sales/testing'

const { shop, db, S, T, H, X, Y, label, level, member, offer } = await exampleShop()
const detail = (id: number) => shop.call('/clothes/detail', { id })
const cash = (money: string) => JSON.stringify([{ id: 4, money }])
/** What the phone posts: the list travels as it is. */
const sent = (products: SentGarment[], extra: object = {}) => ({ products, ...extra }) as unknown as LaundryBill

await shop.call('/clothes/param/standAddonForm', { name: '加急', no: '1', price: '5' })
await shop.call('/clothes/param/standAddonForm', { name: '熨烫', price: '3' })
const [express, ironing] = await shop.call('/clothes/param/standAddonList')
await shop.call('/clothes/stand/standClassForm', { name: '大衣架' })
const [category] = await shop.call('/clothes/stand/standClassList')
const rack = { class_id: category!.id, name: 'A区', start: 1, end: 3 }
await shop.call('/clothes/stand/form', rack)
const racks = () => shop.call('/clothes/stand/list', {})
const [{ id: rackId, numbers }] = (await racks()) as [Awaited<ReturnType<typeof racks>>[number]]

test('clothes are priced garment by garment, hung up once each, paid, and handed back', async () => {
  const coat: SentGarment = { product_id: S, price: '100.00', addons: [express!, ironing!], stand_number: numbers[0]!.id, brand: '波司登' }
  const shirt: SentGarment = { product_id: T, price: '60.00', stand_number: numbers[0]!.id, remark: '李阿姨2件' }
  const quote = await shop.call('/clothes/preview', sent([coat, shirt]))
  expect(quote).toMatchObject({
    real_collect: '168.00',
    products: [
      { price: '100.00', addon_price: '8.00' },
      { price: '60.00', old_price: '80.00' },
    ],
  })
  const { data: order, msg } = await shop.reply('/clothes/order', sent([coat, shirt], { payment: 1, payment_method: cash('168.00') }))
  // Two garments of one order want the same hanger: the money is booked all the same.
  expect([order.taken, msg]).toEqual([['A区-1'], '消费成功，A区-1已被占用，未上挂'])
  const stored = await detail(order.id)
  expect(stored).toMatchObject({ payment_status: 1, real_price: '168.00', old_price: '180.00', clothes_count: 2 })
  expect(stored.products.map(({ price, stand_number_text }) => [price, stand_number_text])).toEqual([
    ['108.00', 'A区-1'],
    ['60.00', ''],
  ])
  expect((await racks())[0]!.numbers.map(({ free }) => free)).toEqual([false, true, true])
  const found = async (search: string) => (await shop.call('/clothes/list', { status: 1, search })).list.map(({ id }) => id)
  expect(await Promise.all(['A区-1', '1', '2', '李阿姨'].map(found))).toEqual([[order.id], [order.id], [], [order.id]])
  expect((await shop.reply('/clothes/stand/form', { ...rack, id: rackId, start: 2 })).msg).toBe('1号衣架上还有衣物')

  await shop.call('/clothes/takeClothes', { order_id: order.id, products_id: String(stored.products[0]!.id) })
  // Its hanger is free, and keeps its id whatever becomes of the range.
  await shop.call('/clothes/stand/form', { ...rack, id: rackId, start: 2 })
  // A phone that still shows it gets its order booked.
  expect((await shop.call('/clothes/order', sent([{ ...coat, typed: 0 }], { payment: 0 }))).taken).toEqual(['A区-1'])
  await shop.call('/clothes/stand/form', { ...rack, id: rackId })
  expect((await racks())[0]!.numbers).toEqual(numbers)
  expect((await shop.call('/clothes/order', sent([coat], { payment: 0 }))).taken).toEqual([])
  await shop.call('/clothes/takeClothes', { order_id: order.id, products_id: String(stored.products[1]!.id) })
  expect(await detail(order.id)).toMatchObject({ status: 2, took_number: 2 })
  expect((await shop.call('/clothes/list', { status: 2 })).list).toMatchObject([{ id: order.id, user: null }])
})

test('what is washed first is paid before its last garment leaves, at the price agreed on, and again after a refund', async () => {
  await shop.inside(shop => moveMember(shop, { users_id: Y, field: 'money', value: 100, paid: '100.00', type_name: '充值' }))
  await shop.call('/users/post', { id: Y, name: 'Y' })
  const coat: SentGarment = { product_id: S, price: '90.00', addons: [express!] }
  const { id } = await shop.call('/clothes/order', sent([coat, coat], { users_id: Y, payment: 0 }))
  const { products, user } = await detail(id)
  expect([user?.name, products.map(({ price }) => price)]).toEqual(['Y', ['95.00', '95.00']])
  const raise = (price: string) => db.update(product).set({ price }).where(eq(product.id, S))
  await raise('120')
  // Both its row and its details say what is due, which need not be the list price.
  expect((await shop.call('/clothes/list', { status: 1, search: 'Y' })).list).toMatchObject([{ total: '190.00', old_price: '200.00' }])
  const found = async (search: string) => (await shop.call('/clothes/list', { status: 1, search })).list.map(({ id }) => id)
  expect([await found('Y'), await found('Z')]).toEqual([[id], []])
  const take = (ids: number[]) => shop.reply('/clothes/takeClothes', { order_id: id, products_id: ids.join() })
  expect((await take(products.map(({ id }) => id))).msg).toBe('订单未支付，请先结账')
  expect((await take([products[0]!.id])).code).toBe(0)

  const choices = { id, users_id: Y, secend: 1 }
  const first = await shop.call('/clothes/preview', sent(products, choices))
  expect(first).toMatchObject({ used_balance: '100.00', real_collect: '90.00', products: [{ price: '90.00', addon_price: '5.00' }, {}] })
  // The phone shows the quoted prices by then.
  const quoted = products.map((one, place) => ({ ...one, price: first.products[place]!.price, users_product: {}, remark: '已付' }))
  expect((await shop.call('/clothes/preview', sent(quoted, choices))).real_collect).toBe('90.00')
  const bill = sent(quoted, { ...choices, payment: 1, due: '90.00', payment_method: cash('90.00') })
  await shop.call('/clothes/payment', bill)
  // Another phone may still show it as it was.
  for (const path of ['/clothes/preview', '/clothes/payment'] as const) expect((await shop.reply(path, bill)).msg).toBe('该订单已结账')
  expect((await take([products[1]!.id])).code).toBe(0)

  const [record] = await db.select({ id: records.id }).from(records).orderBy(desc(records.id)).limit(1)
  const { product: lines } = await shop.call('/log/infoPc', record!)
  // What is alike stands there once, with what it cost when the clothes came.
  const told = lines.map(one => `${one.product.name}${one.old_product_price}-${one.new_product_price}x${one.use_number}`)
  expect(told).toEqual(['S100.00-90.00x1', 'S100.00-90.00x1', '加急5.00-5.00x2'])
  await raise('100')
  await shop.call('/log/refund', { id: record!.id })
  expect(await detail(id)).toMatchObject({ payment_status: 0, real_price: '0.00', old_price: '200.00', products: [{ remark: '已付' }, {}] })
  // He is no member any more: his clothes are paid as anybody's.
  await db.update(users).set({ deleted_at: new Date() }).where(eq(users.id, Y))
  expect((await shop.call('/clothes/preview', sent(quoted, choices))).real_collect).toBe('190.00')
  await shop.call('/clothes/payment', sent(quoted, { ...choices, payment: 1, due: '190.00', payment_method: cash('190.00') }))
  expect(await shop.inside(({ tx }) => audit(tx))).toEqual([])
})

test('clothes in a branch are paid and leave, though it shares neither members nor services any more', async () => {
  const branch = await shop.branch()
  const coat: SentGarment = { product_id: H, labels: [label], price: '27.00' }
  const { id } = await branch.call('/clothes/order', sent([coat], { users_id: X, payment: 0 }))
  await shop.call('/store/sub', { id: branch.store, users_switch: 0, product_switch: 0, card_switch: 0 })
  expect((await branch.reply('/clothes/order', sent([coat], { payment: 0 }))).msg).toBe('数据不存在')
  const { products } = await branch.call('/clothes/detail', { id })
  const choices = { id, users_id: X }
  expect(await branch.call('/clothes/preview', sent(products, choices))).toMatchObject({ user: null, real_collect: '27.00' })
  await branch.call('/clothes/payment', sent(products, { ...choices, payment: 1, payment_method: cash('27.00') }))
  await branch.call('/clothes/takeClothes', { order_id: id, products_id: String(products[0]!.id) })
})

test('what a count has paid stands in the history of his deductions, and on the bill', async () => {
  const users_id = await member('N')
  const counts = { users_id, field: 'number', item: S, value: 5, type_name: '充次' } as const
  await shop.inside(async shop => moveMember(shop, { ...counts, card: await sharedCard(shop, users_id, countCard) }))
  const clothes = [S, T].map((product_id): SentGarment => ({ product_id, price: '80.00' }))
  await shop.call('/clothes/order', sent(clothes, { users_id, payment: 1, payment_method: cash('80.00') }))
  await shop.call('/clothes/order', sent([clothes[1]!], { users_id, payment: 1, payment_method: cash('80.00') }))
  const { list, total } = await shop.call('/log/list', { users_id, type: 2 })
  expect([total, list.map(({ type, product }) => [type, product.map(({ use_card }) => use_card?.left)])]).toEqual([
    1,
    [[5, [4, undefined]]],
  ])
})

test('clothes that are paid later cost what the card asks that pays by then, and without one the price for members', async () => {
  const users_id = await member('G', { level_id: level })
  const counts = { users_id, field: 'number', item: S, value: 1, type_name: '充次' } as const
  await shop.inside(async shop => moveMember(shop, { ...counts, card: await sharedCard(shop, users_id, countCard) }))
  const [half] = await db
    .insert(card_types)
    .values({ store_id: shop.store, type: 4, name: '五折卡', usable: '50', discount: 50 })
    .returning()
  const buyCard = () => shop.inside(shop => giveCard(shop, users_id, half!.id, ''))
  await buyCard()
  const coat = (price: string, typed: 0 | 1): SentGarment => ({ product_id: S, price, typed })
  const { id } = await shop.call(
    '/clothes/order',
    sent([coat('100', 0), coat('50', 0), coat('85', 0), coat('70', 1)], { users_id, payment: 0 }),
  )
  const { products } = await detail(id)
  const prices = async (use_card: 0 | 1) =>
    (await shop.call('/clothes/preview', sent(products, { id, use_card }))).products.map(({ price }) => price)
  expect([await prices(0), await prices(1)]).toEqual([
    ['85.00', '85.00', '85.00', '70.00'],
    ['100.00', '50.00', '85.00', '70.00'],
  ])
  await buyCard()
  expect(await prices(1)).toEqual(['100.00', '50.00', '50.00', '70.00'])
  // Paid, they show what the cards took; after a refund what is due without them.
  await shop.call('/clothes/payment', sent(products, { id, payment: 1, payment_method: cash('70.00') }))
  const shown = async () => (await detail(id)).products.map(({ price }) => price)
  expect(await shown()).toEqual(['100.00', '50.00', '50.00', '70.00'])
  const [record] = await db.select({ id: records.id }).from(records).orderBy(desc(records.id)).limit(1)
  await shop.call('/log/refund', record!)
  expect(await shown()).toEqual(['85.00', '85.00', '85.00', '70.00'])
  expect(await shop.inside(({ tx }) => audit(tx))).toEqual([])
})

test("a member's balance pays once he has typed his password, at pick-up too", async () => {
  const users_id = await member('P')
  await shop.inside(shop => moveMember(shop, { users_id, field: 'money', value: 500, type_name: '充值' }))
  await shop.call('/users/password', { users_id, password: '135790', password_open: 2 })
  const coat: SentGarment = { product_id: S, price: '100.00' }
  const { id } = await shop.call('/clothes/order', sent([coat], { users_id, payment: 0 }))
  const { products } = await detail(id)
  const quote = await shop.call('/clothes/preview', sent(products, { id }))
  expect(quote).toMatchObject({ real_collect: '0.00', user: { id: users_id, password_open: 2 } })
  const bills = [
    ['/clothes/order', sent([coat], { users_id, payment: 1, due: '0.00' })],
    ['/clothes/payment', sent(products, { id, payment: 1, due: '0.00' })],
  ] as const
  for (const [path, bill] of bills) {
    expect((await shop.reply(path, bill)).data).toMatchObject({ reason: 'password' })
    await shop.call('/users/checkPassword', { users_id, password: '135790' })
    expect((await shop.reply(path, bill)).code).toBe(0)
  }
  // What comes on top of the washing has become dearer since he saw the bill.
  const dearer = { ...coat, addons: [{ ...express!, price: '4.00' }] }
  expect((await shop.reply('/clothes/order', sent([dearer], { users_id, payment: 1, due: '0.00' }))).data).toMatchObject({
    reason: 'changed',
  })
  // Whoever pays in cash is asked for none.
  const cashBill = sent([coat], { users_id, use_card: 0, payment: 1, payment_method: cash('100.00') })
  expect((await shop.reply('/clothes/order', cashBill)).code).toBe(0)
})

test('eight phones take in clothes of one member at the same moment', async () => {
  const users_id = await member('W')
  const coat: SentGarment = { product_id: S, price: '90.00', typed: 1 }
  const order = sent([coat], { users_id, payment: 1, payment_method: cash('90.00') })
  const replies = await Promise.all(Array.from({ length: 8 }, () => shop.reply('/clothes/order', order)))
  expect(replies.map(({ code }) => code)).toEqual(Array(8).fill(0))
})

test('clothes that are paid later keep their price, and the member his coupon until then', async () => {
  const users_id = await member('X')
  const [template] = await db.insert(coupon).values({ store_id: shop.store, type: 2, name: 'S礼品券', validity: 9 }).returning()
  await db.insert(coupon_product).values({ coupon_id: template!.id, product_id: S })
  await shop.inside(shop => giveCoupons(shop, users_id, [{ id: template!.id, number: 1 }], 'test', 1))
  // The phone posts back what it shows: the first coat is free by the coupon.
  const coat = (price: string, typed: 0 | 1 = 0): SentGarment => ({ product_id: S, price, typed })
  // A typed price does so, too: it stays as it is, lest the coupon lowers the bill without being spent.
  const typed = await shop.call('/clothes/preview', sent([coat('70', 1)], { users_id }))
  expect(typed).toMatchObject({ real_collect: '0.00', products: [{ price: '70.00', use_coupon_name: 'S礼品券' }] })
  const { id } = await shop.call('/clothes/order', sent([coat('0.00'), coat('70', 1)], { users_id, payment: 0 }))
  const { products } = await detail(id)
  expect(products.map(({ price }) => price)).toEqual(['100.00', '70.00'])
  // What was good when the clothes came still is.
  await db.update(users_coupon).set({ expire_time: new Date() }).where(eq(users_coupon.users_id, users_id))

  const shown = products.map(({ id }) => ({ id, ...coat('0.00') }))
  const quoted = await shop.call('/clothes/preview', sent(shown, { id, users_id }))
  expect(quoted).toMatchObject({ real_collect: '70.00', products: [{ price: '0.00', use_coupon_name: 'S礼品券' }, { price: '70.00' }] })
  // What was refused in the last quote is left out of the bill.
  await offer('50', '5')
  const bill = { id, users_id, secend: 1, payment: 1, due: '70.00', payment_method: cash('70.00') }
  expect((await shop.reply('/clothes/payment', sent(shown, bill))).code).toBe(0)
  expect(await shop.inside(({ tx }) => audit(tx))).toEqual([])
})

test('what labels cost is lowered by the grade like the washing itself', async () => {
  const garment: SentGarment = { product_id: H, labels: [label], price: '27.00', typed: 0 }
  expect(await shop.call('/clothes/preview', sent([garment], { users_id: await member('Z', { level_id: level }) }))).toMatchObject({
    real_collect: '24.30',
    products: [{ price: '24.30', old_price: '27.00' }],
  })
})

test('words and racks are corrected by everybody, added by right, and belong to one store', async () => {
  const operator = await shop.operator('deductCard')
  const word = { name: '优衣库', type: 1 as const }
  expect((await operator.reply('/clothes/param/form', word)).msg).toBe('您无此权限')
  await shop.call('/clothes/param/form', word)
  const [brand] = await operator.call('/clothes/param/list', { type: 1 })
  await operator.call('/clothes/param/form', { ...brand, name: '海澜之家' })
  expect(await shop.call('/clothes/param/list', {})).toMatchObject([{ name: '海澜之家', type_name: '品牌' }])
  const stranger = await shop.stranger()
  expect([await stranger.call('/clothes/param/list', {}), await stranger.call('/clothes/stand/list', {})]).toEqual([[], []])
  expect((await stranger.reply('/clothes/stand/delete', { id: rackId })).code).toBe(-1)
  const [washing] = await db.insert(product).values({ store_id: stranger.store, uuid: 'washing', type: 2, name: '干洗' }).returning()
  const coat = { product_id: washing!.id, price: '9.00', stand_number: numbers[1]!.id }
  expect((await stranger.reply('/clothes/order', sent([coat], { payment: 0 }))).msg).toBe('数据不存在')
  expect((await shop.reply('/clothes/stand/form', { ...rack, start: 5 })).msg).toBe('终止挂衣号不能小于起始挂衣号')
  const { code, data } = await shop.reply('/clothes/order', sent([{ product_id: S, price: '1' }], { users_id: X, payment: 1 }))
  expect(code).toBe(0)
  expect((await stranger.reply('/clothes/detail', { id: data.id })).msg).toBe('数据不存在')
})

test('the racks that are meant for an item come first', async () => {
  await shop.call('/clothes/stand/standClassForm', { name: '工服筐' })
  const baskets = (await shop.call('/clothes/stand/standClassList')).at(-1)!
  await shop.call('/clothes/stand/form', { class_id: baskets.id, name: 'B区', start: 1, end: 2 })
  const [overalls] = await db.insert(product_class).values({ store_id: shop.store, type: 2, name: '工服' }).returning()
  await db.update(product).set({ class_id: overalls!.id }).where(eq(product.id, S))
  await shop.call('/clothes/stand/clothesStandForm', { product_class_id: overalls!.id, stand_class_id: baskets.id })
  const first = async (product_id: number) => (await shop.call('/clothes/stand/list', { product_id }))[0]!.name
  expect([await first(S), await first(T)]).toEqual(['B区', 'A区'])
})
