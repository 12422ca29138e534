import type { CarCheckoutQuote } from '@velmora/contract/cars/checkout'
import { CardKind, CouponType } from '@velmora/contract/codes'
import { jsonText, type Id } from '@velmora/contract/wire'
import { eq } from 'drizzle-orm'
import { afterEach, expect, test } from 'vitest'
import { product } from '../items/schema'
import { coupon, coupon_product } from '../marketing/schema'
import { giveCoupons } from '../members/coupons'
import { moveMember, sharedCard } from '../members/ledger'
import { users, users_coupon } from '../members/schema'
import { sendMessages } from '../messaging/outgoing'
import { audit } from '../sales/settle/audit'
import { exampleShop } from '../sales/testing'
import { saveCommissionSettings } from '../staff/settings'

const { shop, db, S, G, X, A, B, member } = await exampleShop()
afterEach(async () => expect(await db.transaction(audit)).toEqual([]))

const unit = (id: Id, ...staffs: Id[]) => ({ id, number: 1, staffs: staffs.map(id => ({ id, is_zd: 0 as const })) })
const products = jsonText([unit(S, A), unit(G)])
const custom = jsonText([{ name: '补漆', price: '60' }, { name: '', price: '' }, { name: '', price: '40' }]) // oxfmt-ignore
const receive = (extra = {}) =>
  shop.call('/car/create', { id: '', user_id: X, car_number: '浙A12345', mileage: '8000', products, custom, ...extra })
const details = (id: Id) => shop.call('/car/detail', { id })

/** As the phone sends back what it was shown. */
const settled = ({ products, money }: CarCheckoutQuote) => ({
  products: jsonText(
    products.map(({ id, product_id, price, typed, use_card, use_coupon_id, staffs }) => ({
      id,
      product_id,
      typed,
      use_coupon_id,
      use_card_id: use_card?.id ?? '',
      users_product: { product_price: price },
      staff_arr: staffs.map(({ staff_id, is_zd, money, typed }) => ({ staff_id, is_zd, money, typed })),
    })),
  ),
  money: jsonText({
    staffs: money.staffs.map(({ staff_id, money }) => ({ staff_id, money })),
    use_card_id: money.use_card?.id ?? '',
    old_price: money.old_price || '0.00',
  }),
})
const cash = (money: string) => JSON.stringify([{ id: 4, money }])

test('reception and workshop change the same order, and nobody overwrites the other', async () => {
  const { id, revision } = await receive({ staffs: jsonText([{ id: B, is_zd: 1 }]), images: jsonText(['/a.png']) })
  const order = await details(id)
  expect(order).toMatchObject({
    status: 0,
    car_number: '浙A12345',
    mileage: '8000',
    images: ['/a.png'],
    staffs: [{ is_zd: 1, staff: { name: 'B' } }],
    products: [{ id: 1, product: { name: 'S', is_delete: 0 }, staffs: [{ staff: { name: 'A' } }] }, { product: { name: 'G' } }],
  })
  expect(JSON.parse(order.custom)).toEqual([{ name: '补漆', price: '60.00' }, { name: '未填写项目名称', price: '40.00' }]) // oxfmt-ignore

  await shop.call('/car/create', { id, revision, remark: '异响' })
  const late = await shop.reply('/car/create', { id, revision, products: jsonText([]) })
  expect(late).toMatchObject({ code: -1, data: { reason: 'edited' } })
  expect(await details(id)).toMatchObject({ remark: '异响', products: [{}, {}], mileage: '8000' })
  const stranger = await shop.stranger()
  for (const path of ['/car/detail', '/car/complete', '/car/delete'] as const)
    expect((await stranger.reply(path, { id })).msg).toBe('该订单已删除')
  expect((await stranger.reply('/car/create', { id: '', user_id: X, car_number: '浙A12345', custom })).msg).toBe('数据不存在')
  expect((await (await shop.operator('consume')).reply('/car/detail', { id })).msg).toBe('您无此权限')

  expect((await shop.call('/car/index', { q: 'a123', status: 0 })).list).toMatchObject([{ id, user: { name: 'X' } }])
  expect((await shop.call('/car/index', { status: 1 })).total).toBe(0)
  expect((await shop.call('/car/index', { date_type: 'yesterday' })).total).toBe(0)
})

test('a company finds the orders of one car by its plate, typed or changed, and is found by it', async () => {
  const { users_id: company } = await shop.call('/users/post', {
    id: '',
    name: '飞达快递',
    car_number: '沪A00001',
    car_numbers: '沪A00002',
  })
  for (const car_number of ['沪A00001', '沪A00002', '沪A00003'])
    await shop.call('/car/complete', { id: (await shop.call('/car/create', { user_id: company, car_number })).id })
  const [car] = await shop.call('/users/cars', { user_id: company })
  await shop.call('/users/cars/form', { ...car!, user_id: company, license: '沪B00001', images: jsonText([]), field: jsonText([]) })

  const found = async (q: string) => (await shop.call('/car/index', { q })).list.map(({ car_number }) => car_number)
  expect(await Promise.all(['a00002', 'B0000', 'A00001', '飞达'].map(found))).toEqual([
    ['沪A00002'],
    ['沪B00001'],
    [],
    ['沪A00003', '沪A00002', '沪B00001'],
  ])
  expect((await shop.call('/users', { name: '沪A00003' })).list).toMatchObject([{ id: company }])

  // Sold while it was here.
  const { id } = await shop.call('/car/create', { user_id: company, car_number: '沪A00003' })
  await shop.call('/users/cars/delete', { id: (await shop.call('/users/cars', { user_id: company })).at(-1)!.id })
  await shop.call('/car/complete', { id })
  expect(await shop.call('/users/cars', { user_id: company })).toMatchObject([{ license: '沪B00001' }, { license: '沪A00002' }])
})

test('what is charged is the stored order, with what was changed at the till; a refund opens it again', async () => {
  const { id } = await receive({ staffs: jsonText([{ id: B, is_zd: 0 }]) })
  const quote = await shop.call('/car/commission', { id })
  expect(quote).toMatchObject({
    total: '350.00',
    real_collect: '350.00',
    money: { price: '100.00', staffs: [{ name: 'B', money: '5.00' }] },
  })
  expect(quote.products.map(({ id, price, staffs }) => [id, price, staffs.length])).toEqual([[1, '100.00', 1], [2, '150.00', 0]]) // oxfmt-ignore

  const pay = { id, ...settled(quote), payment_method: cash('350.00'), due: '350.00' }
  expect((await shop.reply('/car/payment', pay)).msg).toBe('请先完工，再结账')
  await shop.call('/car/complete', { id })
  const [first] = JSON.parse(pay.products) as unknown[]
  expect((await shop.reply('/car/payment', { ...pay, products: jsonText([first]) })).data).toMatchObject({ reason: 'changed' })

  const typed = await shop.call('/car/commission', {
    id,
    secend: 2,
    products: jsonText(
      quote.products.map(({ id, product_id }) => ({ id, product_id: product_id!, ...(id === 1 && { price: '80', typed: 1 as const }) })),
    ),
  })
  expect(typed.real_collect).toBe('330.00')
  const bill = await shop.call('/car/payment', { ...pay, ...settled(typed), payment_method: cash('330.00'), due: '330.00', remark: '好评' })
  expect(await details(id)).toMatchObject({
    status: 2,
    total: '350.00',
    real_collect: '330.00',
    pay_method: { payment_method: '现金' },
    consume_remark: '好评',
    products: [{ pay_price: '80.00', staffs: [{ staff: { name: 'A' }, money: '10.00' }] }, { pay_price: '150.00' }],
    money_staffs: [{ staff: { name: 'B' }, price: '5.00' }],
  })
  // Who has paid it once more from his phone gets that back.
  const { id: charge_id } = await shop.call('/payment/scanPay', { authCode: '1', tradeAmt: 350 })
  await shop.sandbox(`charge/${charge_id}`, { status: 'paid' })
  await shop.call('/payment/status', { id: charge_id })
  const twice = jsonText([{ id: 10 as const, money: '350.00', charge_id }])
  expect((await shop.reply('/car/payment', { ...pay, payment_method: twice })).msg).toBe('该订单已结账')
  await shop.followPayments()
  expect(await shop.service.outside.payment.status(charge_id)).toBe('returned')
  expect((await shop.reply('/car/create', { id, remark: 'x' })).msg).toBe('该订单已结账')
  expect((await shop.reply('/car/delete', { id, unpaid: 1 })).msg).toBe('该订单已结账')
  const record = () => shop.call('/log/infoPc', { id: bill.id })
  expect(await record()).toMatchObject({ car_order_id: id, car_number: '浙A12345', car_order: { mileage: '8000' } })

  await shop.call('/log/refund', { id: bill.id })
  expect(await details(id)).toMatchObject({ status: 1, products: [{ pay_price: '100.00' }, {}] })
  expect((await shop.call('/car/commission', { id })).real_collect).toBe('330.00')
  await shop.call('/car/create', { id, custom: jsonText([{ name: '补漆', price: '100' }]) })
  await shop.call('/car/payment', pay)
  // Each bill still knows what it was for.
  await shop.call('/car/delete', { id })
  expect((await record()).car_order).toMatchObject({ mileage: '8000', custom: expect.stringContaining('未填写项目名称') })
})

test('a card pays what the phone showed that it pays, the part that was written by hand as well', async () => {
  const rich = await member('R')
  await shop.inside(shop => moveMember(shop, { users_id: rich, field: 'money', value: 1000, type_name: '充值' }))
  const { id } = await receive({ user_id: rich })
  await shop.call('/car/complete', { id })
  const quote = await shop.call('/car/commission', { id })
  expect(quote).toMatchObject({
    real_collect: '0.00',
    money: { use_card: { card_type: 2 } },
    products: [{ use_card: { card_type: 2 } }, {}],
  })
  const pay = { id, ...settled(quote), payment_method: '[]', due: '0.00' }
  // The workshop charges more meanwhile: what is due stays 0.
  await shop.call('/car/create', { id, custom: jsonText([{ name: '补漆', price: '300' }]) })
  expect((await shop.reply('/car/payment', pay)).data).toMatchObject({ reason: 'changed' })
  await shop.call('/car/create', { id, custom })
  await shop.call('/car/payment', pay)
  expect(await details(id)).toMatchObject({
    money_use_card_type: 2,
    use_card_money: '100.00',
    money_use_card: { use_money: '650.00' },
    record: { used_card: { yue: { use_money: '350.00', balance: '650.00' } } },
    products: [{ use_card_type: 2, pay_price: '100.00' }, { use_card_type: 2 }],
  })
  expect((await db.select().from(users).where(eq(users.id, rich)))[0]!.money).toBe('650.00')

  const { id: next } = await receive({ user_id: rich })
  await shop.call('/car/complete', { id: next })
  const without = await shop.call('/car/commission', { id: next, use_card: 0 })
  await shop.call('/car/payment', { id: next, ...settled(without), payment_method: cash('350'), due: '350' })
  expect((await db.select().from(users).where(eq(users.id, rich)))[0]!.money).toBe('650.00')
})

test('a price that was typed is final: no coupon lowers it, and it goes with its item alone', async () => {
  const [template] = await db
    .insert(coupon)
    .values({ store_id: shop.store, type: CouponType.gift, name: '礼品券', validity: 9 })
    .returning()
  await db.insert(coupon_product).values({ coupon_id: template!.id, product_id: S })
  const guest = await member('C')
  await shop.inside(shop => giveCoupons(shop, guest, [{ id: template!.id, number: 1 }], 'test', 1))
  const { id } = await receive({ user_id: guest, products: jsonText([unit(S)]), custom: '[]' })
  // What was good when the car came still is.
  await db
    .update(users_coupon)
    .set({ expire_time: new Date(Date.now() + 1) })
    .where(eq(users_coupon.users_id, guest))
  const free = await shop.call('/car/commission', { id })
  expect(free).toMatchObject({ real_collect: '0.00', products: [{ use_coupon_name: '礼品券' }] })
  const typed = await shop.call('/car/commission', {
    id,
    secend: 2,
    products: jsonText([{ id: 1, product_id: S, price: '80.00', typed: 1 }]),
  })
  expect(typed).toMatchObject({ real_collect: '80.00', products: [{ price: '80.00', use_coupon_id: '' }] })
  await shop.call('/car/create', { id, products: jsonText([unit(G)]) })
  const again = await shop.call('/car/commission', {
    id,
    secend: 2,
    products: jsonText([{ id: 1, product_id: S, price: '80.00', typed: 1 }]),
  })
  expect(again.real_collect).toBe('150.00')
})

test('what was typed outlasts added items and a refund, and all else follows the price', async () => {
  await shop.inside(shop => saveCommissionSettings(shop, { royalty_method: 2 }))
  const { id } = await receive({ products: jsonText([unit(G, B), unit(S, A, B)]), custom: '[]' })
  await shop.call('/car/complete', { id })
  const [goods, service] = (await shop.call('/car/commission', { id })).products
  const [a, b] = service!.staffs
  const changed = { price: '80.00', typed: 1 as const, staffs: [{ ...a!, money: '0.00', typed: 1 as const }, b!] }
  const sent = jsonText([{ ...goods!, product_id: G }, { ...service!, product_id: S, ...changed }]) // oxfmt-ignore
  const amounts = ({ products }: CarCheckoutQuote) =>
    products.map(({ price, staffs }) => [price, ...staffs.map(({ money }) => money)].join(' '))
  expect(amounts(await shop.call('/car/commission', { id, secend: 2, products: sent }))).toEqual(['150.00 7.50', '80.00 0.00 4.00'])

  const people = changed.staffs.map(({ staff_id, is_zd, money, typed }) => ({ id: staff_id, is_zd, money, typed }))
  const products = jsonText([unit(G, B), { id: S, price: '80', typed: 1 as const, staffs: people }])
  expect((await (await shop.operator('scanCarLicense')).reply('/car/create', { id, products })).msg).toBe('您无此权限')
  expect((await (await shop.operator('Billing')).reply('/car/create', { id, products })).msg).toBe('您无此权限')
  await shop.call('/car/create', { id, products })
  // The reception knows nothing of it.
  await shop.call('/car/create', { id, products: jsonText([unit(S, A, B), unit(S, A), unit(G, B)]) })
  const quote = await shop.call('/car/commission', { id })
  const agreed = ['80.00 0.00 4.00', '100.00 10.00', '150.00 7.50']
  expect(amounts(quote)).toEqual(agreed)
  const { id: bill } = await shop.call('/car/payment', { id, ...settled(quote), payment_method: cash('330'), due: '330' })
  await shop.call('/log/refund', { id: bill })
  expect(amounts(await shop.call('/car/commission', { id }))).toEqual(agreed)
  await shop.inside(shop => saveCommissionSettings(shop, { royalty_method: 1 }))
})

test('a price that was typed stands in the books, too, where a count pays', async () => {
  const users_id = await member('N')
  await shop.inside(async shop =>
    moveMember(shop, {
      users_id,
      field: 'number',
      card: await sharedCard(shop, users_id, CardKind.count),
      item: S,
      value: 1,
      type_name: '充次',
    }),
  )
  const { id } = await receive({ user_id: users_id, products: jsonText([unit(S)]), custom: '[]' })
  await shop.call('/car/complete', { id })
  const quote = await shop.call('/car/commission', { id, secend: 2, products: jsonText([{ id: 1, product_id: S, price: '80', typed: 1 }]) })
  await shop.call('/car/payment', { id, ...settled(quote), payment_method: '[]', due: '0' })
  expect((await details(id)).products).toMatchObject([{ use_card_type: CardKind.count, pay_price: '80.00' }])
})

test('where a card has been used up at another till, no other pays in its place before that has been seen', async () => {
  const users_id = await member('L')
  await shop.inside(async shop => {
    const card = await sharedCard(shop, users_id, CardKind.count)
    await moveMember(shop, { users_id, field: 'number', card, item: S, value: 1, type_name: '充次' })
    await moveMember(shop, { users_id, field: 'money', value: 1000, type_name: '充值' })
  })
  const tills = []
  for (const _ of [1, 2]) {
    const { id } = await receive({ user_id: users_id, products: jsonText([unit(S)]), custom: '[]' })
    await shop.call('/car/complete', { id })
    tills.push({ id, ...settled(await shop.call('/car/commission', { id })), payment_method: '[]', due: '0' })
  }
  await shop.call('/car/payment', tills[0]!)
  expect((await shop.reply('/car/payment', tills[1]!)).data).toMatchObject({ reason: 'changed' })
  const { id } = tills[1]!
  const again = await shop.call('/car/commission', { id })
  expect(again.products).toMatchObject([{ use_card: { card_type: CardKind.value } }])
  await shop.call('/car/payment', { id, ...settled(again), payment_method: '[]', due: '0' })
})

test('who earns by it: items and what was written by hand need somebody each, and what was typed counts where it may be', async () => {
  const { id } = await receive()
  await shop.call('/car/complete', { id })
  await shop.inside(shop => saveCommissionSettings(shop, { staff_switch: 1 }))
  const quote = await shop.call('/car/commission', { id })
  const pay = { ...settled(quote), id, payment_method: cash('350'), due: '350' }
  expect((await shop.reply('/car/payment', pay)).msg).toBe('请选择员工')
  const money = jsonText({ staffs: [{ staff_id: B, money: '70' }] })
  await (await shop.operator('Billing')).call('/car/payment', { ...pay, money })
  await shop.inside(shop => saveCommissionSettings(shop, { staff_switch: 0 }))
  expect((await details(id)).money_staffs).toMatchObject([{ price: '5.00' }])
})

test('whoever was deleted meanwhile still pays, without his cards', async () => {
  const gone = await member('D')
  await shop.inside(shop => moveMember(shop, { users_id: gone, field: 'money', value: 1000, type_name: '充值' }))
  const { id } = await receive({ user_id: gone })
  await shop.call('/car/complete', { id })
  await db.update(users).set({ deleted_at: new Date() }).where(eq(users.id, gone))
  const quote = await shop.call('/car/commission', { id })
  expect(quote).toMatchObject({ real_collect: '350.00', user: { name: 'D', type: 0 } })
  await shop.call('/car/payment', { id, ...settled(quote), payment_method: cash('350'), due: '350' })
  expect((await shop.reply('/car/commission', { id })).msg).toBe('该订单已结账')
})

test('work costs what it cost when the car came, whatever the store asks for it by now', async () => {
  const { id } = await receive({ custom: '[]' })
  const setPrice = (price: string) => db.update(product).set({ price }).where(eq(product.id, S))
  await setPrice('120.00')
  const shown = [await details(id), await shop.call('/car/commission', { id })].map(({ products }) => products[0]!.price)
  await setPrice('100.00')
  expect(shown).toEqual(['100.00', '100.00'])
})

test('an order with an item that is not sold any more cannot be finished', async () => {
  const [gone] = await db.insert(product).values({ store_id: shop.store, uuid: 'gone', name: '停售', type: 2, price: '10' }).returning()
  const { id } = await receive({ products: jsonText([unit(gone!.id)]) })
  await db.update(product).set({ deleted_at: new Date() }).where(eq(product.id, gone!.id))
  expect((await details(id)).products).toMatchObject([{ product: { name: '停售', is_delete: 1 } }])
  await shop.call('/car/create', { id, remark: '照样保存' })
  expect((await shop.reply('/car/complete', { id })).msg).toBe('该笔订单异常,请删除重新开单')
  expect((await shop.reply('/car/create', { user_id: X, products: jsonText([unit(gone!.id)]) })).msg).toBe('商品已删除，请重新选择')
})

test('the customer reads in his WeChat what was found on his car', async () => {
  const { id } = await receive()
  const issue = { order_id: id, issue: '刹车片过薄', images: jsonText([]) }
  expect((await shop.reply('/car/issue/create', { ...issue, issue: '' })).msg).toBe('请输入文字描述或上传图片')
  expect((await shop.reply('/car/issue/create', issue)).msg).toContain('请电话告知')
  await db.update(users).set({ openid: 'wx1' }).where(eq(users.id, X))
  expect((await shop.reply('/car/issue/create', issue)).msg).toBe('已保存，并微信通知客户')
  await sendMessages.run(shop.service)
  const { list } = await shop.sandbox<{ list: { kind: string; to: string; text: string }[] }>('messages')
  expect(list).toMatchObject([{ kind: 'wechat', to: 'wx1', text: expect.stringContaining('检修浙A12345时发现刹车片过薄') }])
  expect((await shop.call('/car/issue/index', { order_id: id })).list).toHaveLength(2)
  expect((await (await shop.stranger()).reply('/car/issue/index', { order_id: id })).msg).toBe('该订单已删除')
})
