// What a customer fetches of his order.
import type { MallHandOver, MallOrder, MallOrderLine, MallStaffRow } from '@velmora/contract/mall/orders'
import { jsonText, type Id } from '@velmora/contract/wire'
import { sentStaff, type LineStaff } from '@/staff/lineStaff'

/** A line while it is handed out: how many, and by whom. */
export interface HandedLine extends MallOrderLine {
  verification: number
  staffList: LineStaff[]
}

export type HandedOrder = Omit<MallOrder, 'order_product'> & { order_product: HandedLine[] }

/** To begin with, everything that is left. */
export const toHandOver = (order: MallOrder): HandedOrder => ({
  ...order,
  order_product: order.order_product.map(line => ({ ...line, verification: line.number - line.checked_num, staffList: [] })),
})

/** As it is posted. */
export function handOverBody({ order_product }: HandedOrder): { products: MallHandOver[]; staff: MallStaffRow[] } {
  const lines = order_product.filter(({ verification }) => Number(verification) > 0)
  return {
    products: lines.map(({ product, verification, staffList }) => ({
      product_id: product.id,
      number: Number(verification),
      staff: staffList.map(({ id }) => id),
    })),
    staff: lines.flatMap(({ product, staffList }) =>
      staffList.map(({ id, is_zd, money, typed = 0 }) => ({
        product_id: product.id,
        staff_id: id,
        money: String(money ?? ''),
        typed,
        is_zd: Number(is_zd) === 1 ? 1 : 0,
      })),
    ),
  }
}

/** What those who hand it out are rewarded for. */
export const rewardedWork = (order_id: Id, lines: Pick<HandedLine, 'product' | 'verification' | 'staffList'>[]) => ({
  type: 'check' as const,
  order_id,
  products: jsonText(
    lines.map(({ product, verification, staffList }) => ({
      product_id: product.id,
      number: Number(verification),
      addons: [],
      staff: sentStaff(staffList),
    })),
  ),
})
