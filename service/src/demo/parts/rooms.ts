// The demo shop's rooms and hand cards, and who is in them today.
import { CardKind } from '@velmora/contract/codes'
import { boxSetLine, type RoomOrderRoom } from '@velmora/contract/rooms/orders'
import { minute } from '@velmora/contract/time'
import { and, desc, eq, gt, isNotNull, isNull } from 'drizzle-orm'
import { users, users_card } from '../../members/schema'
import { operateOn } from '../../rooms/hand-cards'
import { postOrders } from '../../rooms/orders'
import { atTime } from '../calendar'
import type { DemoCall, DemoInside } from '../calls'

const floor: Record<string, string[]> = {
  护理间: ['百合', '茉莉', '栀子', '玉兰', '海棠', '双人间'],
  休息区: ['1号位', '2号位', '3号位', '4号位'],
}

export async function fillRooms(call: DemoCall, inside: DemoInside) {
  const rule = { minutes: 60, unit_minute: 0, add_minutes: 15 }
  await call('/room/priceConfig/form', { ...rule, name: '双人间按小时', price: '68' })
  await call('/room/handcard/priceConfig/form', { ...rule, name: '休息按小时', price: '20' })
  const [hourly] = (await call('/room/priceConfig/list')).list
  const [resting] = (await call('/room/handcard/priceConfig/list')).list

  for (const [sort, name] of Object.keys(floor).entries()) await call('/room/platform/area/post', { name, sort: sort + 1 })
  const { list: areas } = await call('/room/platform/area')
  for (const { id: area_id, name: area } of areas)
    for (const [sort, name] of floor[area]!.entries()) {
      const served = area === '护理间' && name !== '双人间' && { duration: 1, duration_type: 1, minute: 10 }
      await call('/room/platform/post', { name, area_id, sort, ...served, price_config_id: name === '双人间' ? hourly!.id : '' })
    }
  for (let number = 1; number <= 8; number++) await call('/room/handcard/form', { number: `A${number}`, price_config_id: resting!.id })

  const { all } = await call('/room/platform/all')
  const { list: items } = await call('/product', { limit: 1000 })
  const services = items.filter(({ type, duration }) => type === 2 && duration >= 60)
  const drinks = items.filter(({ type, price }) => type === 1 && Number(price) < 60)
  const { all: everybody } = await call('/staff/all')
  const people = everybody.filter(({ job }) => job?.name === '美容师')
  const { list: cards } = await call('/room/handcard/list')
  const room = (name: string) => all.flatMap(area => area.room).find(room => room.name === name)!.id

  await inside(async shop => {
    const [member] = await shop.tx
      .select({ id: users.id })
      .from(users)
      .where(isNotNull(users.dissipate_date))
      .orderBy(desc(users.dissipate_date))
      .limit(1)
    const [holder] = await shop.tx
      .select({ id: users_card.users_id })
      .from(users_card)
      .where(and(eq(users_card.card_type, CardKind.boxSet), gt(users_card.surplus_number, 0), isNull(users_card.deleted_at)))
      .orderBy(desc(users_card.id))
      .limit(1)
    const since = (minutes: number) => atTime(shop, new Date(shop.now().getTime() - minutes * minute))
    const open = (minutes: number, order: RoomOrderRoom, users_id?: number, hand_card_id?: string) =>
      postOrders(since(minutes), { rooms: [order], users_id, hand_card_id, remark: '' })
    const serve = (place: number, is_zd: 0 | 1, service = place) => ({
      staff_id: people[place]!.id,
      is_zd,
      products: [{ product_id: services[service]!.id, number: 1 }],
    })

    await open(35, { room_id: room('百合'), artificers: [serve(0, 1)] }, member!.id)
    await open(75, { room_id: room('栀子'), artificers: [serve(1, 0)] })
    for (const { id: hand_card_id } of cards.slice(0, 3)) await operateOn(since(50), { hand_card_id, operate: 'open' })
    const tea = drinks.slice(0, 2).map(({ id }) => ({ product_id: id, number: 2 }))
    await open(50, { room_id: room('双人间'), products: [...tea, { product_id: boxSetLine, number: 1 }] }, holder!.id, String(cards[0]!.id))
    await open(20, { room_id: room('2号位'), products: tea.slice(0, 1) })
  })
}
