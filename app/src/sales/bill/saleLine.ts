import { cents } from '@velmora/contract/money'
import type { SentLine, SoldLine } from '@velmora/contract/sales/bill'
import type { StaffArrRow } from '@velmora/contract/sales/checkouts'
import type { HeldLine, HeldStaff } from '@velmora/contract/sales/held'
import { jsonText, type Flag, type Id, type JsonText, type Money } from '@velmora/contract/wire'
import { unitByUnit, type CartLine } from '@/items/choose/useCart'
import { storage } from '@/platform/storage'
import { sentStaff, type LineStaff } from '@/staff/lineStaff'

/** A line of a bill that is being made out. */
export interface SaleLine {
  id: Id
  name: string
  image?: string
  type?: number
  attr_name?: string
  addon_name?: string
  addons?: { id: Id; name: string; price: Money }[]
  /** Of one unit: what is charged, and what it was before that was changed. */
  price: Money
  old_price?: Money
  /** 1: the price was changed by hand. */
  typed?: Flag
  number: number | string
  staff: LineStaff[]
}

/** What is in the cart becomes a bill, unit by unit where the store serves and rewards them so. */
export function saleLines(cart: CartLine[], split = !!storage.get('goods_number_switch')): SaleLine[] {
  const units = split ? unitByUnit(cart) : cart
  // A bill has room for 500.
  const lines = units.length > 500 ? cart : units
  return lines.map(line => ({ ...line, number: cents(line.number).toNumber(), old_price: line.price, staff: [] }))
}

const addonIds = ({ addons = [] }: SaleLine) => addons.map(({ id }) => id)

const sentLine = (line: SaleLine) => ({
  id: line.id,
  number: Number(line.number),
  price: line.price,
  addons: addonIds(line),
  typed: line.typed ?? 0,
})

/** What a price is asked for. */
export const quotedLines = (lines: SaleLine[]): JsonText<SentLine[]> =>
  jsonText(lines.map(line => ({ ...sentLine(line), staff: sentStaff(line.staff) })))

export const sentLines = (lines: SaleLine[]): JsonText<SoldLine[]> =>
  jsonText(lines.map(line => ({ ...sentLine(line), price1: line.old_price, staff: line.staff.map(({ id }) => id) })))

const sentReward = (staff: LineStaff) => {
  const { id: staff_id, is_zd, self } = sentStaff([staff])[0]!
  return { staff_id, is_zd, self, money: String(staff.money ?? ''), achievement: staff.achievement || 0, typed: staff.typed ?? 0 }
}

/** Who served each line. On one of which nothing is left he would pass for somebody who served the next with the same item. */
export const staffOfLines = (lines: SaleLine[], priceOf = (line: SaleLine) => line.price): JsonText<StaffArrRow[]> =>
  jsonText(
    lines
      .filter(({ number }) => Number(number) > 0)
      .flatMap(line =>
        line.staff.map(one => ({ product_id: line.id, product_price: priceOf(line), number: Number(line.number), ...sentReward(one) })),
      ),
  )

/** Who served a bill without lines; there working alone is not rewarded. */
export const staffOfBill = (staff: LineStaff[]): JsonText<StaffArrRow[]> =>
  jsonText(staff.map(one => ({ ...sentReward(one), self: undefined })))

/** What is kept of a bill that is put aside: it is priced anew when it is taken up. */
export const heldLines = (lines: SaleLine[]): JsonText<HeldLine[]> =>
  jsonText(lines.map(line => ({ product_id: line.id, number: Number(line.number), addons: addonIds(line), staffs: sentStaff(line.staff) })))
export const heldStaff = (staff: LineStaff[]): JsonText<HeldStaff[]> => jsonText(sentStaff(staff))

/** Puts those who served the whole bill on each of its lines, and takes off who no longer did. `keepStaff`: who is on a line already stays as he is. */
export function serveAll(lines: Pick<SaleLine, 'staff'>[], everybody: LineStaff[], dropped: LineStaff[] = [], keepStaff = false) {
  for (const line of lines) {
    const stay = line.staff.filter(({ id }) => !dropped.some(one => one.id === id))
    line.staff = [...new Map([...stay, ...everybody, ...(keepStaff ? stay : [])].map(one => [one.id, one])).values()]
  }
}
