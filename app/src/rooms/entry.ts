// A room that is about to be opened, with what has been chosen for it.
import type { PostedLine, Serving } from '@velmora/contract/rooms/orders'
import type { RoomTable } from '@velmora/contract/rooms/places'
import type { CartLine } from '@/items/choose/useCart'
import { servingOf, type StaffChoice } from './serving'

/** One of an item. */
export interface EntryLine extends CartLine {
  staffs?: StaffChoice[]
}

export interface RoomEntry extends RoomTable {
  /** The name of its area. */
  region: string
  products: EntryLine[]
  artificers: (StaffChoice & { products: EntryLine[] })[]
}

export const postedLine = ({ id, number, addons = [], staffs }: EntryLine): PostedLine => ({
  product_id: id,
  number: Number(number),
  addons: addons.map(({ id }) => ({ id })),
  staff: staffs?.map((one): Serving => servingOf(one)),
})
