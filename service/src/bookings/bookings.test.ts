import { eq } from 'drizzle-orm'
import { expect, test, vi } from 'vitest'
import { bookOnline, OnlineStatus } from '../finance/online-ledger'
import { online_ledger } from '../finance/schema'
import { outsiders } from '../finance/testing'
import { moveMember } from '../members/ledger'
import { payment, sandbox_charge, sandbox_message } from '../platform/outside/schema'
import { testShop } from '../platform/testing'
import { audit } from '../sales/settle/audit'
import { watchBookings } from './bookings'
import { returnDeposits } from './deposits'
import { bookings, unpaid } from './schema'

const shop = await testShop()
// A Friday.
shop.setTime('2027-01-01T08:00:00')

const hours = { key: 'subscribe' as const, work_start: '09:00', work_end: '12:00', interval: 30, latest_hours: '0', ahead_day: 30 }
const labels = ['9:00-9:30', '9:30-10:00', '10:00-10:30', '10:30-11:00', '11:00-11:30', '11:30-12:00']
const saveSettings = (fields: object = {}) =>
  shop.call('/setting/post', { ...hours, time_slot: JSON.stringify(labels), max_num: '', time_slot_type: '', ...fields })

const service = async (name: string, duration: number) => {
  await shop.call('/product/post', { type: 2, name, price: '100', duration })
  return (await shop.call('/product', { name })).list[0]!.id
}
const employee = async (name: string) => {
  if (!(await shop.call('/job')).list.length) await shop.call('/job/post', { name: '美容师' })
  await shop.call('/staff/post', { name, mobile: '1', job_id: (await shop.call('/job')).list[0]!.id })
  return (await shop.call('/staff/all')).all.at(-1)!.id
}
const [cut, dye, spa] = [await service('剪发', 30), await service('染发', 90), await service('水疗', 60)]
const [su, he, fang] = [await employee('苏晴'), await employee('何雨桐'), await employee('方小满')]
await shop.call('/product/subscribe', { ids: JSON.stringify([cut, dye]) })
await saveSettings()

const body = (time: string, staff_id = su, services: number[] = [cut]) => ({
  id: '',
  people: '王女士',
  mobile: '13900000001',
  arrival_time: `2027-01-02 ${time}`,
  products: JSON.stringify(services.map(product_id => ({ product_id, number: 1 }))),
  staffs: JSON.stringify([{ staff_id }]),
})
const book = async (...booking: Parameters<typeof body>) => (await shop.reply('/subscribe/post', body(...booking))).msg
const freeSlots = async (sent: object = {}) =>
  ((await shop.call('/subscribe/get', { date: '2027-01-02', staff_id: su, ...sent })) ?? [])
    .filter(slot => slot.free)
    .map(({ time }) => time.split('-')[0])
const list = async () =>
  ((await shop.call('/subscribe/lists', { type: 'list' })) as { list: { id: number; status: number; arrival_date: string }[] }).list
const last = async () => (await list()).toSorted((a, b) => b.id - a.id)[0]!

test('what was typed in the settings comes back as it was, and what cannot be is refused', async () => {
  const branch = await shop.branch()
  expect(await branch.call('/setting', { key: 'subscribe' })).toEqual({ setting: [] })
  const { msg } = await branch.reply('/subscribe/get', { date: '2027-01-02', staff_id: su, products: '[]' })
  expect(msg).toContain('预约设置')
  const { setting } = await shop.call('/setting', { key: 'subscribe' })
  expect(setting).toMatchObject({ latest_hours: '0', max_num: '', interval: '30', time_slot: JSON.stringify(labels) })
  for (const [fields, msg] of [
    [{ interval: 4 }, '预约间隔时间不能小于5分钟'],
    [{ work_end: '09:00' }, '最晚时间不可小于等于最早时间'],
    [{ latest_hours: '' }, '请输入最晚提前预约时间'],
    [{ ahead_day: 0 }, '提前预约时间不能小于0'],
    // None of the ticked slots exists any more.
    [{ interval: 25, work_start: '09:10' }, '最少选择一项可预约时间段'],
  ] as const)
    expect(await shop.reply('/setting/post', { key: 'subscribe', ...fields })).toMatchObject({ code: -1, msg })
})

test('of two who want the last free slot, one gets it', async () => {
  expect((await shop.atOnceIn(bookings, ...[1, 2].map(() => () => book('9:00')))).toSorted()).toEqual(['', '该时间段已约满'])
  expect(await freeSlots()).toEqual(['9:30', '10:00', '10:30', '11:00', '11:30'])
  await saveSettings({ max_num: '2' })
  expect([await book('9:00'), await book('9:00')]).toEqual(['', '该时间段已约满'])
  await saveSettings()
  // The day is cut anew: what is taken stays so.
  await saveSettings({ interval: 60, time_slot: '["9:00-10:00","10:00-11:00"]' })
  expect(await freeSlots()).toEqual(['10:00'])
  await saveSettings()

  const tooEarly = '最多可提前30天预约，可在“预约设置”中修改'
  expect(await shop.reply('/subscribe/get', { date: '2027-02-14', staff_id: su, products: '[]' })).toMatchObject({ msg: tooEarly })
  for (const [time, msg] of [
    ['2027-01-02 9:10', '该时间段不可预约，请重新选择'],
    ['2027-02-14 9:00', tooEarly],
    ['', '请选择正确的到店时间'],
  ])
    expect(await shop.reply('/subscribe/post', { ...body(''), arrival_time: time })).toMatchObject({ msg })
})

test('where services take their time, a booking has to fit before the next one', async () => {
  await saveSettings({ time_slot_type: '1', multi_product: '1' })
  expect(await book('10:30', he, [cut])).toBe('')
  const products = JSON.stringify([{ product_id: cut, number: 2 }])
  expect(await freeSlots({ staff_id: he, products })).toEqual(['9:00', '9:30', '11:00', '11:30'])
  // Of what cannot be booked here, others' services too, nobody learns how long it takes.
  expect(await freeSlots({ staff_id: he, products: JSON.stringify([{ product_id: spa, number: 1 }]) })).toContain('10:00')
  expect(await book('9:30', he, [cut, dye])).toBe('该时间段已约满')
  expect(await book('11:00', he, [cut, dye])).toBe('')
  const { id } = await last()
  // It does not stand in its own way, and needs as long as before.
  expect(await freeSlots({ staff_id: he, id })).toEqual(['11:00', '11:30'])
  await saveSettings()
  // One that was given a slot lasts as long as its service from then on.
  expect(await book('9:00', fang, [dye])).toBe('')
  expect(await freeSlots({ staff_id: fang })).toContain('9:30')
  await saveSettings({ time_slot_type: '1' })
  expect(await freeSlots({ staff_id: fang, products: JSON.stringify([{ product_id: cut, number: 1 }]) })).toEqual([
    '10:30',
    '11:00',
    '11:30',
  ])
  await shop.call('/subscribe/status', { id: (await last()).id, status: 3 })
  await saveSettings()
})

test('who is offered does all of the services, and so does who is booked', async () => {
  await saveSettings({ multi_product: '1' })
  const names = async (product_id?: string) => (await shop.call('/subscribe/staffs', { product_id })).map(({ name }) => name)
  await shop.call('/staff/subscribeProduct', { staff_id: he, subscribe_all_product: 0, subscribe_product: String(cut) })
  await shop.call('/staff/subscribeProduct', { staff_id: fang, subscribe_all_product: 0 })
  expect([await names(), await names(`${cut}`), await names(`${cut},${dye}`)]).toEqual([
    ['苏晴', '何雨桐', '方小满'],
    ['苏晴', '何雨桐'],
    ['苏晴'],
  ])
  expect([await book('9:00', he, [cut, dye]), await book('9:00', su, [spa])]).toEqual([
    '该员工不可预约所选服务',
    '该项目已不可预约，请重新选择',
  ])
  await saveSettings({ multi_product: '0' })
  expect(await book('10:00', su, [cut, dye])).toBe('一次只能预约一个项目')

  await shop.call('/staff/subscribe/del', { id: fang })
  const staff = async (is_subscribe: 0 | 1) =>
    (await shop.call('/staff', { is_subscribe })).list.map(({ name, staff_product }) => [name, staff_product.length])
  expect([await staff(0), await staff(1)]).toEqual([
    [['方小满', 0]],
    [
      ['苏晴', 0],
      ['何雨桐', 1],
    ],
  ])
  const services = async (is_subscribe: 0 | 1) => (await shop.call('/product', { type: 2, is_subscribe })).total
  expect([await services(0), await services(1)]).toEqual([3, 2])
})

test('a service that can be booked again still has its deposit, and the employees who do it', async () => {
  const offered = async () => (await shop.call('/product', { type: 2, is_subscribe: 1 })).list.map(({ name, deposit }) => [name, deposit])
  const doing = async () => (await shop.call('/staff', { is_subscribe: 1 })).list.find(({ id }) => id === he)!.staff_product
  const products = (deposit: string) => JSON.stringify([{ product_id: cut, deposit }])
  await shop.call('/subscribe/setDeposit', { products: products('15') })
  await shop.call('/product/subscribe/del', { id: cut })
  expect([await offered(), await doing(), await book('9:00')]).toEqual([[['染发', '0.00']], [], '该项目已不可预约，请重新选择'])
  expect(await shop.reply('/subscribe/setDeposit', { products: products('0') })).toMatchObject({ msg: '有项目已不可预约，请重新加载' })
  await shop.call('/product/subscribe', { ids: JSON.stringify([cut]) })
  expect(await offered()).toContainEqual(['剪发', '15.00'])
  expect(await doing()).toEqual([{ product_id: cut }])
  await shop.call('/subscribe/setDeposit', { products: products('0') })
})

test('a booking is moved and nothing else, until the customer has come or cancelled', async () => {
  shop.setTime('2027-01-02T09:20:00')
  await saveSettings({ latest_hours: '60' })
  expect(await book('10:00')).toBe('该时间段已过，不可预约')
  await saveSettings({ latest_hours: '40' })
  expect(await book('10:00')).toBe('')
  const { id } = await last()
  const moves = (time: string) => shop.reply('/subscribe/post', { ...body(time, he, [dye]), people: '别人', id })
  // How early it must be holds for new ones only.
  expect([(await moves('9:00')).msg, (await moves('9:30')).msg]).toEqual(['该时间段已过，不可预约', ''])
  const info = async () => (await shop.call('/subscribe/info', { id })).subscribe[0]!
  expect(await info()).toMatchObject({
    people: '王女士',
    arrival_date: '2027-01-02 09:30',
    staffs: [{ staff_id: su }],
    products: [{ product_id: cut }],
  })

  shop.setTime('2027-01-02T10:00:00')
  await watchBookings.run(shop.service)
  expect((await info()).status).toBe(4)
  await moves('11:00')
  expect((await info()).status).toBe(1)

  const desk = await shop.operator()
  expect(await desk.reply('/subscribe/post', body('11:30'))).toMatchObject({ msg: '您无此权限' })
  expect(await desk.reply('/subscribe/status', { id, status: 3 })).toMatchObject({ msg: '您无此权限' })
  expect((await desk.call('/subscribe/info', { id })).subscribe[0]!.mobile).toBe('139****0001')
  await desk.call('/subscribe/status', { id, status: 2 })
  expect(await shop.reply('/subscribe/status', { id, status: 3 })).toMatchObject({ msg: '该预约已到店或已取消' })
  expect(await moves('11:30')).toMatchObject({ msg: '已到店或已取消的预约不能修改时间' })
  const stranger = await shop.stranger()
  expect((await stranger.call('/subscribe/info', { id })).subscribe).toEqual([])
  expect(await stranger.reply('/subscribe/status', { id, status: 2 })).toMatchObject({ msg: '数据不存在' })
  expect(await stranger.reply('/subscribe/post', { ...body('11:30'), id })).toMatchObject({ msg: '数据不存在' })
  const { users_id } = await stranger.call('/users/post', { name: '别家的会员' })
  expect(await shop.reply('/subscribe/post', { ...body('11:30'), users_id })).toMatchObject({ msg: '数据不存在' })
})

test('the list begins with the next to come; the board has a place for every booking', async () => {
  expect((await list()).map(({ arrival_date, status }) => [arrival_date.slice(11), status])).toEqual([
    ['10:30', 1],
    ['11:00', 1],
    ['11:00', 2],
    ['09:00', 4],
    ['09:00', 4],
    ['09:00', 3],
  ])
  const waiting = { subscribe: 2, subscribe_today: 2 }
  expect(await shop.call('/subscribe')).toEqual(waiting)
  expect((await shop.call('/store/info')).subscribe).toBe(2)

  // He cannot be booked any more, and neither can the time from 9 to 10.
  await shop.call('/staff/subscribe/del', { id: he })
  await saveSettings({ work_start: '10:00', time_slot: JSON.stringify(labels.slice(2)) })
  const board = (await shop.call('/subscribe/lists', { type: 'panel', date: '2027-01-02' })) as {
    name: string
    datetime: { time: string; subscribe: object[] }[]
  }[]
  expect(
    board.map(({ name, datetime }) => [
      name,
      datetime.map(({ time, subscribe }) => `${time.split('-')[0]} ${subscribe.length}`).join(', '),
    ]),
  ).toEqual([
    ['苏晴', '9:00 2, 10:00 0, 10:30 0, 11:00 1, 11:30 0'],
    ['何雨桐', '9:00 0, 10:00 0, 10:30 1, 11:00 1, 11:30 1'],
  ])
})

const { db } = shop.service
const self = async (time: string, mobile = '13900000009') => {
  const { list } = await shop.sandbox<{ list: { what: string }[] }>('acts')
  const place = list.findIndex(({ what }) => what === '自助预约')
  const sent = { people: '李女士', mobile, service: '剪发', staff: '苏晴', time: `2027-01-03 ${time}`, remark: '' }
  return (await shop.sandbox<{ msg: string }>(`act/${place}`, { store: shop.store, sent })).msg
}
const charges = () => db.select().from(sandbox_charge)
const prepaid = async (time: string, mobile?: string) => {
  expect(await self(time, mobile)).toBe('')
  const open = async () => (await charges()).find(({ status }) => status === 'waiting')?.id
  await expect.poll(open).toBeTruthy()
  await shop.sandbox(`charge/${await open()}`, { status: 'paid' })
  await shop.followPayments()
  return (await last()).id
}

test('customers book for themselves; a deposit holds their time, and goes back when the shop cancels', async () => {
  await shop.call('/setJPushId', { jpush_id: 'till' })
  const pushes = () => db.select({ text: sandbox_message.text }).from(sandbox_message)
  await saveSettings({ consumer_subscribe: '0' })
  expect(await self('9:00')).toBe('门店未开放自助预约')
  await saveSettings({ consumer_subscribe: '1' })
  expect(await self('9:00')).toBe('')
  await expect.poll(pushes).toEqual([{ text: '李女士预约了01-03 09:00到店' }])

  await saveSettings({ consumer_subscribe: '1', pay_type: '1' })
  await shop.call('/subscribe/setDeposit', { products: JSON.stringify([{ product_id: cut, deposit: '20' }]) })
  const before = (await list()).length
  expect([await self('9:30'), await self('9:30')]).toEqual(['', '该时间段已约满'])
  expect((await list()).length).toBe(before)
  await expect.poll(charges).toMatchObject([{ amount: '20.00', status: 'waiting' }])
  const [charge] = await charges()
  await shop.sandbox(`charge/${charge!.id}`, { status: 'paid' })
  await expect.poll(async () => (await pushes()).length).toBe(2)
  const balance = async () => (await shop.call('/store/money/log', {})).data.map(({ type, status, value }) => [type, status, value])
  // The store cannot withdraw it before he has come.
  expect(await balance()).toEqual([[1, 0, '20.00']])

  const { id } = await last()
  expect((await shop.call('/subscribe/info', { id })).subscribe).toMatchObject([{ deposit: '20.00' }])
  expect((await shop.reply('/subscribe/status', { id, status: 2 })).msg).toBe('还没到预约的日期，请先修改时间')
  expect((await shop.reply('/subscribe/status', { id, status: 3 })).msg).toBe('预约已取消，定金20.00元将退回顾客')
  await shop.followPayments()
  expect(await charges()).toMatchObject([{ status: 'returned' }])
  expect(await balance()).toEqual([[1, 2, '20.00']])
  expect(await self('9:30')).toBe('')

  // Nobody pays this time.
  shop.setTime('2027-01-02T11:00:00')
  await watchBookings.run(shop.service)
  expect(await freeSlots({ date: '2027-01-03' })).toContain('9:30')
  const late = (await charges()).find(({ status }) => status === 'waiting')!
  await shop.sandbox(`charge/${late.id}`, { status: 'paid' })
  await shop.followPayments()
  expect(await db.select({ status: sandbox_charge.status }).from(sandbox_charge).where(eq(sandbox_charge.id, late.id))).toEqual([
    { status: 'returned' },
  ])
  expect(await shop.inside(({ tx }) => audit(tx))).toEqual([])
})

test('who holds a card books without a deposit', async () => {
  // Her number is another than that of her card.
  await shop.call('/users/post', { name: '周女士' })
  const { users_id } = await shop.call('/users/post', { name: '陈女士', mobile: '13900000029' })
  await shop.inside(here => moveMember(here, { users_id, field: 'money', value: '100', paid: '100.00', type_name: '充值' }))
  expect(await self('10:00', '13900000029')).toBe('')
  const { id } = await last()
  expect((await shop.call('/subscribe/info', { id })).subscribe).toMatchObject([{ mobile: '13900000029', deposit: '0.00' }])
  await shop.call('/subscribe/status', { id, status: 3 })
})

test("a member's booking has her number, also from whoever may not see it", async () => {
  const { users_id } = await shop.call('/users/post', { name: '吴女士', mobile: '13900000028' })
  const desk = await shop.operator('addReservation')
  await desk.call('/subscribe/post', { ...body('10:00'), arrival_time: '2027-01-03 10:00', users_id, mobile: '' })
  const hers = await last()
  expect(hers).toMatchObject({ mobile: '13900000028' })
  await shop.call('/subscribe/status', { id: hers.id, status: 3 })
})

test('one phone does not take all of the time of a shop', async () => {
  const [start_at, end_at] = [new Date('2027-01-05T09:00:00'), new Date('2027-01-05T09:30:00')]
  const others = { store_id: shop.store, mobile: '13900000009', start_at, end_at }
  await db.insert(bookings).values(Array.from({ length: 10 }, () => others))
  expect(await self('9:00')).toBe('您已有10个预约，请到店后再约')
  await db.delete(bookings).where(eq(bookings.start_at, start_at))
})

test('a deposit is income from the day on which the customer came, or did not, until he gets it back', async () => {
  const deposits = async () => {
    const { total1 } = (await shop.call('/tongji', { type: 'all', date_type: 'tody' })) as { total1: string }
    const { money, frozen } = await shop.call('/store/money/log/total')
    return [total1, money, frozen]
  }
  const status = async (id: number, status: 2 | 3) => (await shop.reply('/subscribe/status', { id, status })).msg
  const { users_id } = await shop.call('/users/post', { name: '李女士', mobile: '13900000009' })
  const [early, late, never, regretted, repaid] = [
    await prepaid('9:30'),
    await prepaid('10:00'),
    await prepaid('10:30'),
    await prepaid('11:00'),
    await prepaid('11:30'),
  ]
  expect(await deposits()).toEqual(['0.00', '0.00', '99.65'])

  shop.setTime('2027-01-03T09:40:00')
  // He is late, and still waited for.
  await watchBookings.run(shop.service)
  expect(await deposits()).toEqual(['0.00', '0.00', '99.65'])
  // Or he is at the counter, and nobody has said so yet: some pay hours before they come.
  const awaited = async (sent = {}) => (await shop.call('/payment/deposits', sent)).awaited.map(({ booking_id }) => booking_id)
  expect([await awaited(), await awaited({ users_id })]).toEqual([
    [early, late, never, regretted, repaid],
    [early, late, never, regretted, repaid],
  ])
  expect(await status(early, 2)).toBe('已确认到店，定金20.00元结账时抵扣')
  expect(await awaited()).toEqual([late, never, regretted, repaid])
  expect(await deposits()).toEqual(['20.00', '19.93', '79.72'])

  shop.setTime('2027-01-03T12:00:00')
  await watchBookings.run(shop.service)
  expect(await deposits()).toEqual(['100.00', '99.65', '0.00'])
  // Nobody is counted as a customer for that.
  expect(await shop.call('/tongji', { type: 'all', date_type: 'tody' })).toMatchObject({ users_count: 0, order_count: 5 })
  // He came after all: that is no second deposit.
  await status(late, 2)
  expect(await shop.call('/users/info', { id: users_id })).toMatchObject({ user: { consume: '20.00' } })

  // It comes off one bill, whoever makes that out, and off another once that is taken back.
  const cashier = await shop.operator('cash')
  const open = async () => (await cashier.call('/payment/deposits', { users_id })).list.map(({ id }) => id)
  const [deposit, other] = await open()
  const pay = (phone: typeof cashier) =>
    phone.reply('/users/record/consume/all', { users_id, money: '50', due: '30.00', deposits: JSON.stringify([deposit]) })
  const bills = await Promise.all([pay(cashier), pay(shop)])
  expect(bills.map(({ msg }) => msg).toSorted()).toEqual(['', '定金已抵扣其他账单或已退还，请核对'])
  expect([await open(), (await deposits())[0]]).toEqual([[other], '130.00'])
  expect((await shop.reply('/log/refund', { id: deposit })).msg).toBe('该定金已抵扣其他账单，请先退那张账单')
  const { id: paid } = bills.find(({ code }) => code === 0)!.data as { id: number }
  expect(await shop.call('/log/infoPc', { id: paid })).toMatchObject({ deposit: '20.00', discount: '0.00', real_collect: '30.00' })
  expect(await shop.call('/log/refund', { id: paid })).toMatchObject({ deposit: '20.00' })
  expect(await open()).toEqual([deposit, other])

  // What his bill does not need, since it is smaller or his card pays, he has on his balance until the bill is taken back.
  const member = async () => {
    const { money, consume } = (await shop.call('/users/info', { id: users_id })).user
    return [money, consume]
  }
  await shop.inside(here => moveMember(here, { users_id, field: 'money', value: '100', paid: '100.00', type_name: '充值' }))
  for (const [path, bill, left, moved] of [
    ['/users/record/consume/all', { money: '15', due: '0', deposits: JSON.stringify([deposit, other]) }, ['125.00', '15.00'], '25.00'],
    ['/users/record/consume/money', { consumption_amount: '100' }, ['40.00', '100.00'], '40.00'],
    // The card does not cover it all: only then does it need them.
    [
      '/users/record/consume/money',
      { consumption_amount: '130', due: '0', deposits: JSON.stringify([deposit, other]) },
      ['10.00', '130.00'],
      '10.00',
    ],
  ] as const) {
    const { id } = await shop.call(path, { users_id, ...bill })
    expect([await member(), await open()]).toEqual([left, []])
    expect((await shop.call('/log/infoPc', { id })).to_balance).toBe(moved)
    await shop.call('/log/refund', { id })
    expect([await member(), await open()]).toEqual([
      ['100.00', '20.00'],
      [deposit, other],
    ])
  }

  // Whoever is no member has no balance for it.
  const guest = await shop.reply('/users/record/consume/fast', { money: '15', due: '0', deposits: JSON.stringify([deposit]) })
  expect([guest.msg, await open()]).toEqual(['定金多于账单，请先退还定金', [deposit, other]])

  // Another one cancels what he had missed, and waits until the store has his money.
  await shop.call('/bindWechat', { code: 'agreed' })
  await shop.call('/draw', { type: 1, money: '99' })
  expect(await status(regretted, 3)).toBe('账户余额不足，暂不能退还顾客￥20.00，请待线上收款补足后再试')
  // It keeps nobody from closing his store.
  const logged = vi.spyOn(console, 'error').mockReturnValue()
  await shop.inside(here => returnDeposits(here, [shop.store]))
  logged.mockRestore()
  await outsiders(shop)('提现', 'refused')
  expect(await status(regretted, 3)).toBe('预约已取消，定金20.00元将退回顾客')
  expect(await deposits()).toEqual(['80.00', '79.72', '0.00'])

  // At the counter he gets it with its bill, and but once: whether he then cancels, or comes and has another bill.
  for (const [id, then, msg] of [
    [never, 3, '预约已取消'],
    [repaid, 2, '已确认到店'],
  ] as const) {
    const [booking] = await db.select({ bill: bookings.record_id }).from(bookings).where(eq(bookings.id, id))
    expect((await shop.call('/log/infoPc', { id: booking!.bill! })).remark).toBe('预约定金：李女士')
    expect(await shop.call('/log/refund', { id: booking!.bill! })).toMatchObject({ online: '20.00', cash_back: '0.00' })
    expect((await shop.call('/subscribe/info', { id })).subscribe).toMatchObject([{ deposit: '0.00' }])
    expect(await status(id, then)).toBe(msg)
  }
  expect(await deposits()).toEqual(['40.00', '39.86', '0.00'])
  await shop.followPayments()
  expect((await charges()).filter(({ status }) => status === 'returned')).toHaveLength(5)

  // A merchant's account without money keeps him waiting: his bill says so.
  const [{ bill }] = (await db.select({ bill: bookings.record_id }).from(bookings).where(eq(bookings.id, never))) as [{ bill: number }]
  await db.update(payment).set({ state: 'returning', stuck: 'short' }).where(eq(payment.source_id, never))
  expect(await shop.call('/log/infoPc', { id: bill })).toMatchObject({ refund: 1, unreturned: '20.00' })
  expect(await shop.inside(({ tx }) => audit(tx))).toEqual([])
})

test('whoever pays his deposit while the store is being emptied has it back', async () => {
  const times = { start_at: new Date('2027-01-05T09:00:00'), end_at: new Date('2027-01-05T09:30:00') }
  const [booked] = await db
    .insert(bookings)
    .values({ ...times, store_id: shop.store, deposit: '20.00', status: unpaid })
    .returning()
  const { id } = booked!
  let emptied!: Promise<unknown>
  await shop.inside(async there => {
    await there.tx.update(bookings).set({ status: 1 }).where(eq(bookings.id, id))
    await bookOnline(there, { source: 'booking', source_id: id, value: '20.00', payee: 0, status: OnlineStatus.open })
    emptied = shop.inside(here => returnDeposits(here, [shop.store]))
    await shop.waiting(1)
  })
  await emptied
  const [paid] = await db.select().from(online_ledger).where(eq(online_ledger.source_id, id))
  expect(paid!.status).toBe(OnlineStatus.voided)
})

test('a bill that a guest put aside still costs less by what he had paid in advance when he fetches his things', async () => {
  shop.setTime('2027-01-03T08:00:00')
  await shop.call('/subscribe/status', { id: await prepaid('10:30', '13900000020'), status: 2 })
  const open = async () => (await shop.call('/payment/deposits', {})).list.map(({ id }) => id)
  const deposits = (await open()).slice(0, 1)
  await shop.call('/stash/create', { type: 2, money: '50', deposits: JSON.stringify(deposits) })
  shop.setTime('2027-01-10T09:00:00')
  const [held] = (await shop.call('/stash/list', {})).list
  expect([held!.deposits, await open()]).toEqual([deposits, expect.arrayContaining(deposits)])
  await shop.call('/users/record/consume/fast', { money: '50', due: '30.00', deposits: JSON.stringify(deposits), stash_id: held!.id })
  expect(await open()).not.toContain(deposits[0])
})

test('clothes that are paid a week after their customer came cost less by what he had paid in advance', async () => {
  const { users_id } = await shop.call('/users/post', { name: '周女士', mobile: '13900000019' })
  shop.setTime('2027-01-03T08:00:00')
  const id = await prepaid('11:00', '13900000019')
  await shop.call('/subscribe/status', { id, status: 2 })
  const sent = { users_id, products: [{ product_id: cut, price: '100.00' }] }
  const order = await shop.call('/clothes/order', { ...sent, payment: 0 } as never)
  const deposits = (await shop.call('/payment/deposits', { users_id })).list.map(({ id }) => id)
  shop.setTime('2027-01-10T09:00:00')
  // A bill that is taken back leaves it to him, not to guests.
  const regretted = { users_id, money: '50', due: '30.00', deposits: JSON.stringify(deposits) }
  await shop.call('/log/refund', { id: (await shop.call('/users/record/consume/all', regretted)).id })
  expect((await shop.call('/payment/deposits', {})).list).not.toContainEqual(expect.objectContaining({ id: deposits[0] }))
  const { products } = await shop.call('/clothes/detail', { id: order.id })
  const paid = { payment: 1, due: '80.00', payment_method: JSON.stringify([{ id: 4, money: '80' }]), deposits: JSON.stringify(deposits) }
  await shop.call('/clothes/payment', { ...sent, ...paid, id: order.id, products } as never)
  expect(await shop.call('/clothes/detail', { id: order.id })).toMatchObject({ payment_status: 1, real_price: '100.00' })
  expect((await shop.call('/users/info', { id: users_id })).user).toMatchObject({ money: '0.00', consume: '100.00' })
})
