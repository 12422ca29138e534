// The units of a stored order, as they go back to be priced and paid, and their staff, as the editors know them.
import { asMoney } from '@velmora/contract/money'
import type { PricedUnit, QuotedUnit, SettledStaff, SettledUnit, UnitStaff } from '@velmora/contract/sales/orders'
import type { LineStaff } from '@/staff/lineStaff'

export const quotedUnit = ({ product_id, price, typed, addons, staffs }: PricedUnit): QuotedUnit => ({
  product_id: product_id!,
  price,
  typed,
  addons,
  staffs,
})

export const settledUnit = ({ product_id, number, price, typed, addons, staffs, use_card, use_coupon_id }: PricedUnit): SettledUnit => ({
  product_id: product_id!,
  number,
  typed,
  addons,
  use_coupon_id,
  users_product: { product_price: price },
  use_card_id: use_card?.id ?? '',
  staff_arr: staffs.map(servedBy),
})

export const servedBy = ({ staff_id, is_zd, money, typed }: UnitStaff): SettledStaff => ({ staff_id, is_zd, money, typed })

export const lineStaff = ({ staff_id, name, is_zd, money, typed, commission }: UnitStaff): LineStaff => ({
  id: staff_id,
  name,
  is_zd,
  money,
  typed,
  achievement: commission?.achievement,
})

export function unitStaff({ id, name, is_zd, money, typed = 0, achievement }: LineStaff): UnitStaff {
  const earned = { money: asMoney(Number(money) || 0), achievement: asMoney(Number(achievement) || 0) }
  return { id, staff_id: id, name, is_zd: Number(is_zd) ? 1 : 0, self: 0, money: earned.money, typed, commission: { name, ...earned } }
}
