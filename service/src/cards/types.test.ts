import { expect, test } from 'vitest'
import { coupon } from '../marketing/schema'
import { exampleShop } from '../sales/testing'

const { shop, db, S, T, H, level, A, member } = await exampleShop()
const rows = (...list: object[]) => JSON.stringify(list)
const post = (card: object) => shop.call('/card/post', { name: '卡', price: '100', ...card })

test('each kind keeps what it holds, and shows it again', async () => {
  const [voucher] = await db.insert(coupon).values({ store_id: shop.store, type: 1, name: '券', validity: 5 }).returning()
  const jobs = await shop.call('/productSet/jobList')
  expect(jobs[0]).toEqual({ id: expect.any(Number), name: 'A', person_num: 1 })
  const job_set = [{ job_id: jobs[0]!.id, money: '25.00', zd_money: '10.00' }]
  const two = rows({ product_id: S, id: '', number: 3, number_type: 1 }, { product_id: T, id: '', number: '', number_type: 2 })

  // oxfmt-ignore
  const cases: [object, object][] = [
    [{ type: 1, product: rows({ product_id: S, number: '3' }), coupons: rows({ id: voucher!.id, number: 2 }) },
      { info: { type: 1, sort: 100, coupons: [{ coupon: { name: '券' }, number: 2 }] }, product: [{ number: 3, number_type: 1, product: { name: 'S' } }] }],
    [{ type: 7, number: 9, product: rows({ product_id: S, number: 1 }, { product_id: T, number: 1 }) }, { info: { number: 9 }, product: [{}, {}] }],
    [{ type: 2, usable: '120.00', level_id: level, discount: '' }, { info: { usable: '120.00', level: { name: '金卡' } } }],
    [{ type: 4, usable: '100', discount: 85, product_set: rows({ type: 1, product_id: S, price: '60' }, { type: 0, product_id: T, radio: 70 }) },
      { info: { discount: 85, apply_product: 1 }, product_set: [{ type: 1, price: '60.00' }, { type: 0, radio: 70, product: { name: 'T' } }] }],
    [{ type: 3, duration: 3, duration_unit: 2, product: two }, { info: { duration: 3, duration_unit_name: '月' }, product: [{ number: 3 }, { number_type: 2 }] }],
    [{ type: 5, number: 0, number_type: 2, nursing_cycle: 7, compute_mode: 2, job_set: JSON.stringify(job_set), product: rows({ product_id: H }) },
      { info: { number_type: 2, nursing_cycle: 7 }, product: [{ number_type: 2 }], job_set: [{ ...job_set[0], compute_mode: 2 }] }],
    [{ type: 6, level_id: level, duration_type: 2, duration: '30', sort: 0 }, { info: { duration: 30, sort: 0, level: { name: '金卡' } } }],
  ]
  for (const [sent, shown] of cases) expect(await shop.call('/card/info', { id: (await post(sent)).id })).toMatchObject(shown)

  const { list, total } = await shop.call('/card', {})
  expect([total, list[0]!.type, list.find(card => card.type === 1)!.products]).toMatchObject([7, 6, [{ product: { name: 'S' } }]])
  expect((await shop.call('/card', { type: 3, name: '卡' })).total).toBe(1)
})

test('a card that nobody could use is refused, and so is whoever may not make one', async () => {
  const stranger = await shop.stranger()
  // oxfmt-ignore
  const cases: [object, string][] = [
    [{ type: 1 },                                                       '请选择项目'],
    [{ type: 1, product: rows({ product_id: S, number: 0 }) },          '请输入次数'],
    [{ type: 3, duration: 1, product: rows({ product_id: S }) },        '请输入次数'],
    [{ type: 3, product: rows({ product_id: S, number_type: 2 }) },     '请填写正确时长'],
    [{ type: 7, product: rows({ product_id: S, number: 1 }) },          '请输入次数'],
    [{ type: 5, product: rows({ product_id: H }) },                     '请输入服务次数'],
    [{ type: 6 },                                                       '请选择权益等级'],
    [{ type: 6, level_id: level, duration_type: 2 },                    '请填写正确时效'],
    [{ type: 2 },                                                       '请输入可用金额'],
    [{ type: 4, usable: 1, discount: 101 },                             '请填写正确折扣'],
    [{ type: 4, usable: 1, apply_product: '2' },                        '请选择项目'],
    [{ type: 2, usable: 1, name: ' ' },                                 '请输入卡项名称'],
    [{ type: 2, usable: 1, price: '' },                                 '请输入充值金额'],
  ]
  for (const [card, msg] of cases)
    expect(await shop.reply('/card/post', { name: '卡', price: '100', ...card })).toMatchObject({ code: -1, msg })
  expect(await stranger.reply('/card/post', { type: 1, name: '卡', price: 1, product: rows({ product_id: S, number: 1 }) })).toMatchObject({
    msg: '该项目商品已删除',
  })
  expect(await stranger.reply('/card/post', { type: 2, name: '卡', price: 1, usable: 1, level_id: level })).toMatchObject({
    msg: '数据不存在',
  })
  expect(await (await shop.operator('addCard')).reply('/card/post', { type: 2, name: '卡', price: 1, usable: 1 })).toMatchObject({
    msg: '您无此权限',
  })
})

test('a deleted type is sold no more, while the cards that were sold live on; what is built in stays', async () => {
  const users_id = await member('X')
  const { id } = await post({ type: 1, product: rows({ product_id: S, number: 3 }) })
  const sale = { users_id, card_id: id, real_collect: 100 }
  await shop.call('/users/card/post', sale)
  const stranger = await shop.stranger()
  const theirs = await stranger.call('/users/post', { name: 'Y' })
  for (const path of ['/card/del', '/users/card/post'] as const)
    expect((await stranger.reply(path, { ...sale, ...theirs, id })).msg).toBe('该卡项已删除')
  await shop.call('/card/del', { id })
  expect(await shop.reply('/card/info', { id })).toMatchObject({ msg: '该卡项已删除' })
  expect(await shop.reply('/users/card/post', sale)).toMatchObject({ code: -1 })
  expect((await shop.call('/users/card', { users_id })).list).toMatchObject([{ surplus_number: 3 }])
  for (const builtIn of [1, 2]) expect(await shop.reply('/card/del', { id: builtIn })).toMatchObject({ code: -1 })
})

test('a discount for some items leaves the others at their price', async () => {
  const users_id = await member('X')
  const { id: card_id } = await post({ type: 4, usable: 500, discount: 50, apply_product: 2, product: rows({ product_id: S }) })
  await shop.call('/users/card/post', { users_id, card_id, real_collect: 100 })
  const [held] = (await shop.call('/users/card', { users_id })).list
  const products = rows({ id: S, number: 1 }, { id: T, number: 1 })
  await shop.call('/users/record/consume/money', {
    users_id,
    users_card_id: held!.id,
    products,
    staff_arr: rows({ product_id: S, staff_id: A }),
  })
  expect((await shop.call('/users/card', { users_id })).list).toMatchObject([{ use_money: '370.00' }])
})
