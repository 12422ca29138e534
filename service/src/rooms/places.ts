// The rooms and tables of a store, by area, with what runs on them.
import type { AreaRecord, PlaceCalls, RoomArea, RoomTable } from '@velmora/contract/rooms/places'
import type { Id, PagedList, PageQuery } from '@velmora/contract/wire'
import { and, asc, eq, type SQL } from 'drizzle-orm'
import { z } from 'zod'
import { lockStore } from '../platform/chain'
import { pageOf } from '../platform/database/lists'
import { checkRow, deleteRow, ownRows, saveRow } from '../platform/database/rows'
import { calls } from '../platform/http/calls'
import { count, id, maybe, oneOrTwo, page, text } from '../platform/input'
import { codePicture } from '../platform/qr'
import { notFound, refuse, type Shop } from '../platform/shop'
import { changeCharges } from './change'
import { ordersWhere, roomOrder, running, timingOf } from './read'
import { checkRule, timing } from './rules'
import { price_config, room, room_area, room_order, ruleColumns } from './schema'

/** What the code of a room says, by which guests order. */
export const codeText = ({ store_id, id, secret }: Pick<typeof room.$inferSelect, 'store_id' | 'id' | 'secret'>) =>
  `room/${store_id}/${id}/${secret}`

async function roomsWhere(shop: Shop, condition?: SQL): Promise<RoomTable[]> {
  const rows = await shop.tx
    .select({ room, area: { id: room_area.id, name: room_area.name }, rule: ruleColumns })
    .from(room)
    .leftJoin(room_area, eq(room_area.id, room.area_id))
    .leftJoin(price_config, eq(price_config.id, room.price_config_id))
    .where(and(ownRows(shop, room), condition))
    .orderBy(asc(room.sort), asc(room.id))
  const orders = await ordersWhere(shop, running)
  const now = shop.now()
  return rows.map(({ room, area, rule }) => {
    const { id, name, sort, status } = room
    const order = orders.find(({ row }) => row.room_id === id)
    const cards = orders.filter(({ row }) => row.with_id && row.with_id === order?.row.id)
    return {
      id,
      name,
      sort,
      status,
      ...timingOf(room, rule as RoomTable['price_config']),
      area_id: area?.id ?? 0,
      area_name: area?.name ?? '',
      room_consume: order?.row.id ?? 0,
      room_consume_data: order ? roomOrder(order, now, cards) : null,
    }
  })
}

export const roomInfo = async (shop: Shop, id: Id) => (await roomsWhere(shop, eq(room.id, id)))[0] ?? refuse(notFound)

async function withCode(shop: Shop, { id }: { id: Id }) {
  const info = await roomInfo(shop, id)
  const [row] = await shop.tx.select().from(room).where(eq(room.id, id))
  return { info: { ...info, qrcode: codePicture(codeText(row!)) } }
}

const selectAreas = ({ tx }: Shop) => tx.select({ id: room_area.id, name: room_area.name, sort: room_area.sort }).from(room_area)
const bySort = [asc(room_area.sort), asc(room_area.id)]

/** Rooms without an area come last. */
async function roomsByArea(shop: Shop, { status }: { status?: 1 | 2 }): Promise<{ all: RoomArea[] }> {
  const rooms = await roomsWhere(shop, status && eq(room.status, status))
  const named = await selectAreas(shop)
    .where(ownRows(shop, room_area))
    .orderBy(...bySort)
  return {
    all: [...named, { id: 0, name: '未分区', sort: 0 }].map(area => ({
      ...area,
      room: rooms.filter(({ area_id }) => area_id === area.id),
    })),
  }
}

async function areaList(shop: Shop, sent: PageQuery): Promise<PagedList<AreaRecord>> {
  return pageOf(shop, room_area, ownRows(shop, room_area), sent, { order: bySort, rows: selectAreas(shop) })
}

/** Once its rooms have been moved, nothing names an area any more. */
async function deleteArea(shop: Shop, { id }: { id: Id }) {
  await deleteRow(shop, room_area, id)
  await shop.tx
    .update(room)
    .set({ area_id: null })
    .where(and(eq(room.area_id, id), eq(room.store_id, shop.store)))
  return null
}

const noName = '名称不能为空'
const form = z
  .object({
    name: text(50, 1, noName),
    area_id: count,
    sort: count,
    status: oneOrTwo,
    ...timing,
  })
  .partial()
  .extend({ id: maybe(id) })

const checkFree = async (shop: Shop, id: Id) => {
  await lockStore(shop.tx, shop.store)
  if (await shop.tx.$count(room_order, and(eq(room_order.room_id, id), running))) refuse('该房台正在使用，请先结账或关台')
}

async function saveRoom(shop: Shop, { id, area_id, ...fields }: z.output<typeof form>) {
  if (!id && !fields.name) refuse(noName)
  await checkRow(shop, room_area, area_id)
  await checkRule(shop, fields.price_config_id, 0)
  if (id && fields.price_config_id !== undefined && fields.price_config_id !== (await roomInfo(shop, id)).price_config_id)
    await changeCharges(shop, eq(room_order.room_id, id))
  await saveRow(shop, room, id, { ...fields, area_id: area_id === 0 ? null : area_id })
  if (id && fields.status === 2) await checkFree(shop, id)
  return null
}

async function deleteRoom(shop: Shop, { id }: { id: Id }) {
  await deleteRow(shop, room, id)
  await checkFree(shop, id)
  return null
}

async function saveArea(shop: Shop, { id, ...fields }: { id?: Id; name?: string; sort?: number }) {
  if (!id && !fields.name) refuse(noName)
  await saveRow(shop, room_area, id, fields)
  return null
}

const right = 'roomConsume'
const one = z.object({ id })

export default calls<PlaceCalls>({
  '/room/platform/all': { right, input: z.object({ status: maybe(oneOrTwo) }), run: roomsByArea },
  '/room/platform/info': { right, input: one, run: withCode },
  '/room/platform/post': { writes: true, right, input: form, run: saveRoom },
  '/room/platform/del': { writes: true, right, input: one, run: deleteRoom },
  '/room/platform/area': { right, input: z.object(page), run: areaList },
  '/room/platform/area/info': {
    right,
    input: one,
    run: async (shop, { id }) => ({
      info: (await selectAreas(shop).where(and(eq(room_area.id, id), ownRows(shop, room_area))))[0] ?? refuse(notFound),
    }),
  },
  '/room/platform/area/post': {
    writes: true,
    right,
    input: z
      .object({ name: text(50, 1, noName), sort: count })
      .partial()
      .extend({ id: maybe(id) }),
    run: saveArea,
  },
  '/room/platform/area/del': { writes: true, right, input: one, run: deleteArea },
})
