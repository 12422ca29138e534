import { boxSetLine, timeLine, type RoomOrderRoom } from '@velmora/contract/rooms/orders'
import { jsonText, type Id } from '@velmora/contract/wire'
import { eq, isNotNull } from 'drizzle-orm'
import { afterEach, expect, test } from 'vitest'
import { card_types } from '../cards/schema'
import { product } from '../items/schema'
import { moveMember } from '../members/ledger'
import { users, users_card } from '../members/schema'
import { payment, sandbox_charge } from '../platform/outside/schema'
import { records } from '../sales/schema'
import { audit } from '../sales/settle/audit'
import { refund } from '../sales/settle/refund'
import { exampleShop } from '../sales/testing'
import { staff } from '../staff/schema'
import { codeText } from './places'
import { guest_order, room } from './schema'

const { shop, db, S, T, H, label, A, B, X, member } = await exampleShop()
const start = '2027-01-31T09:00:00+08:00'
shop.setTime(start)
await db.update(product).set({ duration: 60 }).where(eq(product.id, S))
afterEach(async () => {
  expect(await shop.inside(({ tx }) => audit(tx))).toEqual([])
})

const rule = { name: '按小时', minutes: 60, price: '30.00', unit_minute: 1, add_minutes: 0 }
await shop.call('/room/priceConfig/form', rule)
await shop.call('/room/handcard/priceConfig/form', rule)
const price_config_id = (await shop.call('/room/priceConfig/list')).list[0]!.id
const cardRule = (await shop.call('/room/handcard/priceConfig/list')).list[0]!.id

let made = 0
async function newRoom(extra = {}): Promise<Id> {
  const name = `包间${++made}`
  await shop.call('/room/platform/post', { name, ...extra })
  const { all } = await shop.call('/room/platform/all')
  return all.flatMap(area => area.room).find(room => room.name === name)!.id
}
const post = (room: RoomOrderRoom, extra = {}) => shop.reply('/room/consume/post', { rooms: jsonText([room]), ...extra })
const openRoom = async (room: Omit<RoomOrderRoom, 'room_id'> = {}, extra = {}, place = {}) => {
  const room_id = await newRoom(place)
  expect(await post({ room_id, ...room }, extra)).toMatchObject({ msg: '', code: 0 })
  return room_id
}
const info = (id: Id) => shop.call('/room/consume/info/room', { id })
const edit = async (room_id: Id, room: Omit<RoomOrderRoom, 'room_id'>, extra = {}) => post({ room_id, edit: 1, ...room }, extra)
const card = async (number: string) => {
  await shop.call('/room/handcard/form', { number, price_config_id: cardRule })
  const { id } = (await shop.call('/room/handcard/list', { search: number })).list[0]!
  return shop.call('/room/handcard/order', { hand_card_id: id, operate: 'open' })
}

test('a new store adds its first room to the group without an area; what is in use can be neither deleted nor switched off', async () => {
  const stranger = await shop.stranger()
  expect((await stranger.call('/room/platform/all')).all).toMatchObject([{ id: 0, room: [] }])
  await shop.call('/room/platform/area/post', { name: '大厅', sort: 1 })
  const { list } = await shop.call('/room/platform/area')
  const id = await openRoom({}, {}, { area_id: list[0]!.id })
  expect((await shop.call('/room/platform/all')).all[0]).toMatchObject({ name: '大厅', room: [{ id, room_consume_data: { room_id: id } }] })
  expect(await shop.reply('/room/platform/del', { id })).toMatchObject({ code: -1 })
  expect(await shop.reply('/room/platform/post', { id, status: 2 })).toMatchObject({ code: -1 })
  expect(await stranger.reply('/room/consume/info/room', { id })).toMatchObject({ code: -1 })
  expect((await stranger.call('/room/platform/all')).all).toMatchObject([{ id: 0, room: [] }])
  const { users_id } = await stranger.call('/users/post', { name: '别家的会员' })
  expect(await post({ room_id: id }, { users_id })).toMatchObject({ msg: '数据不存在' })
  expect(await stranger.reply('/room/consume/shutdown', { room_id: id })).toMatchObject({ msg: '该房台未开台，或已结账' })
  // Whether it is in use, others do not learn.
  expect(await stranger.reply('/room/platform/del', { id })).toMatchObject({ msg: '数据不存在' })
  expect(await stranger.reply('/room/platform/post', { id, status: 2 })).toMatchObject({ msg: '数据不存在' })
  expect(await stranger.reply('/room/handcard/priceConfig/delete', { id: cardRule })).toMatchObject({ msg: '数据不存在' })
  await shop.call('/room/consume/shutdown', { room_id: id })
  await shop.call('/room/platform/post', { id, status: 2 })
  expect(await post({ room_id: id })).toMatchObject({ code: -1, msg: expect.stringContaining('已停用') })
})

test('what was ordered costs what it cost then, also when the store changes its prices while the guests are there', async () => {
  const room_id = await openRoom({ products: [{ product_id: H, number: 2 }] })
  await db.update(product).set({ price: '30.00' }).where(eq(product.id, H))
  await edit(room_id, { products: [{ product_id: H, number: 3 }] })
  const { room_consume } = await info(room_id)
  const { real_collect } = await shop.call('/room/consume/dealOrder', { consume_id: room_id })
  await db.update(product).set({ price: '25.00' }).where(eq(product.id, H))
  expect([room_consume.total, real_collect]).toEqual(['80.00', '80.00'])
  expect(room_consume.products).toMatchObject([
    { number: 2, total: '25.00' },
    { number: 1, total: '30.00' },
  ])
  await shop.call('/room/consume/shutdown', { room_id })
})

test('what is weighed costs its weight, and a bill that shows another is refused', async () => {
  const room_id = await openRoom({ products: [{ product_id: H, number: 1.1 }] })
  await shop.call('/room/consume/add/order', { room_id, products: jsonText([{ product_id: H, number: 2.2 }]) })
  const weight = async () => (await info(room_id)).room_consume.products.map(({ number }) => number)
  expect(await weight()).toEqual([3.3])
  const { products, real_collect } = await shop.call('/room/consume/dealOrder', { consume_id: room_id })
  expect([real_collect, products.map(({ number }) => number)]).toEqual(['82.50', [1, 1, 1, 0.3]])
  const settle = (last: number) =>
    shop.reply('/room/consume/order', {
      consume_id: room_id,
      due: real_collect,
      payment_method: jsonText([{ id: 4, money: real_collect }]),
      products: jsonText([1, 1, 1, last].map(number => ({ product_id: H, number }))),
    })
  expect(await settle(0.2)).toMatchObject({ code: -1 })
  const { data } = await settle(0.3)
  await shop.inside(shop => refund(shop, data.id))
  expect(await weight()).toEqual([3.3])
  await shop.call('/room/consume/shutdown', { room_id })
})

test('two phones open a room at once, or want one technician for two: one of them gets it', async () => {
  const room_id = await newRoom()
  const replies = await shop.atOnce(...[1, 2].map(() => () => post({ room_id })))
  expect(replies.map(({ code }) => code).sort()).toEqual([-1, 0])

  const rooms = [await newRoom(), await newRoom()]
  const artificers = [{ staff_id: A, is_zd: 1 as const, products: [] }]
  const both = await shop.atOnce(...rooms.map(room_id => () => post({ room_id, artificers })))
  expect(both.map(({ code }) => code).sort()).toEqual([-1, 0])
  // The room that was refused is free.
  const refused = rooms[both.findIndex(({ code }) => code === -1)]!
  const taken = rooms.find(id => id !== refused)!
  expect(await shop.call('/room/platform/info', { id: refused })).toMatchObject({ info: { room_consume: 0 } })
  await shop.call('/room/consume/shutdown', { room_id: taken })
  expect(await post({ room_id: refused, artificers })).toMatchObject({ code: 0 })
  await shop.call('/staff/reset', { staff_id: A })
})

test('an edit of an older order is refused; a member or a hand card changes no line; what is left out stays', async () => {
  const id = await openRoom({ products: [{ product_id: H, number: 2, addons: [{ id: label }], staff: [{ staff_id: B, is_zd: 1 }] }] })
  const { room_consume } = await info(id)
  const { revision } = room_consume
  expect(room_consume).toMatchObject({ total: '54.00', products: [{ total: '27.00', addon_price: '2.00', staffs: [{ staff_name: 'B' }] }] })

  expect(await edit(id, { revision, products: [{ product_id: H, number: 3 }] })).toMatchObject({ code: 0 })
  expect(await edit(id, { revision, products: [] })).toMatchObject({ code: -1, data: { reason: 'edited' } })
  expect(await edit(id, { revision }, { hand_card_id: '' })).toMatchObject({ code: -1, data: { reason: 'edited' } })
  expect(await edit(id, {}, { users_id: X, remark: '靠窗' })).toMatchObject({ code: 0 })
  expect(await edit(id, {}, { users_id: '' })).toMatchObject({ code: 0 })
  expect(await info(id)).toMatchObject({
    consume: { users_id: X, remark: '靠窗', user: { name: 'X' } },
    // Nobody has said who serves the third.
    room_consume: {
      revision: revision + 1,
      products: [
        { number: 2, addons: [{ id: label }], staffs: [{ staff_id: B, is_zd: 1 }] },
        { number: 1, addons: [{ id: label }], staffs: [] },
      ],
    },
  })
  await edit(id, {}, { users_id: 0 })
  expect(await info(id)).toMatchObject({ consume: { users_id: '', remark: '靠窗', user: null } })
  await edit(id, { products: [{ product_id: H, number: 3, addons: '' as never, staff: [] }] })
  expect((await info(id)).room_consume.products).toMatchObject([{ addons: [], staffs: [] }])

  // Nobody earns by what others order.
  await edit(id, { products: [{ product_id: H, number: 1, staff: [{ staff_id: B, is_zd: 1 }] }] })
  await shop.call('/room/consume/add/order', { room_id: id, products: jsonText([{ product_id: H, number: 2 }]) })
  expect((await info(id)).room_consume.products).toMatchObject([
    { number: 1, staffs: [{ staff_id: B }] },
    { number: 2, staffs: [] },
  ])
  await shop.call('/room/consume/shutdown', { room_id: id })
})

test('each room charges the time that was spent in it', async () => {
  shop.setTime(start)
  const [room_id, free, dear] = [await openRoom({}, {}, { price_config_id }), await newRoom(), await newRoom({ price_config_id })]
  const move = (from: Id, to: Id) => shop.call('/room/consume/turntable', { room_id: from, new_room_id: to })
  shop.setTime('2027-01-31T10:00:00+08:00')
  await move(room_id, free)
  shop.setTime('2027-01-31T11:00:00+08:00')
  const { id: order_id, total } = (await info(free)).room_consume
  expect(total).toBe('30.00')
  await move(free, dear)
  // Whoever still looks at the old room reads where the guest is, also when another one is there; and nobody else is kept from that one.
  for (const _ of ['free', 'taken']) {
    expect(await shop.reply('/room/consume/info/room', { id: free, order_id })).toMatchObject({
      code: -1,
      msg: expect.stringContaining('客人已转至'),
    })
    await post({ room_id: free })
  }
  expect((await info(free)).room_consume.id).not.toBe(order_id)
  await shop.call('/room/consume/shutdown', { room_id: free })
  shop.setTime('2027-01-31T11:30:00+08:00')
  expect((await info(dear)).room_consume.total).toBe('45.00')
  // The bill says how this comes about.
  const { products } = await shop.call('/room/consume/dealOrder', { consume_id: dear, secend: 1 })
  expect(products).toMatchObject([{ price: '45.00', product: { attr_name: '150分钟，前120分钟30.00元' } }])
  await shop.call('/room/consume/shutdown', { room_id: dear })
  shop.setTime(start)
})

test('who changes rooms within a unit pays it once where both charge alike', async () => {
  shop.setTime(start)
  for (const name of ['小包', '大包'])
    await shop.call('/room/priceConfig/form', { name, minutes: 30, price: '60.00', unit_minute: 0, add_minutes: 10 })
  const [small, price_config_id] = (await shop.call('/room/priceConfig/list')).list.slice(-2).map(({ id }) => id)
  const [from, to] = [await openRoom({}, {}, { price_config_id: small }), await newRoom({ price_config_id })]
  shop.setTime('2027-01-31T09:15:00+08:00')
  await shop.call('/room/consume/turntable', { room_id: from, new_room_id: to })
  shop.setTime('2027-01-31T09:29:00+08:00')
  expect((await info(to)).room_consume.total).toBe('60.00')

  // A new price, or another rule, counts from the unit that runs.
  const dearer = { id: price_config_id, name: '每半小时', minutes: 30, price: '80.00', unit_minute: 0, add_minutes: 10 }
  shop.setTime('2027-01-31T10:05:00+08:00')
  const waiter = await shop.operator('roomConsume')
  const cheap = [
    await waiter.reply('/room/priceConfig/form', { ...dearer, price: '1' }),
    await waiter.reply('/room/platform/post', { id: to, price_config_id: '' as never }),
  ]
  expect(cheap.map(({ msg }) => msg)).toEqual(['您无此权限', '您无此权限'])
  await shop.call('/room/priceConfig/form', dearer)
  expect((await info(to)).room_consume.total).toBe('120.00')
  shop.setTime('2027-01-31T10:30:00+08:00')
  expect((await info(to)).room_consume.total).toBe('200.00')
  await shop.call('/room/platform/post', { id: to, price_config_id: '' as never })
  expect((await info(to)).room_consume.total).toBe('200.00')
  await shop.call('/room/consume/shutdown', { room_id: to })
  shop.setTime(start)
})

test('the turn goes round; who was asked for keeps his place, and who is kept for a line is free again by himself', async () => {
  // People of one job take turns.
  const jobs = await db.select({ id: staff.id, job_id: staff.job_id }).from(staff)
  const setJob = (id: Id, of: Id) =>
    db
      .update(staff)
      .set({ job_id: jobs.find(one => one.id === of)!.job_id })
      .where(eq(staff.id, id))
  await setJob(B, A)
  await shop.call('/staff/sort', { staffs: jsonText([A, B].map((id, sort_num) => ({ id, sort_num }))) })
  const third = await shop.call('/staff/byJob', { queue: 1 })
  expect(third.flatMap(group => group.staffs).map(({ id, busy_time }) => [id, busy_time])).toEqual([
    [A, 0],
    [B, 0],
  ])
  const keep = (phone: { reply: typeof shop.reply }) =>
    phone.reply('/staff/select', { staffs: jsonText([{ id: A, products: [{ id: S, num: 1 }] }]) })
  expect(await keep(shop)).toMatchObject({ code: 0 })
  const other = await shop.operator('roomConsume')
  const isBusy = async (phone: { call: typeof shop.call }) =>
    (await phone.call('/staff/byJob', { queue: 1 })).flatMap(group => group.staffs).find(({ id }) => id === A)!.busy_time > 0
  expect([await isBusy(shop), await isBusy(other)]).toEqual([false, true])
  expect(await keep(other)).toMatchObject({ code: -1, msg: 'A正在服务中，请选择其他员工' })
  shop.setTime('2027-01-31T10:00:01+08:00')
  expect(await keep(other)).toMatchObject({ code: 0 })
  shop.setTime('2027-01-31T12:00:00+08:00')

  // Whoever is there first has had his turn, though he gets his item after the next one.
  const takes = (staff_id: Id, products = [{ product_id: S, number: 1 }]) => ({ artificers: [{ staff_id, is_zd: 0 as const, products }] })
  const rooms = [await openRoom(takes(A, [])), await openRoom(takes(B))]
  await edit(rooms[0]!, takes(A))
  const one = new Date('2027-01-31T13:00:00+08:00').getTime() / 1000
  expect((await shop.call('/staff/byJob')).flatMap(group => group.staffs)).toMatchObject([
    { id: A, busy_time: one },
    { id: B, busy_time: one },
  ])
  for (const room_id of rooms) await shop.call('/room/consume/shutdown', { room_id })
  await setJob(B, B)
  shop.setTime(start)
})

test('staff are free once their own services are over, counted from when they were given; goods keep nobody', async () => {
  const at = (time: string) => shop.setTime(`2027-02-01T${time}:00+08:00`)
  const time = (seconds: number) => seconds && new Date(seconds * 1000 + 8 * 3600_000).toISOString().slice(11, 16)
  const busy = async (order_id?: Id) => {
    const people = (await shop.call('/staff/byJob', { queue: 1, order_id })).flatMap(group => group.staffs)
    return [A, B].map(id => time(people.find(one => one.id === id)!.busy_time))
  }
  const by = (staff_id: Id) => ({ staff: [{ staff_id, is_zd: 0 as const }] })
  at('10:00')
  const first = await openRoom({ products: [{ product_id: H, number: 1, ...by(B) }] })
  const order = (await info(first)).room_consume.id
  expect(await busy()).toEqual([0, 0])
  const lines = [
    { product_id: H, number: 1 },
    { product_id: S, number: 1, ...by(A) },
  ]
  await edit(first, { products: lines })
  expect(await busy()).toEqual(['11:00', 0])
  expect(await busy(order)).toEqual([0, 0])

  at('10:30')
  await shop.call('/room/consume/suspend', { room_id: first, pause: 1 })
  at('10:50')
  expect(await busy()).toEqual(['11:20', 0])
  await shop.call('/room/consume/suspend', { room_id: first, pause: 0 })
  // What he gets before he is done comes after that; what he gets later begins then.
  await edit(first, { products: [lines[0]!, { product_id: S, number: 2, ...by(A) }] })
  expect(await busy()).toEqual(['12:20', 0])
  at('13:00')
  expect(await busy()).toEqual([0, 0])
  await edit(first, { products: [lines[0]!, { product_id: S, number: 3, ...by(A) }] })
  expect(await busy()).toEqual(['14:00', 0])
  const second = await newRoom()
  const takes = (room_id: Id, staff_id: Id) => post({ room_id, artificers: [{ staff_id, is_zd: 1, products: [] }] })
  expect((await takes(second, A)).msg).toBe('A正在服务中，请选择其他员工')

  // In the next room he has no item yet; the first one is none of his any more, whatever becomes of it.
  at('14:00')
  expect((await takes(second, A)).msg).toBe('')
  await shop.call('/room/consume/resetTime', { id: first })
  await edit(first, { products: [] })
  at('20:00')
  expect(await busy()).toEqual(['20:00', 0])
  // Nobody knows how long T takes.
  const artificers = [{ staff_id: A, is_zd: 1 as const, products: [{ product_id: S, number: 1 }] }]
  await edit(second, { artificers: [{ ...artificers[0]!, products: [{ product_id: T, number: 1 }] }] })
  at('23:00')
  expect(await busy()).toEqual(['23:00', 0])
  await edit(second, { artificers })
  expect(await busy()).toEqual(['00:00', 0])
  // The room's clock begins anew, and his work with it.
  at('23:30')
  await shop.call('/room/consume/resetTime', { id: second })
  expect(await busy()).toEqual(['00:30', 0])
  for (const room_id of [first, second]) await shop.call('/room/consume/shutdown', { room_id })
  expect(await busy()).toEqual([0, 0])
  shop.setTime(start)
})

test('a room is paid with its time, its hand card and a box set, and can be paid again after a refund', async () => {
  // Nothing happens on the full second.
  shop.setTime('2027-01-31T09:00:00.300+08:00')
  const users_id = await member('Box')
  const [type] = await db.insert(card_types).values({ store_id: shop.store, type: 5, name: '套盒' }).returning()
  const [held] = await db
    .insert(users_card)
    .values({ store_id: shop.store, users_id, card_id: type!.id, card_type: 5, card: { name: '套盒' } as never })
    .returning()
  await shop.inside(shop => moveMember(shop, { users_id, field: 'number', card: held!.id, item: T, value: 2, type_name: '办卡' }))

  const products = [
    { product_id: S, number: 2, staff: [{ staff_id: A, is_zd: 1 as const }] },
    { product_id: boxSetLine, number: 1 },
  ]
  const token = await card('101')
  await shop.call('/room/handcard/order', {
    hand_card_id: token.id,
    operate: 'order',
    products: jsonText([{ product_id: H, number: 1, staffs: [] }]),
  })
  const id = await openRoom({ products }, { users_id, hand_card_id: String(token.id) }, { price_config_id })
  shop.setTime('2027-01-31T10:00:00.700+08:00')
  const asked = { consume_id: id, users_id }
  const quoted = await shop.call('/room/consume/dealOrder', { ...asked, secend: 1 })
  expect(quoted).toMatchObject({
    // Two services, a drink, and an hour for the room and for the card.
    real_collect: '285.00',
    taohe: [{ card_id: 0 }],
    products: [
      { product_id: S, staffs: [{ staff_id: A, is_zd: 1, money: '10.00' }] },
      { product_id: S },
      { product_id: timeLine, price: '30.00' },
    ],
    hand_card: [
      {
        number: '101',
        order: { product: [{ product_id: H }, { product_id: timeLine, price: '30.00', product: { attr_name: '手牌101，60分钟' } }] },
      },
    ],
  })
  const [box] = await shop.call('/room/consume/cardList', { users_id })
  expect(box).toMatchObject({ id: held!.id, card_id: held!.id })

  const sentUnit = (unit: (typeof quoted.products)[number]) => ({
    product_id: unit.product_id!,
    real_consume: unit.real_consume,
    staff_arr: unit.staffs.map(({ staff_id, money }) => ({ staff_id, money, typed: 0 as const })),
  })
  const bill = {
    ...asked,
    due: '285.00',
    payment_method: jsonText([{ id: 4, money: '285.00' }]),
    products: jsonText(quoted.products.map(sentUnit)),
    handCardProducts: jsonText(quoted.hand_card[0]!.order.product.map(unit => ({ ...sentUnit(unit), hand_card: '101' }))),
    taohe: jsonText([{ use_card_id: held!.id }]),
  }
  // An hour later it costs something else. A minute later the customer still pays what he was shown.
  shop.setTime('2027-01-31T11:01:01+08:00')
  expect(await shop.reply('/room/consume/order', bill)).toMatchObject({ code: -1, data: { reason: 'changed' } })
  shop.setTime('2027-01-31T10:01:01+08:00')
  await shop.call('/room/consume/add/order', { room_id: id, products: jsonText([{ product_id: T, number: 1 }]) })
  expect(await shop.reply('/room/consume/order', bill)).toMatchObject({ code: -1, data: { reason: 'changed' } })
  await edit(id, { products })
  const settled = await shop.call('/room/consume/order', bill)
  expect(settled.use_card).toMatchObject([{ card_id: held!.id, card_surplus_number: 1 }])
  const { product: billed } = await shop.call('/log/infoPc', { id: settled.id })
  expect(billed.at(-1)).toMatchObject({ product: { name: '套盒服务' }, use_card: { name: '套盒', left: 1 } })
  expect(await shop.reply('/room/consume/order', bill)).toMatchObject({ code: -1 })
  expect((await shop.call('/room/handcard/list', { search: '101' })).list[0]!.order).toBeNull()

  await shop.inside(shop => refund(shop, settled.id))
  // Its clock stands where it stood on the bill.
  shop.setTime('2027-01-31T18:00:00+08:00')
  expect(await info(id)).toMatchObject({ room_consume: { total: '230.00' }, hand_card: [{ number: '101' }] })
  const again = await shop.call('/room/consume/dealOrder', { ...asked, taohe: jsonText([{ card_id: held!.id }]), secend: 1 })
  expect(again).toMatchObject({ real_collect: '285.00', taohe: [{ card_id: held!.id }] })
  await shop.inside(shop => moveMember(shop, { users_id, field: 'number', card: held!.id, item: T, value: -2, type_name: '手动调整' }))
  const gone = await shop.reply('/room/consume/dealOrder', { ...asked, taohe: jsonText([{ card_id: held!.id }]), secend: 1 })
  expect(gone).toMatchObject({ code: -1, msg: '剩余次数不足' })
  await shop.call('/room/consume/shutdown', { room_id: id })
  shop.setTime(start)
})

test('a room that is paid again costs what was agreed on, and pays those who were named on its bill', async () => {
  const id = await openRoom({ artificers: [{ staff_id: A, is_zd: 1, products: [{ product_id: S, number: 2 }] }] })
  const unit = { product_id: S, typed: 1, users_product: { product_price: '80.00' } }
  const products = [
    { ...unit, staff_arr: [{ staff_id: B, is_zd: 0, money: '20.00', typed: 1 }] },
    { product_id: S, typed: 0, staff_arr: [{ staff_id: A, money: '10.00', typed: 0 }] },
  ]
  const paid = { due: '180.00', payment_method: jsonText([{ id: 4, money: '180.00' }]), products: jsonText(products as never) }
  const bill = await shop.call('/room/consume/order', { consume_id: id, ...paid })
  await shop.inside(shop => refund(shop, bill.id))
  const { room_consume } = await info(id)
  // Who gives her another drink undoes nothing.
  await edit(id, { ...room_consume.post_data, products: [...room_consume.post_data.products!, { product_id: H, number: 1 }] })
  expect(await shop.call('/room/consume/dealOrder', { consume_id: id, secend: 1 })).toMatchObject({
    real_collect: '205.00',
    products: [
      { price: '80.00', old_price: '100.00', staffs: [{ staff_id: B, typed: 1, money: '20.00' }] },
      { price: '100.00', staffs: [{ staff_id: A, is_zd: 1, typed: 0, money: '10.00' }] },
      { product_id: H, staffs: [] },
    ],
  })
  await shop.call('/room/consume/shutdown', { room_id: id })

  // So does a hand card.
  const { id: hand_card_id } = await card('404')
  await shop.call('/room/handcard/order', { hand_card_id, operate: 'order', products: jsonText([{ product_id: S, number: 1 }]) })
  const shown = async () => jsonText([(await shop.call('/room/handcard/detail', { id: hand_card_id })).info] as never)
  const quoted = await shop.call('/room/handcard/commission', { hand_cards: await shown(), money_reward_switch: 0 })
  Object.assign(quoted.hand_card[0]!.order.product[0]!, { price: '70.00', typed: 1 })
  const due = { due: '70.00', payment_method: jsonText([{ id: 4 as const, money: '70.00' }]) }
  const again = await shop.call('/room/handcard/payment', { ...due, hand_cards: jsonText(quoted.hand_card) })
  await shop.inside(shop => refund(shop, again.id))
  const { real_collect } = await shop.call('/room/handcard/commission', { hand_cards: await shown(), money_reward_switch: 0 })
  expect(real_collect).toBe('70.00')
  await shop.call('/room/handcard/order', { hand_card_id, operate: 'close' })
})

test('time that was paid keeps its price after a refund, with the rest of its unit', async () => {
  shop.setTime(start)
  const evening = { name: '晚间', minutes: 120, price: '128.00', unit_minute: 0, add_minutes: 10 }
  await shop.call('/room/priceConfig/form', evening)
  const { id: price_config_id } = (await shop.call('/room/priceConfig/list')).list.at(-1)!
  const id = await openRoom({}, {}, { price_config_id })
  const total = async (time: string) => {
    shop.setTime(`2027-01-31T${time}:00+08:00`)
    return (await info(id)).room_consume.total
  }
  expect(await total('10:20')).toBe('128.00')
  const paid = { due: '128.00', payment_method: jsonText([{ id: 4, money: '128.00' }]), products: jsonText([{ product_id: timeLine }]) }
  const bill = await shop.call('/room/consume/order', { consume_id: id, ...paid })
  await shop.call('/room/priceConfig/form', { ...evening, id: price_config_id, price: '168.00' })
  await shop.inside(shop => refund(shop, bill.id))
  expect(await total('20:00')).toBe('128.00')
  await shop.call('/room/consume/suspend', { room_id: id, pause: 0 })
  // Also when prices change again and again before it is used up.
  const byMinute = { ...evening, id: price_config_id, price: '120.00', unit_minute: 1 }
  for (const price of ['120.00', '240.00']) await shop.call('/room/priceConfig/form', { ...byMinute, price })
  expect(await total('20:40')).toBe('128.00')
  expect(await total('20:51')).toBe('150.00')
  await shop.call('/room/consume/shutdown', { room_id: id })
  shop.setTime(start)
})

test('a phone that still shows the guest before does nothing to the next', async () => {
  const users_id = await member('X')
  await shop.inside(shop => moveMember(shop, { users_id, field: 'money', value: 500, type_name: '办卡' }))
  const tea = { products: [{ product_id: H, number: 1 }] }
  const room_id = await openRoom(tea, { users_id })
  const order_id = (await info(room_id)).room_consume.id
  const outdated = (msg: string) => ({ code: -1, msg, data: { reason: 'changed' } })

  // She is asked for 25.00, and pays by scan, while another phone does something else to her bill.
  const { id: charge_id } = await shop.call('/payment/scanPay', { authCode: '1', tradeAmt: '25.00' })
  await shop.sandbox(`charge/${charge_id}`, { status: 'paid' })
  await shop.call('/payment/status', { id: charge_id })
  const returned = async () => (await db.select().from(payment).where(eq(payment.id, charge_id)))[0]!.state === 'returning'
  const pay = (extra = {}) =>
    shop.reply('/room/consume/order', {
      consume_id: room_id,
      order_id,
      users_id,
      due: '25.00',
      payment_method: jsonText([{ id: 10, money: '25.00', charge_id }]),
      products: jsonText([{ product_id: H }]),
      ...extra,
    })
  const token = await card('303')
  const handCardProducts = jsonText([{ product_id: H, hand_card: token.number }])
  expect(await pay({ handCardProducts })).toMatchObject(outdated('手牌303已关牌或已结账'))
  expect(await returned()).toBe(true)

  // From her balance nothing is taken unseen either, nor from that of the member who was there before.
  const fromBalance = (extra = {}) => {
    const products = jsonText([{ product_id: H, use_card_id: balance, typed: 0, users_product: { product_price: '25.00' } }])
    return pay({ due: '0.00', payment_method: '[]', products, ...extra })
  }
  const { products: units, used_money } = await shop.call('/room/consume/dealOrder', { consume_id: room_id, users_id })
  expect(used_money).toBe('25.00')
  const balance = units[0]!.use_card!.id
  await shop.call('/room/consume/add/order', { room_id, order_id, products: jsonText(tea.products) })
  expect(await fromBalance()).toMatchObject(outdated('账单已变动，请重新结算'))
  await edit(room_id, tea, { users_id: X })
  expect(await fromBalance()).toMatchObject(outdated('该房台已更换会员，请核对'))

  await shop.call('/room/consume/shutdown', { room_id, order_id })
  expect(await pay()).toMatchObject(outdated('该房台未开台，或已结账'))
  expect(await post({ room_id, ...tea }, { users_id })).toMatchObject({ code: 0 })
  const before = await info(room_id)
  const seen = { room_id, order_id }
  const replies = [
    await shop.reply('/room/consume/shutdown', seen),
    await shop.reply('/room/consume/turntable', { ...seen, new_room_id: await newRoom() }),
    await shop.reply('/room/consume/suspend', { ...seen, pause: 1 }),
    await shop.reply('/room/consume/resetTime', { id: room_id, order_id }),
    await shop.reply('/room/consume/add/order', { ...seen, products: jsonText(tea.products) }),
    await edit(room_id, { id: order_id, products: [] }),
    await shop.reply('/room/consume/dealOrder', { consume_id: room_id, order_id, users_id }),
    await fromBalance(),
  ]
  for (const reply of replies) expect(reply).toMatchObject(outdated('该房台已换了客人，请核对'))
  expect(await info(room_id)).toEqual(before)

  // The same with her hand card, which somebody else carries by now.
  const turn = (operate: 'close' | 'open') => shop.call('/room/handcard/order', { hand_card_id: token.id, operate })
  const stranger = await shop.stranger()
  expect((await stranger.reply('/room/handcard/order', { hand_card_id: token.id, operate: 'close' })).msg).toBe('数据不存在')
  await turn('close')
  await turn('open')
  const hand_cards = jsonText([token])
  expect(
    await shop.reply('/room/handcard/order', { hand_card_id: token.id, operate: 'close', order_id: token.current_order_id }),
  ).toMatchObject(outdated('手牌303已关牌或已结账'))
  const joined = { hand_card_id: String(token.id), hand_card_orders: String(token.current_order_id) }
  for (const reply of [
    await shop.reply('/room/handcard/commission', { hand_cards }),
    await shop.reply('/room/handcard/payment', { hand_cards, due: '0.00', payment_method: '[]' }),
    await edit(room_id, {}, joined),
  ])
    expect(reply).toMatchObject(outdated('手牌未开牌，或已结账'))
  await turn('close')
  await shop.call('/room/consume/shutdown', { room_id })
})

test('a guest who is no member any more pays as anybody does', async () => {
  const users_id = await member('X')
  const consume_id = await openRoom({ products: [{ product_id: H, number: 1 }] }, { users_id })
  await db.update(users).set({ deleted_at: shop.service.now() }).where(eq(users.id, users_id))
  const { consume } = await info(consume_id)
  expect(consume).toMatchObject({ users_id: '', user: null })
  const payment_method = jsonText([{ id: 4 as const, money: '25.00' }])
  await shop.call('/room/consume/order', {
    consume_id,
    users_id: '',
    due: '25.00',
    payment_method,
    products: jsonText([{ product_id: H }]),
  })
})

test('a card that was good when its holder came still pays when he leaves', async () => {
  shop.setTime('2027-01-31T23:30:00+08:00')
  const users_id = await member('Late')
  const [type] = await db.insert(card_types).values({ store_id: shop.store, type: 3, name: '月卡' }).returning()
  const [held] = await db
    .insert(users_card)
    .values({
      store_id: shop.store,
      users_id,
      card_id: type!.id,
      card_type: 3,
      card: { name: '月卡' } as never,
      end_time: new Date('2027-02-01T00:00:00+08:00'),
    })
    .returning()
  await shop.inside(shop => moveMember(shop, { users_id, field: 'number', card: held!.id, item: T, value: 2, type_name: '办卡' }))
  const products = [{ product_id: T, number: 1 }]
  const early = await openRoom({ products }, { users_id })
  shop.setTime('2027-02-01T00:30:00+08:00')
  const late = await openRoom({ products }, { users_id })
  const due = async (consume_id: Id) => (await shop.call('/room/consume/dealOrder', { consume_id, users_id, secend: 1 })).real_collect
  expect(await due(early)).toBe('0.00')
  expect(await due(late)).not.toBe('0.00')
  const paid = jsonText([{ product_id: T, use_card_id: held!.id }])
  await shop.call('/room/consume/order', { consume_id: early, users_id, due: '0.00', products: paid })
  shop.setTime(start)
})

test('a hand card keeps the staff and add-ons of its units, and is paid without its room', async () => {
  const { id, current_order_id: order_id, order } = await card('202')
  const put = (...products: object[]) =>
    shop.call('/room/handcard/order', { hand_card_id: id, operate: 'order', order_id, products: jsonText(products) })
  const unit = { product_id: H, number: 1 }
  await put({ ...unit, addons: [{ id: label }], staffs: [{ staff_id: B, is_zd: 1 }] }, unit)
  const now = await put({ ...unit, staffs: [] }, { ...unit, staffs: [] }, { product_id: S, number: 2, staffs: [] })
  expect(now.order!.product).toMatchObject([
    { product_id: H, number: 1, addon_price: '2.00', staffs: [{ staff_name: 'B', is_zd: 1 }] },
    { product_id: H, number: 1, addon_price: '0.00', staffs: [] },
    { product_id: S, number: 1 },
    { product_id: S, number: 1 },
    { product_id: timeLine },
  ])
  const stale = { hand_card_id: id, operate: 'order', revision: order!.revision, products: jsonText([]) }
  expect(await shop.reply('/room/handcard/order', stale)).toMatchObject({ data: { reason: 'edited' } })

  const room_id = await openRoom({}, { hand_card_id: String(id) })
  // Its guest is served there, for as long as his services take.
  const { start_time, finished_time } = (await shop.call('/room/platform/info', { id: room_id })).info.room_consume_data!
  expect(finished_time - start_time).toBe(2 * 3600)
  shop.setTime('2027-01-31T09:30:00+08:00')
  const quoted = await shop.call('/room/handcard/commission', { hand_cards: jsonText([now]) })
  expect(quoted.real_collect).toBe('267.00')
  expect(quoted.hand_card[0]!.order.product[0]).toMatchObject({ price: '27.00', staffs: [{ staff_id: B, is_zd: 1, money: '1.35' }] })
  const settled = await shop.call('/room/handcard/payment', {
    hand_cards: jsonText(quoted.hand_card),
    due: '260.00',
    discount: '7',
    remark: '老客',
    payment_method: jsonText([{ id: 4, money: '260.00' }]),
  })
  expect((await shop.call('/room/handcard/detail', { id })).info.order).toBeNull()

  // Those it came with are still there: after a refund it goes with them again.
  await shop.inside(shop => refund(shop, settled.id))
  const { hand_card } = await info(room_id)
  expect(hand_card).toMatchObject([{ id }])

  // Once another guest has it, they pay for what was on it.
  const again = await shop.call('/room/handcard/commission', { hand_cards: jsonText(hand_card) })
  const { id: bill } = await shop.call('/room/handcard/payment', {
    hand_cards: jsonText(again.hand_card),
    due: again.real_collect,
    payment_method: jsonText([{ id: 4, money: again.real_collect }]),
  })
  await shop.call('/room/handcard/order', { hand_card_id: id, operate: 'open' })
  await shop.inside(shop => refund(shop, bill))
  expect(await info(room_id)).toMatchObject({ room_consume: { total: '267.00', charge: '15.00' }, hand_card: [] })
  shop.setTime(start)
})

test('hand cards that were paid together are paid together again after a refund, though the next guest has one of them', async () => {
  const guests = [await card('301'), await card('302')]
  for (const { id, current_order_id: order_id } of guests)
    await shop.call('/room/handcard/order', {
      hand_card_id: id,
      operate: 'order',
      order_id,
      products: jsonText([{ product_id: S, number: 1 }]),
    })
  await shop.call('/room/handcard/form', { id: guests[1]!.id, price_config_id: '' })
  shop.setTime('2027-01-31T09:30:00+08:00')
  const quoted = await shop.call('/room/handcard/commission', { hand_cards: jsonText(guests) })
  const money = quoted.real_collect
  const { id: bill } = await shop.call('/room/handcard/payment', {
    hand_cards: jsonText(quoted.hand_card),
    due: money,
    payment_method: jsonText([{ id: 4, money }]),
  })
  expect(await shop.call('/log/info', { id: bill })).toMatchObject({ extra: '手牌301、302' })
  await shop.call('/room/handcard/order', { hand_card_id: guests[0]!.id, operate: 'open' })
  await shop.inside(shop => refund(shop, bill))
  const { list } = await shop.call('/room/handcard/list', { hand_card_id: String(guests[1]!.id) })
  expect(list[0]!.order!.product).toMatchObject([{ product_id: S }, { product_id: S }, { product_id: timeLine, total: '15.00' }])
  expect((await shop.call('/room/handcard/commission', { hand_cards: jsonText(list) })).real_collect).toBe(money)
  shop.setTime(start)
})

test('guests order by the code of their room; what they pay at once stays paid, and goes back when it is refunded', async () => {
  const room_id = await openRoom()
  const [row] = await db.select().from(room).where(eq(room.id, room_id))
  const order = async (items: string, code = `https://shop.example/${codeText(row!)}`) => {
    const { list } = await shop.sandbox<{ list: { what: string }[] }>('acts')
    const place = list.findIndex(({ what }) => what === '扫码点单')
    return (await shop.sandbox<{ msg: string }>(`act/${place}`, { store: shop.store, sent: { code, items } })).msg
  }
  expect([await order('H'), await order('H'), await order('Q')]).toEqual(['', '', '没有Q'])
  expect(await order('H', `room/${shop.store}/${room_id}`)).toBe('点单码无效')
  expect((await info(room_id)).room_consume).toMatchObject({ total: '50.00', products: [{ product_id: H, number: 2, paid: 0 }] })

  await shop.call('/edit/profile', { qrcode_order_pay: 1 })
  expect((await shop.call('/store/info')).info.qrcode_order_pay).toBe(1)
  expect(await order('T')).toBe('')
  expect((await info(room_id)).room_consume.products).toHaveLength(1)
  const charges = () => db.select().from(sandbox_charge).where(isNotNull(sandbox_charge.token)).orderBy(sandbox_charge.created_at)
  await expect.poll(charges).toMatchObject([{ amount: '80.00', status: 'waiting' }])
  // Its price is changed while he pays.
  await db.update(product).set({ price: '90.00' }).where(eq(product.id, T))
  await shop.sandbox(`charge/${(await charges())[0]!.id}`, { status: 'paid' })
  await expect.poll(async () => (await info(room_id)).room_consume.products).toMatchObject([{ paid: 0 }, { product_id: T, paid: 1 }])
  await db.update(product).set({ price: '80.00' }).where(eq(product.id, T))

  expect(await shop.reply('/room/consume/shutdown', { room_id })).toMatchObject({ code: -1 })
  // Whoever serves it is chosen now or at the checkout, and earns by it with the bill of the room.
  await edit(room_id, { products: [{ product_id: T, number: 1, paid: 1, staff: [{ staff_id: A, is_zd: 0 }] }] })
  expect(await edit(room_id, { products: [{ product_id: H, number: 1 }] })).toMatchObject({ code: 0 })
  const quoted = await shop.call('/room/consume/dealOrder', { consume_id: room_id })
  expect(quoted).toMatchObject({
    real_collect: '25.00',
    products: [
      { product_id: T, paid: 1, price: '80.00', staffs: [{ staff_id: A }] },
      { product_id: H, paid: 0 },
    ],
  })

  // Both bills are taken back, the guest's first: nothing in the room is paid.
  const settled = await shop.call('/room/consume/order', {
    consume_id: room_id,
    due: '25.00',
    payment_method: jsonText([{ id: 4, money: '25.00' }]),
    products: jsonText([{ product_id: T, staff_arr: [{ staff_id: B, is_zd: 0 }] }, { product_id: H }]),
  })
  // Its receipt says so, whenever it is printed.
  expect(await shop.call('/log/infoPc', { id: settled.id })).toMatchObject({
    prepaid: [{ name: 'T', money: '80.00' }],
    product: [{ product: { name: 'H' } }],
    commission: [{ name: 'B', achievement: '80.00' }],
  })
  const [sale] = await db.select().from(records).where(eq(records.real_collect, '80.00'))
  await shop.inside(shop => refund(shop, sale!.id))
  expect((await shop.call('/log/infoPc', { id: settled.id })).commission).toEqual([])
  await shop.inside(shop => refund(shop, settled.id))
  expect((await info(room_id)).room_consume).toMatchObject({ total: '105.00', products: [{ paid: 0 }, { paid: 0 }] })
  await shop.followPayments()
  expect(await charges()).toMatchObject([{ status: 'returned' }])

  // Whoever pays once the store has been emptied has his money back at once.
  expect(await order('T')).toBe('')
  await expect.poll(charges).toHaveLength(2)
  await db.delete(guest_order).where(eq(guest_order.order_id, (await info(room_id)).room_consume.id))
  await shop.sandbox(`charge/${(await charges())[1]!.id}`, { status: 'paid' })
  await expect.poll(async () => (await shop.followPayments(), await charges())).toMatchObject([{}, { status: 'returned' }])
  await shop.call('/room/consume/shutdown', { room_id })
})
