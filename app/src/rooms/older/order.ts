// An order of the older flow while it is put together: nothing is stored before it is placed.
import type { OrderLine, RoomOrderRoom } from '@velmora/contract/rooms/orders'
import type { Id } from '@velmora/contract/wire'
import type { CartLine } from '@/items/choose/useCart'
import type { RoomEntry } from '../entry'

export interface OlderLine extends CartLine {
  /** Who serves it: their ids, and their names in the same order. */
  staff: Id[]
  staffName: string[]
}

export interface OlderRoom extends RoomEntry {
  list: OlderLine[]
}

export const withoutStaff = <Line extends CartLine>(lines: Line[]) => lines.map(line => ({ ...line, staff: [], staffName: [] }))

export const roomOf = (room_id: Id, lines: OlderLine[]): RoomOrderRoom => ({
  room_id,
  products: lines.map(({ id, number, addons = [], staff }) => ({
    product_id: id,
    number: Number(number),
    addons: addons.map(({ id }) => ({ id })),
    staff: staff.map(staff_id => ({ staff_id, is_zd: 0 })),
  })),
})

/** A line of a cart, as a running order has it. */
export const orderLine = ({ id, uuid, type, name, attr_name, image, price, number, addons = [] }: CartLine, place: number): OrderLine => ({
  id: place + 1,
  product_id: id,
  product: { id, uuid, type, name, attr_name, image, price },
  number: Number(number),
  total: price,
  addons,
  addon_price: '0.00',
  staffs: [],
  paid: 0,
})
