// What an order has already, as the cart of a picker.
import type { SkuRow } from '@velmora/contract/items/products'
import type { OrderLine } from '@velmora/contract/rooms/orders'
import type { CartLine } from '@/items/choose/useCart'
import { labelled } from '@/items/choose/variants'
import type { EntryLine } from './entry'

/** A line of a running order, or of one that is still to be opened. */
export type PickedLine = OrderLine | EntryLine

const cartLine = (line: PickedLine): CartLine =>
  'product' in line ? { ...labelled(line.product as SkuRow, line.addons), number: line.number } : line

/** Lines that are alike make one. */
export function cartOf(lines: PickedLine[]): CartLine[] {
  const cart: CartLine[] = []
  for (const line of lines.map(cartLine)) {
    const like = cart.find(one => one.id === line.id && (one.addon_id ?? '') === (line.addon_id ?? ''))
    if (like) like.number = Number(like.number) + Number(line.number)
    else cart.push({ ...line })
  }
  return cart
}
