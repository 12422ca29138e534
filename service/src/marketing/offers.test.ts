import { CardSaleKind } from '@velmora/contract/codes'
import { eq } from 'drizzle-orm'
import { afterEach, expect, test } from 'vitest'
import { users } from '../members/schema'
import { addCredit } from '../messaging/credit'
import { sendMessages } from '../messaging/outgoing'
import { audit } from '../sales/settle/audit'
import { exampleShop } from '../sales/testing'

const { shop, db, S, T, member } = await exampleShop()
const seconds = (time: string) => new Date(time).getTime() / 1000

afterEach(async () => expect(await shop.inside(({ tx }) => audit(tx))).toEqual([]))

const period = { start_time: '2026-01-01 08:00:00', end_time: '2026-02-01 20:00:00' }
const offer = { id: '', full: '100', ...period, status: 1, sms_send: 0, use_min: '', product_canot: '' }
const fullMinus = { ...offer, minus: '10' }
const rebate = { ...offer, give: '5' }

test('offers are kept as they were typed, end with their time, and belong to one store', async () => {
  shop.setTime('2026-01-15 12:00')
  const { id } = await shop.call('/full/minus/post', { ...fullMinus, use_min: '2', product_canot: '7,8' })
  await shop.call('/full/minus/post', { ...fullMinus, status: 2 })
  const saved = { id, full: '100.00', minus: '10.00', status: 1, use_min: '2', product_canot: '7,8' }
  const times = { start_time: seconds(period.start_time), end_time: seconds(period.end_time) }
  expect(await shop.call('/full/minus/all')).toMatchObject({ total: 2, list: [{ status: 2 }, { ...saved, ...times }] })
  shop.setTime('2026-02-01 20:00')
  expect((await shop.call('/full/minus/info', { id })).info).toMatchObject({ status: 3 })
  await shop.call('/full/minus/post', { ...fullMinus, id, end_time: '2026-03-01 20:00:00' })
  expect((await shop.call('/full/minus/info', { id })).info).toMatchObject({ status: 1, minus: '10.00' })

  const stranger = await shop.stranger()
  const [reader, rebates] = [await shop.operator('cash'), await shop.operator('consumeReturn')]
  const refusals = [
    [await stranger.reply('/full/minus/info', { id }), '数据不存在'],
    [await stranger.reply('/full/minus/post', { ...fullMinus, id }), '数据不存在'],
    [await stranger.reply('/full/minus/del', { id }), '数据不存在'],
    [await reader.reply('/consume'), '您无此权限'],
    [await rebates.reply('/full/minus/post', fullMinus), '您无此权限'],
    [await reader.reply('/bully/set', { content: '' }), '您无此权限'],
  ] as const
  expect(refusals.map(([{ msg }]) => msg)).toEqual(refusals.map(([, msg]) => msg))
  await shop.call('/full/minus/del', { id })
  expect((await shop.call('/full/minus/all')).total).toBe(1)
})

// oxfmt-ignore
test.each([
  ['/full/minus/post', { full: '' },                     '请输入金额'],
  ['/full/minus/post', { full: '0', minus: '0' },        '消费满的金额必须大于0'],
  ['/full/minus/post', { minus: '100.01' },              '立即减的金额不能大于消费满的金额'],
  ['/full/minus/post', { start_time: '' },               '请选择开始时间'],
  ['/full/minus/post', { end_time: period.start_time },  '结束时间不可小于开始时间'],
  ['/consume/post',    { full: '0' },                    '消费满的金额必须大于0'],
  ['/consume/post',    { give: '' },                     '请输入返利比例'],
  ['/consume/post',    { give: '100.5' },                '返利比例不能大于100'],
  ['/consume/post',    { give: '-1' },                   '请输入正确的数值'],
] as const)('%s refuses %j', async (path, sent, text) => {
  expect((await shop.reply(path, { ...fullMinus, ...rebate, ...sent })).msg).toBe(text)
})

test('members hear of an offer that holds by one SMS each, where the store can pay for them', async () => {
  shop.setTime('2026-01-15 12:00')
  await member('有手机', { mobile: '13700000001' })
  const post = async (extra: object = {}) => (await shop.reply('/consume/post', { ...rebate, sms_send: 1, ...extra })).msg
  expect(await post()).toBe('设置成功，短信余量不足，未发送短信')
  await shop.inside(shop => addCredit(shop, 5, '充值'))
  expect([await post({ status: 2 }), await post()]).toEqual(['设置成功', '设置成功'])
  await sendMessages.run(shop.service)
  const { list } = await shop.sandbox<{ list: { to: string; text: string }[] }>('messages')
  expect(list).toMatchObject([
    { to: '13700000001', text: expect.stringContaining('消费满100元返5%奖励金，自1月1日8:00至2月1日20:00有效。拒收请回复R') },
  ])
})

test('of what a member consumes, the best rebate that he reaches comes back as reward money, unless the bill is taken back', async () => {
  shop.setTime('2026-05-15 12:00')
  const now = { start_time: '2026-05-01 00:00:00', end_time: '2026-06-01 00:00:00' }
  await shop.call('/consume/post', { ...rebate, ...now, full: '100', give: '5' })
  await shop.call('/consume/post', { ...rebate, ...now, full: '180', give: '7.5' })
  await shop.call('/consume/post', { ...rebate, ...now, full: '10', give: '50', status: 2 })
  await shop.call('/consume/post', { ...rebate, full: '10', give: '60' })
  await (await shop.branch()).call('/consume/post', { ...rebate, ...now, full: '10', give: '70' })

  const users_id = await member('林')
  const rewards = async () => (await db.select({ held: users.money_reward }).from(users).where(eq(users.id, users_id)))[0]!.held
  const buy = async (...ids: number[]) =>
    (await shop.call('/users/record/consume/all', { users_id, products: JSON.stringify(ids.map(id => ({ id, number: 1 }))) })).id
  await buy(T)
  await shop.call('/users/card/post1', { users_id, type: CardSaleKind.storedValue, money: '500', real_collect: '500' })
  expect(await rewards()).toBe('0.00')
  await buy(S)
  expect(await rewards()).toBe('5.00')
  const sale = await buy(S, T)
  expect(await rewards()).toBe('18.50')
  expect((await shop.call('/log/infoPc', { id: sale })).send_money_reward).toEqual({ value: '13.50' })
  // Whoever has spent it keeps it: the store is told before it pays back.
  const lost = async () => (await shop.call('/log/infoPc', { id: sale })).lost_reward
  expect(await lost()).toBe('0.00')
  await shop.call('/users/adjust', { users_id, field: 'money_reward', reduce: '10.00' })
  expect([await lost(), (await shop.call('/log/info', { id: sale })).lost_reward]).toEqual(['5.00', '5.00'])
  await shop.call('/users/adjust', { users_id, field: 'money_reward', add: '10.00' })
  await shop.call('/log/refund', { id: sale })
  expect([await rewards(), await lost()]).toEqual(['5.00', '0.00'])
})

test('the link to a short video can be taken away again', async () => {
  const link = async () => (await shop.call('/bully/get')).content
  expect(await link()).toBe('')
  await shop.call('/bully/set', { content: 'https://v.example/1' })
  expect(await link()).toBe('https://v.example/1')
  await shop.call('/bully/set', { content: '' })
  expect(await link()).toBe('')
})
