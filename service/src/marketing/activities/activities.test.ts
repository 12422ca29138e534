import { MallOrderStatus } from '@velmora/contract/mall/orders'
import { jsonText, type Id } from '@velmora/contract/wire'
import { eq } from 'drizzle-orm'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { product } from '../../items/schema'
import { askRefund, dropUnpaid, returnExpired, returnOrder } from '../../mall/refunds'
import { indexForSearch } from '../../members/profile/list'
import { users } from '../../members/schema'
import { addCredit } from '../../messaging/credit'
import { sendMessages } from '../../messaging/outgoing'
import { inStore } from '../../platform/open-shop'
import type { Shop } from '../../platform/shop'
import { audit } from '../../sales/settle/audit'
import { exampleShop } from '../../sales/testing'
import { buyAtPrice, helpWith, startBargain } from './bargains'
import { endGroups, joinGroup, openGroup } from './groups'
import { buyInSeckill } from './seckill'

const { shop, db, S, G, H, X, Y, member } = await exampleShop()
const minute = (ahead: number) => new Date(Date.now() + ahead * 60_000)
const text = (time: Date) => time.toLocaleString('sv')
const letMinutesPass = (minutes: number) => shop.setTime(minute(minutes).toISOString())
beforeEach(() => letMinutesPass(0))

const outside = <Result>(run: (shop: Shop) => Promise<Result>) => inStore(shop.service, shop.store, 'a customer', run)
const charges = async () => (await shop.sandbox<{ list: { id: string; amount: string; status: string }[] }>('charges')).list
/** How the last payment ended. */
async function paidBack() {
  await shop.followPayments()
  return (await charges())[0]!.status === 'returned'
}
const order = (id: Id) => shop.reply('/users/order/info', { id })
const consignee = { name: '王女士', mobile: '13900000000', address: '滨江路1号' }

afterEach(async () => expect(await db.transaction(audit)).toEqual([]))

const common = { data_id: G, type: 1, price: '150', start_time: text(minute(-60)), end_time: text(minute(60)) }
const seckill = { ...common, price_activity: '90', stock: '3', quota: '', sort: '', base_number: '', freight_id: 0 }
const group = { ...common, price_activity: '100', people_number: '2', quota: '2', prescription: 24, mode: 1, sms_send: '', freight_id: '' }
const bargain = { ...common, price_min: '50', help_max: '40', help_min: '20', display: '1', mode: 2, join_only: 1, help_only: 2 }

test('activities are shown as they were typed, and what makes no sense is refused', async () => {
  const images = jsonText(['/a.png'])
  const { id } = await shop.call('/seckill/post', { ...seckill, images, image_arr: '/b.png,/c.png' })
  expect((await shop.call('/seckill/info', { id })).bargain).toMatchObject({
    id,
    data_id: G,
    data: { name: 'G', price: '150.00', type: 1 },
    price: '150.00',
    price_activity: '90.00',
    stock: 3,
    quota: 0,
    sort: 100,
    images: ['/a.png'],
    image_arr: ['/b.png', '/c.png'],
    freight_id: 0,
    freight: null,
    start_time: new Date(common.start_time).getTime() / 1000,
  })
  await shop.call('/shop/freight/post', { name: '快递', first_money: '8' })
  const freight_id = (await shop.call('/shop/freight')).list.data.at(-1)!.id
  await shop.call('/collage/post', { ...group, freight_id })
  await shop.call('/collage/post', { ...group, data_id: S, freight_id })
  expect((await shop.call('/collage')).list).toMatchObject([{ freight_id: -1 }, { freight_id, freight: { name: '快递' } }])
  await shop.call('/bargain/post', bargain)
  expect(await shop.call('/bargain')).toMatchObject({ total: 1, list: [{ price_min: '50.00', help_max: '40.00', joining: 0 }] })

  const refusals = [
    [await shop.reply('/seckill/post', { ...seckill, data_id: '' }), '请选择项目商品'],
    [await shop.reply('/seckill/post', { ...seckill, price_activity: '-1' }), '请输入正确的数值'],
    [await shop.reply('/seckill/post', { ...seckill, stock: '2.5' }), '请输入正确的数值'],
    [await shop.reply('/seckill/post', { ...seckill, quota: '4' }), '限购数量不能大于活动商品数量'],
    [await shop.reply('/seckill/post', { ...seckill, price_activity: '9999' }), '秒杀价不能大于原价'],
    [await shop.reply('/seckill/post', { ...seckill, end_time: '' }), '请选择结束时间'],
    [await shop.reply('/collage/post', { ...group, end_time: group.start_time }), '结束时间不能小于开始时间'],
    [await shop.reply('/collage/post', { ...group, price_activity: '9999' }), '成团价不能大于原价'],
    [await shop.reply('/collage/post', { ...group, people_number: '1' }), '成团人数不能少于2人'],
    [await shop.reply('/collage/post', { ...group, prescription: '' }), '请选择有效成团时效'],
    [await shop.reply('/collage/post', { ...group, freight_id: 1 }), '数据不存在'],
    [await shop.reply('/bargain/post', { ...bargain, price_min: '150' }), '最低价不能大于等于原价'],
    [await shop.reply('/bargain/post', { ...bargain, help_min: '41' }), '最高一刀不可小于最低一刀'],
    [await (await shop.operator('secondKillEvent')).reply('/bargain/post', bargain), '您无此权限'],
    [await (await shop.stranger()).reply('/seckill/del', { id }), '数据不存在'],
    [await shop.reply('/bargain/del', { id }), '数据不存在'],
  ] as const
  expect(refusals.map(([{ msg }]) => msg)).toEqual(refusals.map(([, msg]) => msg))
  await shop.call('/seckill/del', { id })
  expect((await shop.call('/seckill')).total).toBe(0)
})

test('members hear of an activity by SMS, where the store can pay for them', async () => {
  await member('有手机', { mobile: '13700000001' })
  await db.update(product).set({ attr_name: '大号' }).where(eq(product.id, G))
  const post = async () => (await shop.reply('/seckill/post', { ...seckill, sms_send: 1 })).msg
  expect(await post()).toBe('添加成功，短信余量不足，未发送短信')
  await shop.inside(shop => addCredit(shop, 5, '充值'))
  expect(await post()).toBe('添加成功')
  await sendMessages.run(shop.service)
  const { list } = await shop.sandbox<{ list: { to: string; text: string }[] }>('messages')
  expect(list).toMatchObject([{ to: '13700000001', text: expect.stringContaining('测试店的“G 大号”享秒杀价90元，自1月') }])
})

test('of a seckill nobody gets more than there is, or than one may have', async () => {
  const { id } = await shop.call('/seckill/post', { ...seckill, stock: '3', quota: '2' })
  const buy = (users_id: Id, number = 1) => outside(shop => buyInSeckill(shop, id, { users_id, number, consignee }))
  await expect(buy(X, 3)).rejects.toThrow('每人限购2件')
  const first = await buy(X, 2)
  expect(first.due).toBe('180.00')
  await shop.payLastOrder()
  expect((await order(first.id)).data).toMatchObject({
    type: 3,
    order_status: MallOrderStatus.toShip,
    total_price: '180.00',
    freight_price: '0.00',
    offered_by: { name: '测试', is_admin: 1 },
  })
  await expect(buy(X)).rejects.toThrow('每人限购2件')

  const people = await Promise.all(['A', 'B', 'C', 'D'].map(name => member(name)))
  const tried = await Promise.allSettled(people.map(users_id => buy(users_id)))
  expect(tried.map(({ status }) => status).toSorted()).toEqual(['fulfilled', 'rejected', 'rejected', 'rejected'])

  // Nobody pays for it: somebody else may have it, and whoever pays too late has his money back.
  letMinutesPass(16)
  await dropUnpaid.run(shop.service)
  await shop.payLastOrder()
  expect(await paidBack()).toBe(true)
  await buy(Y)
  await shop.payLastOrder()
  expect((await shop.call('/seckill/join')).list).toMatchObject([{ users: { name: 'Y' } }, { users: { name: 'X' } }])
  await expect(buy(people[0]!)).rejects.toThrow('活动商品已抢完')
  await outside(shop => returnOrder(shop, first.id))
  await buy(people[0]!, 2)
  letMinutesPass(61)
  await expect(buy(Y)).rejects.toThrow('该活动已结束')
})

test('a group has its goods once enough have paid, and its money back if they do not', async () => {
  const { id } = await shop.call('/collage/post', { ...group, data_id: H, price: '25', price_activity: '20', people_number: '3' })
  const open = (users_id: Id) => outside(shop => openGroup(shop, id, { users_id, number: 1 }))
  const join = (group: Id, users_id: Id) => outside(shop => joinGroup(shop, group, { users_id, number: 1 }))
  const groups = async (status: 0 | 1 | 2) => (await shop.call('/store/collagejoin', { status })).list
  const waiting = async () => (await shop.call('/users/order', { type: 2, status: MallOrderStatus.toWriteOff })).total
  const fetch = async (id: Id) =>
    shop.reply('/users/order/check', {
      id,
      code: (await order(id)).data.code,
      status: 1,
      staff_arr: '[]',
      products: jsonText([{ product_id: H, number: 1, staff: [] }]),
    })

  const consumed = async () => (await shop.call('/users/info', { id: X })).user.consume
  const first = await open(X)
  expect(await groups(0)).toEqual([])
  await shop.payLastOrder()
  const [opened] = await groups(0)
  expect(opened).toMatchObject({ users: { name: 'X' }, collage: { data: { name: 'H', price: '25.00' } } })
  expect([(await fetch(first.id)).msg, await waiting()]).toEqual(['该订单尚未成团', 0])
  const { order_no } = (await order(first.id)).data
  await expect(outside(shop => askRefund(shop, order_no))).rejects.toThrow('该订单尚未成团')
  await expect(join(opened!.id, X)).rejects.toThrow('您已参加该团')
  await join(opened!.id, Y)
  await shop.payLastOrder()
  const [last, late] = [await member('最后一位'), await member('晚了一步')]
  const tried = await Promise.allSettled([last, late].map(users_id => join(opened!.id, users_id)))
  expect(tried.map(({ status }) => status).toSorted()).toEqual(['fulfilled', 'rejected'])
  expect((await shop.call('/store/collagejoin/info', { id: opened!.id })).info.logList).toMatchObject([
    { users: { name: 'X' } },
    { users: { name: 'Y' } },
  ])
  // Nobody has points or presents for what he may never get.
  expect(await consumed()).toBe('0.00')
  await shop.payLastOrder()
  expect([await groups(0), (await groups(1)).length, await waiting(), await consumed()]).toEqual([[], 1, 3, '20.00'])
  expect((await fetch(first.id)).code).toBe(0)

  const joining = async () => (await shop.call('/collage/info', { id })).bargain.joining
  expect(await joining()).toBe(0)
  const lonely = await open(Y)
  await shop.payLastOrder()
  expect(await joining()).toBe(1)
  const [second] = await groups(0)
  const unpaid = await join(second!.id, last)
  letMinutesPass(24 * 60 + 1)
  await endGroups.run(shop.service)
  expect([await groups(0), (await groups(2)).length, await waiting()]).toEqual([[], 1, 2])
  expect((await order(lonely.id)).data).toMatchObject({ order_status: MallOrderStatus.done, refund: 2 })
  // He had not paid yet when it ended.
  await shop.payLastOrder()
  expect((await order(unpaid.id)).code).toBe(-1)
  expect(await paidBack()).toBe(true)
  expect((await charges()).filter(({ amount, status }) => amount === '20.00' && status === 'returned')).toHaveLength(2)
})

test('a group has all the days to fetch its goods, however long it took to form', async () => {
  await shop.call('/setting/setTrade', { order_expire_switch: 1, order_expire_days: '1' })
  const { id } = await shop.call('/collage/post', { ...group, prescription: 48 })
  const first = await outside(shop => openGroup(shop, id, { users_id: X, number: 1 }))
  await shop.payLastOrder()
  const [opened] = (await shop.call('/store/collagejoin', { status: 0 })).list
  const fetched = async (hours: number) => {
    letMinutesPass(hours * 60)
    await returnExpired.run(shop.service)
    return (await order(first.id)).data.refund
  }
  const forming = await fetched(40)
  await outside(shop => joinGroup(shop, opened!.id, { users_id: Y, number: 1 }))
  await shop.payLastOrder()
  expect([forming, await fetched(60), await fetched(65)]).toEqual([0, 0, 2])
  await shop.call('/setting/setTrade', { order_expire_switch: 0 })
})

test('friends cut a price down to its lowest, each once', async () => {
  const { id } = await shop.call('/bargain/post', { ...bargain, price_min: '90' })
  await shop.inside(shop => indexForSearch(shop, X))
  const begin = (users_id: Id) => outside(shop => startBargain(shop, id, users_id))
  const mine = await begin(X)
  await expect(begin(X)).rejects.toThrow('您正在砍价')
  const help = (users_id: Id) => outside(shop => helpWith(shop, mine, users_id))
  await expect(help(X)).rejects.toThrow('请邀请好友帮砍')
  const first = Number(await help(Y))
  expect(first).toBeGreaterThanOrEqual(20)
  expect(first).toBeLessThanOrEqual(40)
  await expect(help(Y)).rejects.toThrow('您已帮过该好友')
  const friends = await Promise.all(['E', 'F', 'G'].map(name => member(name)))
  await Promise.allSettled(friends.map(help))
  const [running] = (await shop.call('/store/bargainjoin', { status: 0, search: 'X' })).list
  expect(running).toMatchObject({ users: { name: 'X' }, price: '60.00', bargain: { data: { name: 'G' } } })
  const { logList } = (await shop.call('/store/bargainjoin/info', { id: mine })).info
  expect(logList.reduce((sum, { price }) => sum + Number(price), 0)).toBeCloseTo(60)
  await expect(help(await member('来晚'))).rejects.toThrow('已砍至最低价')
  expect((await shop.call('/bargain/info', { id })).bargain.joining).toBe(1)

  const bought = await outside(shop => buyAtPrice(shop, mine))
  expect(bought.due).toBe('90.00')
  await expect(outside(shop => buyAtPrice(shop, mine))).rejects.toThrow('该砍价已结束')
  await shop.payLastOrder()
  expect((await order(bought.id)).data).toMatchObject({ type: 4, order_status: MallOrderStatus.toWriteOff, pay_price: '90.00' })
  await expect(begin(X)).rejects.toThrow('该商品只可发起一次砍价')

  await begin(Y)
  await shop.call('/bargain/del', { id })
  const found = async (status: 0 | 1 | 3) => (await shop.call('/store/bargainjoin', { status })).total
  expect([await found(0), await found(1), await found(3)]).toEqual([0, 1, 1])
})

test('where only new customers are wanted, nobody else may take part', async () => {
  const { id } = await shop.call('/bargain/post', { ...bargain, mode: 1 })
  const { id: together } = await shop.call('/collage/post', { ...group, mode: 2 })
  const [newcomer, friend] = [await member('新客'), await member('新友')]
  const mine = await outside(shop => startBargain(shop, id, X))
  const open = (users_id: Id) => outside(shop => openGroup(shop, together, { users_id, number: 1 }))
  await expect(outside(shop => helpWith(shop, mine, Y))).rejects.toThrow('仅限新客户帮砍')
  await outside(shop => helpWith(shop, mine, friend))
  await expect(open(X)).rejects.toThrow('仅限新客户参团')
  await open(newcomer)
  await expect(open(newcomer)).rejects.toThrow('仅限新客户参团')
})

test('a poster’s code opens the page on which a tester takes part', async () => {
  const { id } = await shop.call('/seckill/post', seckill)
  const { headers } = await shop.http.inject(`/activity/activity_entrance?type=12&id=${id}&storeId=${shop.store}&uuid=`)
  const place = new URLSearchParams(String(headers.location).split('#')[1])
  const acts = await shop.sandbox<{ list: { what: string; fields: object }[] }>('acts')
  const act = acts.list.findIndex(({ what }) => what === place.get('act'))
  const sent = { seckill: place.get('seckill'), mobile: '13700000009', name: '小李', number: '', address: '' }
  expect(await shop.sandbox(`act/${act}`, { store: Number(place.get('store')), sent })).toMatchObject({ data: { 待支付: '90.00' } })
  expect(await db.$count(users, eq(users.mobile, '13700000009'))).toBe(1)
})
