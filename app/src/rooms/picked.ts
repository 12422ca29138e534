// What an order has already, as the cart of a picker.
import type { SkuRow } from '@velmora/contract/items/products'
import { sum } from '@velmora/contract/money'
import type { OrderLine } from '@velmora/contract/rooms/orders'
import { countOf, type CartLine } from '@/items/choose/useCart'
import { withLabels } from '@/items/choose/variants'
import type { EntryLine } from './entry'

/** A line of a running order, or of one that is still to be opened. */
export type PickedLine = OrderLine | EntryLine

const cartLine = (line: PickedLine): CartLine =>
  'product' in line ? { ...withLabels(line.product as SkuRow, line.addons), number: line.number } : line

const sameLine = (cart: CartLine[], line: CartLine) =>
  cart.find(one => one.id === line.id && (one.addon_id ?? '') === (line.addon_id ?? ''))

/** Lines that are alike make one. */
export function cartOf(lines: PickedLine[]): CartLine[] {
  const cart: CartLine[] = []
  for (const line of lines.map(cartLine)) {
    const same = sameLine(cart, line)
    if (same) same.number = countOf([same, line])
    else cart.push({ ...line })
  }
  return cart
}

/** Applies what was put into a cart, or taken out of it, to what the order has by now. */
export function mergeCarts(cart: CartLine[], from: CartLine[], to: CartLine[]): CartLine[] {
  const units = (lines: CartLine[], line: CartLine) => sum([sameLine(lines, line)?.number ?? 0])
  const all = [...to, ...cart.filter(line => !sameLine(to, line))]
  return all.map(line => ({ ...line, number: Math.max(0, units(to, line).plus(units(cart, line)).minus(units(from, line)).toNumber()) }))
}
