import type { Right } from '@velmora/contract/rights'
import { day } from '@velmora/contract/time'
import type { Id } from '@velmora/contract/wire'
import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { card_types } from '../../cards/schema'
import { moveMember } from '../../members/ledger'
import { sandbox_message } from '../../platform/outside/schema'
import { saveSetting } from '../../platform/settings'
import { record_pay, records } from '../schema'
import { exampleShop } from '../testing'

const { shop, db, T, G, A, level, member } = await exampleShop()
const list = (...rows: object[]) => JSON.stringify(rows)
const pays = (...parts: [method: number, money: number][]) => JSON.stringify(parts.map(([id, money]) => ({ id, money })))
const walkIn = '/users/record/consume/fast'
const aT = list({ id: T, number: 1 })

const withMoney = async (value: number, extra = {}) => {
  const users_id = await member('X', extra)
  await shop.inside(shop => moveMember(shop, { users_id, field: 'money', value, type_name: '充值' }))
  return users_id
}
const booked = async () => (await db.select().from(records)).length

/** Nothing of a refused bill is written. */
async function refused(asked: () => Promise<{ code: number; msg: string }>, msg: string) {
  const before = await booked()
  expect(await asked()).toMatchObject({ code: -1, msg })
  expect(await booked()).toBe(before)
}

test.each([
  ['less than the amount due', { payment_method: pays([4, 79]) }, '当前支付金额小于应收金额'],
  ['more than that', { payment_method: pays([4, 80], [1, 5]) }, '当前支付金额错误请重新核对'],
  ['the same method twice', { payment_method: pays([4, 40], [4, 40]) }, '当前支付金额错误请重新核对'],
  ['arrears above it', { payment_method: pays([5, 81]) }, '请重新输入小于等于欠款金额'],
  ['a code that nobody scanned', { payment_method: pays([10, 80]) }, '支付失败，请重新尝试'],
  ['another amount than the screen showed', { payment_method: pays([4, 80]), due: '75.00' }, '账单已变动，请重新结算'],
  ['a method that does not exist', { payment_method: pays([9, 80]) }, '请输入正确的数值'],
  ['a negative amount', { payment_method: pays([4, -80]) }, '请输入正确的数值'],
  ['an item of somebody else', { products: list({ id: 999_999, number: 1 }) }, '数据不存在'],
  ['an employee of somebody else', { staff_arr: list({ product_id: T, staff_id: 999_999 }) }, '数据不存在'],
  ['nothing', { products: '[]' }, '请输入消费金额'],
])('a walk-in sale of T for 80.00 is refused with %s', async (_, sent, msg) => {
  await refused(() => shop.reply(walkIn, { products: aT, ...sent }), msg)
})

test('more coupons than anybody means are refused before they are counted out', async () => {
  const { id } = await shop.call('/coupon/post', { type: 1, full: '100', reduce: '1', validity: 30 } as never)
  const topUp = { type: 3, users_id: A, money: '1', send_money: '0', real_collect: '1', payment_method: pays([4, 1]) }
  const asked = () => shop.reply('/users/card/post1', { ...topUp, coupons: list({ id, number: 99_999 }) } as never)
  await refused(asked, '一次最多赠送1000张优惠券')
})

test('a method and staff are asked for where the store wants them', async () => {
  await shop.inside(async shop => {
    await saveSetting(shop, 'payment_commission', { payment_method_open: 1 })
    await saveSetting(shop, 'commission_set', { staff_switch: 1 })
  })
  await refused(() => shop.reply(walkIn, { products: aT }), '请选择员工')
  const staff_arr = list({ product_id: T, staff_id: A })
  await refused(() => shop.reply(walkIn, { products: aT, staff_arr }), '请选择支付方式')
  expect((await shop.reply(walkIn, { products: aT, staff_arr, payment_method: pays([5, 80]) })).code).toBe(0)
  await shop.inside(async shop => {
    await saveSetting(shop, 'payment_commission', { payment_method_open: 0 })
    await saveSetting(shop, 'commission_set', { staff_switch: 0 })
  })
})

test('operators do only what they may', async () => {
  const yesterday = new Date(Date.now() - day).toISOString().slice(0, 19)
  const topUp = { users_id: await member('X'), type: 3, money: 5, real_collect: 5 }
  const cases: [Right[], string, object, string][] = [
    [['addCard'], walkIn, { products: aT }, '您无此权限'],
    [['consume'], walkIn, { products: aT, discount: 1 }, '您无此权限'],
    [['consume'], walkIn, { products: list({ id: T, number: 1, price: '1.00', typed: 1 }) }, '您无此权限'],
    [['consume'], walkIn, { products: aT, created_at: yesterday }, '暂无权限'],
    [['addCount'], '/users/card/post1', topUp, '您无此权限'],
    [['addMoney'], '/users/card/post1', { ...topUp, real_collect: 4 }, '您无此权限'],
    [['addMoney'], '/users/card/post1', { ...topUp, send_money: 1 }, '您无此权限'],
    [['addMoney'], '/users/card/post1', { ...topUp, level_id: level }, '您无此权限'],
    [['addCount'], '/users/card/post1', { users_id: await member('X'), type: 2, money: 79, real_collect: 79, product: aT }, '您无此权限'],
    [['addMoney'], '/users/card/post1', { ...topUp, additional: JSON.stringify({ product: [{ id: T, number: 1 }] }) }, '您无此权限'],
    [['addMoney'], '/users/card/post1', { ...topUp, coupons: list({ id: 1, number: 1 }) }, '您无此权限'],
  ]
  for (const [rights, path, sent, msg] of cases) {
    const operator = await shop.operator(...rights)
    await refused(() => operator.reply(path as typeof walkIn, sent), msg)
  }
})

test.each([
  // it is now     the bill says         without the right to change times
  ['15:00', '2024-03-05 09:00', ''],
  ['08:00', '2024-03-04 21:00', '暂无权限'],
  ['00:10', '2024-03-04 23:50', ''],
  ['23:50', '2024-03-06 00:05', ''],
  ['01:00', '2024-03-04 23:50', '暂无权限'],
])('at %s a bill of %s: %j', async (now, created_at, msg) => {
  const clerk = await shop.operator('consume')
  shop.setTime(`2024-03-05T${now}:00+08:00`)
  expect((await clerk.reply(walkIn, { products: aT, created_at, payment_method: pays([4, 80]) })).msg).toBe(msg)
  shop.setTime(new Date().toISOString())
})

test('nobody dates a bill on a day to come: in January a December of this year is a slip', async () => {
  shop.setTime('2027-01-02T12:00:00+08:00')
  await refused(() => shop.reply(walkIn, { products: aT, created_at: '2027-12-31 18:00:00' }), '销售日期不能晚于今天')
  expect((await shop.reply(walkIn, { products: aT, created_at: '2026-12-31 18:00:00' })).code).toBe(0)
  shop.setTime(new Date().toISOString())
})

test('a bill is taken back by those who may make out such a bill; a phone number shows in it to those who may see it', async () => {
  const users_id = await withMoney(500, { mobile: '13812345678' })
  const [type] = await db.insert(card_types).values({ store_id: shop.store, type: 7, name: '任选卡', price: '50' }).returning()
  const sale = { users_id, real_collect: 50, payment_method: pays([4, 50]) }
  const cases: [Right[], Right, Promise<{ id: Id }>][] = [
    [['deductCard'], 'consume', shop.call('/users/record/consume/all', { products: aT, users_id, payment_method: pays([4, 80]) })],
    [['consume', 'cash'], 'deductCard', shop.call('/users/record/consume/money', { products: aT, users_id, use_balance: 1 })],
    [['addCard', 'addCount'], 'addMoney', shop.call('/users/card/post1', { ...sale, type: 3, money: 50 })],
    [['addMoney'], 'addCard', shop.call('/users/card/post', { ...sale, card_id: type!.id })],
  ]
  for (const [others, right, bill] of cases) {
    const { id } = await bill
    const clerk = await shop.operator(...others)
    expect(await clerk.reply('/log/refund', { id })).toMatchObject({ code: -1, msg: '您无此权限' })
    expect((await clerk.call('/log/info', { id })).user.mobile).toBe('138****5678')
    expect(await (await shop.operator(right)).reply('/log/refund', { id })).toMatchObject({ code: 0 })
    // Not whoever had made it out is to blame.
    expect(await shop.call('/log/infoPc', { id })).toMatchObject({ admin: { is_admin: '1' }, refunded: { admin: { is_admin: '0' } } })
  }
  const [seen] = (await (await shop.operator('mobile')).call('/log/list', { users_id })).list
  expect(seen!.user.mobile).toBe('13812345678')
})

test("of another store's bills an operator takes back a member's only, the administrator all", async () => {
  const branch = await shop.branch()
  const pay = { products: aT, payment_method: pays([4, 80]) }
  const { id: others } = await branch.call(walkIn, pay)
  const { id: members } = await branch.call('/users/record/consume/all', { ...pay, users_id: await member('X') })
  const clerk = await shop.operator('consume', 'cash')
  expect(await clerk.reply('/log/refund', { id: others })).toMatchObject({ code: -1, msg: '数据不存在' })
  for (const [who, id] of [
    [clerk, members],
    [shop, others],
  ] as const)
    expect(await who.reply('/log/refund', { id })).toMatchObject({ code: 0 })
})

test('another shop neither takes a bill back nor serves its member', async () => {
  const stranger = await shop.stranger()
  const users_id = await member('X')
  const debt = pays([5, 80])
  const { id } = await shop.call('/users/record/consume/all', { users_id, products: aT, payment_method: debt })
  for (const path of ['/log/infoPc', '/log/refund'] as const) expect((await stranger.reply(path, { id })).msg).toBe('数据不存在')
  expect((await stranger.reply('/users/repayment', { users_id, money: '80', payment_method: pays([4, 80]) })).msg).toBe('数据不存在')
})

const byBalance = (users_id: Id, extra = {}) => shop.reply('/users/record/consume/money', { users_id, products: aT, ...extra })

test("a member's cards ask for his password, which opens them for one bill in one sign-in", async () => {
  const locked = await withMoney(500)
  const passwordWanted = '请先验证扣卡密码'
  await shop.call('/users/password', { users_id: locked, password: '135790', password_open: 2 })
  const type = (password: string, who: Pick<typeof shop, 'reply'> = shop) =>
    who.reply('/users/checkPassword', { users_id: locked, password })
  await refused(() => byBalance(locked), passwordWanted)
  expect((await type('000000')).msg).toBe('密码错误')
  await refused(() => byBalance(locked), passwordWanted)
  expect((await type('135790')).code).toBe(0)
  const colleague = await shop.operator('deductCard')
  await refused(() => colleague.reply('/users/record/consume/money', { users_id: locked, products: aT }), passwordWanted)
  // A refused bill is tried again without it.
  await refused(() => byBalance(locked, { due: '1.00' }), '账单已变动，请重新结算')
  const atOnce = await Promise.all([1, 2, 3].map(() => byBalance(locked)))
  expect(atOnce.map(({ code, msg }) => [code, msg]).sort()).toEqual([
    [-1, passwordWanted],
    [-1, passwordWanted],
    [0, ''],
  ])
  const counts = { users_id: locked, type: 2, money: 80, real_collect: 80, product: aT, use_balance: 1 }
  await refused(() => shop.reply('/users/card/post1', counts), passwordWanted)
  await type('135790')
  expect((await shop.reply('/users/card/post1', counts)).code).toBe(0)
  await refused(() => byBalance(locked), passwordWanted)
  const lesson = { users: list({ id: locked, name: 'X' }), products: list({ product_id: T, number: 1 }) }
  expect((await shop.reply('/MultiConsume/timesCard', lesson)).code).toBe(0)

  for (let guess = 0; guess < 5; guess++) await type('000000')
  expect((await type('135790')).msg).toBe('操作过于频繁，请稍后再试')
  expect((await type('135790', colleague)).code).toBe(0)
})

test("a member's cards pay only while they are good", async () => {
  const expired = await withMoney(100, { valid_date: new Date(0) })
  await refused(() => byBalance(expired), '卡项已过期')
  const [type] = await db.insert(card_types).values({ store_id: shop.store, type: 4, name: '八折卡', price: '5', usable: '5' }).returning()
  await shop.call('/users/card/post', { users_id: expired, card_id: type!.id, real_collect: 5 })
  const [discountCard] = (await shop.call('/users/card', { users_id: expired })).list.filter(({ card_type }) => card_type === 4)
  await refused(() => byBalance(expired, { users_card_id: discountCard!.id, use_balance: 1 }), '卡项已过期')
  const rich = await withMoney(500)
  const shown = { products: list({ id: T, number: 1, price: '70.00', typed: 0 }), due: '0.00' }
  await refused(() => byBalance(rich, shown), '账单已变动，请重新结算')
  const poor = await withMoney(10)
  await refused(
    () => shop.reply('/users/card/post1', { users_id: poor, type: 2, money: 80, real_collect: 80, product: aT, use_balance: 1 }),
    '余额不足',
  )
  await refused(
    () => shop.reply('/users/card/post1', { users_id: poor, type: 3, money: 5, real_collect: 5, use_balance: 1 }),
    '此卡项不支持余额支付',
  )
})

test.each([
  ['held', false],
  ['thrown away meanwhile', true],
])('two phones that settle one bill, %s, make one record', async (_, thrownAway) => {
  const { id: stash_id } = await shop.call('/stash/create', { type: 1, products: list({ product_id: T, number: 1, staffs: [] }) })
  if (thrownAway) await shop.call('/stash/delete', { id: stash_id })
  const post = { products: aT, stash_id, payment_method: pays([4, 80]) }
  const colleague = await shop.operator('consume')
  const before = await booked()
  const replies = await Promise.all([shop.reply(walkIn, post), colleague.reply(walkIn, post)])
  expect(replies.map(({ msg }) => msg).sort()).toEqual(['', '该订单已结账'])
  expect([await booked(), (await shop.call('/stash/list')).list]).toEqual([before + 1, []])
  // Whoever pays by phone for it once more has his money back.
  const charge_id = await scan(80)
  await refused(() => shop.reply(walkIn, { ...post, payment_method: list({ id: 10, money: 80, charge_id }) }), '该订单已结账')
  expect(await provider(charge_id)).toBe('returned')
})

const scan = async (tradeAmt: number) => (await shop.call('/payment/scanPay', { authCode: '1', tradeAmt })).id
const provider = async (id: Id) => {
  await shop.followPayments()
  return shop.service.outside.payment.status(id)
}

test('a lost reply is answered again; what was collected for another try goes back at once', async () => {
  const key = { 'request-key': 'bill 1' }
  const replay = { products: aT, payment_method: pays([4, 80]) }
  const before = await booked()
  const first = await shop.reply(walkIn, replay, key)
  expect(await shop.reply(walkIn, replay, key)).toEqual(first)
  const charge_id = await scan(80)
  const again = { products: aT, payment_method: list({ id: 10, money: 80, charge_id }) }
  const colleague = await shop.operator('consume')
  await colleague.call(walkIn, replay, key)
  expect((await colleague.reply(walkIn, again, key)).msg).toContain('已经保存成功')
  expect(await provider(charge_id)).toBe('paid')
  expect((await shop.reply(walkIn, again, key)).msg).toContain('已经保存成功')
  expect([await provider(charge_id), await booked()]).toEqual(['returned', before + 2])
})

test('what a customer paid by phone is paid to the cent', async () => {
  const charge_id = await scan(79.99)
  await refused(
    () => shop.reply(walkIn, { products: aT, payment_method: list({ id: 10, money: '79.99', charge_id }) }),
    '当前支付金额小于应收金额',
  )
  expect(await provider(charge_id)).toBe('returned')
})

test('who has paid by phone for an amount that changed gets his money back; a refund returns it too', async () => {
  const early = await scan(80)
  const changed = {
    products: list({ id: G, number: 1, price: '80.00', typed: 0 }, { id: T, number: 2 }),
    payment_method: pays([10, 80]),
    due: '80.00',
  }
  expect(await shop.reply(walkIn, changed)).toEqual({
    code: -1,
    msg: '账单已变动，请重新结算',
    data: { reason: 'changed', prices: ['150.00', '80.00'] },
  })
  expect(await provider(early)).toBe('returned')

  await shop.call('/setJPushId', { jpush_id: 'office' })
  const charge = await scan(80)
  const { id } = await shop.call(walkIn, { products: aT, payment_method: pays([10, 80]), due: '80.00' })
  expect(await db.select().from(record_pay).where(eq(record_pay.record_id, id))).toMatchObject([{ charge_id: charge }])
  expect(await provider(charge)).toBe('paid')
  const message = { event: 'scanPay', data: { id, record_type: 5, type: 'amount', amount: '80.00' } }
  await expect.poll(() => db.select().from(sandbox_message)).toMatchObject([{ to: 'office', text: '收款到账 80.00 元', extras: message }])
  await shop.call('/log/refund', { id })
  expect(await provider(charge)).toBe('returned')
})
