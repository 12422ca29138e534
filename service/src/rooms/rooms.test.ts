import { boxSetLine, timeLine, type RoomOrderRoom } from '@velmora/contract/rooms/orders'
import { jsonText, type Id } from '@velmora/contract/wire'
import { eq } from 'drizzle-orm'
import { afterEach, expect, test } from 'vitest'
import { card_types } from '../cards/schema'
import { product } from '../items/schema'
import { moveMember } from '../members/ledger'
import { users_card } from '../members/schema'
import { followPayments } from '../platform/outside/in-app'
import { sandbox_charge } from '../platform/outside/schema'
import { records } from '../sales/schema'
import { audit } from '../sales/settle/audit'
import { refund } from '../sales/settle/refund'
import { exampleShop } from '../sales/testing'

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
  // Whether it is in use, others do not learn.
  expect(await stranger.reply('/room/platform/del', { id })).toMatchObject({ msg: '数据不存在' })
  expect(await stranger.reply('/room/platform/post', { id, status: 2 })).toMatchObject({ msg: '数据不存在' })
  expect(await stranger.reply('/room/handcard/priceConfig/delete', { id: cardRule })).toMatchObject({ msg: '数据不存在' })
  await shop.call('/room/consume/shutdown', { room_id: id })
  await shop.call('/room/platform/post', { id, status: 2 })
  expect(await post({ room_id: id })).toMatchObject({ code: -1, msg: expect.stringContaining('已停用') })
})

test('two phones open a room at once, or want one technician for two: one of them gets it', async () => {
  const room_id = await newRoom()
  const replies = await Promise.all([post({ room_id }), post({ room_id })])
  expect(replies.map(({ code }) => code).sort()).toEqual([-1, 0])

  const rooms = [await newRoom(), await newRoom()]
  const artificers = [{ staff_id: A, is_zd: 1 as const, products: [] }]
  const both = await Promise.all(rooms.map(room_id => post({ room_id, artificers })))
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
  expect((await info(free)).room_consume.total).toBe('30.00')
  await move(free, dear)
  shop.setTime('2027-01-31T11:30:00+08:00')
  expect((await info(dear)).room_consume.total).toBe('45.00')
  await shop.call('/room/consume/shutdown', { room_id: dear })
  shop.setTime(start)
})

test('the turn goes round; who was asked for keeps his place, and who is kept for a line is free again by himself', async () => {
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

  const id = await openRoom({ artificers: [{ staff_id: A, is_zd: 0, products: [{ product_id: S, number: 1 }] }] })
  const busy = (await shop.call('/staff/byJob')).flatMap(group => group.staffs).find(person => person.id === A)!
  expect(busy.busy_time).toBe(new Date('2027-01-31T13:00:00+08:00').getTime() / 1000)
  await shop.call('/room/consume/shutdown', { room_id: id })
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
  await shop.inside(shop => moveMember(shop, { users_id, field: 'number', card: held!.id, item: T, value: 1, type_name: '办卡' }))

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
    hand_card: [{ number: '101', order: { product: [{ product_id: H }, { product_id: timeLine, price: '30.00' }] } }],
  })
  const [box] = await shop.call('/room/consume/cardList', { users_id })
  expect(box).toMatchObject({ id: held!.id, card_id: held!.id })

  // A minute later the customer still pays what he was shown.
  shop.setTime('2027-01-31T10:01:01+08:00')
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
  await shop.call('/room/consume/add/order', { room_id: id, products: jsonText([{ product_id: T, number: 1 }]) })
  expect(await shop.reply('/room/consume/order', bill)).toMatchObject({ code: -1, data: { reason: 'changed' } })
  await edit(id, { products })
  const settled = await shop.call('/room/consume/order', bill)
  expect(settled.use_card).toMatchObject([{ card_id: held!.id, card_surplus_number: 0 }])
  expect(await shop.reply('/room/consume/order', bill)).toMatchObject({ code: -1 })
  expect((await shop.call('/room/handcard/list', { search: '101' })).list[0]!.order).toBeNull()

  await shop.inside(shop => refund(shop, settled.id))
  // Its clock stands where it stood.
  shop.setTime('2027-01-31T18:00:00+08:00')
  expect(await info(id)).toMatchObject({ room_consume: { total: '230.50' }, hand_card: [{ number: '101' }] })
  const again = await shop.call('/room/consume/dealOrder', { ...asked, taohe: jsonText([{ card_id: held!.id }]), secend: 1 })
  expect(again).toMatchObject({ real_collect: '286.00', taohe: [{ card_id: held!.id }] })
  await shop.inside(shop => moveMember(shop, { users_id, field: 'number', card: held!.id, item: T, value: -1, type_name: '手动调整' }))
  const gone = await shop.reply('/room/consume/dealOrder', { ...asked, taohe: jsonText([{ card_id: held!.id }]), secend: 1 })
  expect(gone).toMatchObject({ code: -1, msg: '剩余次数不足' })
  await shop.call('/room/consume/shutdown', { room_id: id })
  shop.setTime(start)
})

test('a hand card keeps the staff and add-ons of its units, and is paid by itself', async () => {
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

  shop.setTime('2027-01-31T09:30:00+08:00')
  const quoted = await shop.call('/room/handcard/commission', { hand_cards: jsonText([now]) })
  expect(quoted.real_collect).toBe('267.00')
  expect(quoted.hand_card[0]!.order.product[0]).toMatchObject({ price: '27.00', staffs: [{ staff_id: B, is_zd: 1, money: '1.35' }] })
  await shop.call('/room/handcard/payment', {
    hand_cards: jsonText(quoted.hand_card),
    due: '260.00',
    discount: '7',
    remark: '老客',
    payment_method: jsonText([{ id: 4, money: '260.00' }]),
  })
  expect((await shop.call('/room/handcard/detail', { id })).info.order).toBeNull()
  shop.setTime(start)
})

test('guests order by the code of their room; what they pay at once stays paid, and goes back when it is refunded', async () => {
  const room_id = await openRoom()
  const order = async (items: string) => {
    const { list } = await shop.sandbox<{ list: { what: string }[] }>('acts')
    const place = list.findIndex(({ what }) => what === '扫码点单')
    return (
      await shop.sandbox<{ msg: string }>(`act/${place}`, { store: shop.store, sent: { code: `room/${shop.store}/${room_id}`, items } })
    ).msg
  }
  expect([await order('H'), await order('H'), await order('Q')]).toEqual(['', '', '没有Q'])
  expect((await info(room_id)).room_consume).toMatchObject({ total: '50.00', products: [{ product_id: H, number: 2, paid: 0 }] })

  await shop.call('/edit/profile', { qrcode_order_pay: 1 })
  expect((await shop.call('/store/info')).info.qrcode_order_pay).toBe(1)
  expect(await order('T')).toBe('')
  expect((await info(room_id)).room_consume.products).toHaveLength(1)
  const charges = () => db.select().from(sandbox_charge)
  await expect.poll(charges).toMatchObject([{ amount: '80.00', status: 'waiting' }])
  await shop.sandbox(`charge/${(await charges())[0]!.id}`, { status: 'paid' })
  await expect.poll(async () => (await info(room_id)).room_consume.products).toMatchObject([{ paid: 0 }, { product_id: T, paid: 1 }])

  expect(await shop.reply('/room/consume/shutdown', { room_id })).toMatchObject({ code: -1 })
  expect(await edit(room_id, { products: [{ product_id: H, number: 1 }] })).toMatchObject({ code: 0 })
  const quoted = await shop.call('/room/consume/dealOrder', { consume_id: room_id })
  expect(quoted).toMatchObject({
    real_collect: '25.00',
    products: [
      { product_id: T, paid: 1, price: '80.00' },
      { product_id: H, paid: 0 },
    ],
  })

  // Both bills are taken back, the guest's first: nothing in the room is paid.
  const settled = await shop.call('/room/consume/order', {
    consume_id: room_id,
    due: '25.00',
    payment_method: jsonText([{ id: 4, money: '25.00' }]),
    products: jsonText([{ product_id: T }, { product_id: H }]),
  })
  const [sale] = await db.select().from(records).where(eq(records.real_collect, '80.00'))
  await shop.inside(shop => refund(shop, sale!.id))
  await shop.inside(shop => refund(shop, settled.id))
  expect((await info(room_id)).room_consume).toMatchObject({ total: '105.00', products: [{ paid: 0 }, { paid: 0 }] })
  await followPayments.run(shop.service)
  expect(await charges()).toMatchObject([{ status: 'returned' }])
  await shop.call('/room/consume/shutdown', { room_id })
})
