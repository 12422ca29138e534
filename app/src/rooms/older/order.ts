// An order of the older flow while it is put together: nothing is stored before it is placed.
import { asMoney, Decimal, sum } from '@velmora/contract/money'
import type { RoomOrderRoom } from '@velmora/contract/rooms/orders'
import type { Id, Money } from '@velmora/contract/wire'
import type { RoomEntry } from '../entry'

export interface OlderLine {
  id: Id
  name: string
  image: string
  price: Money
  number: number | string
  addons?: { id: Id }[]
  /** Who serves it: their ids, and their names in the same order. */
  staff: Id[]
  staffName: string[]
}

export interface OlderRoom extends RoomEntry {
  list: OlderLine[]
}

export const totalOf = (lines: Pick<OlderLine, 'price' | 'number'>[]): Money =>
  asMoney(sum(lines.map(({ price, number }) => new Decimal(price).times(Number(number) || 0))))

export const roomOf = (room_id: Id, lines: OlderLine[]): RoomOrderRoom => ({
  room_id,
  products: lines.map(({ id, number, addons = [], staff }) => ({
    product_id: id,
    number: Number(number),
    addons: addons.map(({ id }) => ({ id })),
    staff: staff.map(staff_id => ({ staff_id, is_zd: 0 })),
  })),
})
