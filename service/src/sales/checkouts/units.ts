// The units of a stored order as phones send them back, with what was changed on them.
import type { QuotedStaff, QuotedUnit, SettledStaff, SettledUnit } from '@velmora/contract/sales/orders'
import type { Id } from '@velmora/contract/wire'
import { z } from 'zod'
import { flag, id, json, lines, maybe, money, text } from '../../platform/input'
import type { Staff } from '../../staff/earnings'
import type { Bill } from '../types'

/** Takes out the first that fits. */
export function takeFirst<Row>(rows: Row[], fits: (row: Row) => boolean): Row | undefined {
  const at = rows.findIndex(fits)
  return at < 0 ? undefined : rows.splice(at, 1)[0]
}

/** The labels of a line, or their ids: a list, its JSON text, or nothing. */
export const sentAddons = json(lines(z.union([z.object({ id }), id.transform(id => ({ id }))])), []).optional()

/** Staff as a phone sends them. Where it does not say whether the customer asked for somebody, `before` says it. */
export const withAskedFor = (staffs: SettledStaff[], before: Staff[]): Staff[] =>
  staffs.map(({ staff_id, money, is_zd = before.find(one => one.staff_id === staff_id)?.is_zd ?? 0 }) => ({
    staff_id,
    is_zd,
    self: 0,
    money,
  }))

export const quotedStaff = z
  .looseObject({ staff_id: id, is_zd: maybe(flag), money: maybe(money), typed: flag.optional(), commission: z.unknown().optional() })
  .transform(({ staff_id, is_zd, money, commission, typed = commission && Number(money) ? 1 : 0 }) => ({
    staff_id,
    is_zd,
    money: typed ? (money ?? '0.00') : undefined,
  }))
export const quotedUnit = z.object({
  product_id: id,
  number: z.number().optional(),
  price: maybe(money),
  typed: flag.optional(),
  addons: sentAddons,
  staffs: lines(quotedStaff).optional(),
})
/** A first quote has neither typed prices nor typed amounts. */
export const forFirstQuote = <Unit extends QuotedUnit>(units: Unit[]): Unit[] =>
  units.map(one => ({ ...one, typed: one.typed ?? 0, staffs: one.staffs && withoutEarnings(one.staffs) }))
export const withoutEarnings = (staffs: QuotedStaff[]): QuotedStaff[] => staffs.map(who => ({ ...who, money: undefined }))

export const settledStaff = z
  .object({ staff_id: id, is_zd: maybe(flag), money: maybe(money), typed: flag.optional() })
  .transform(({ typed, money, ...one }) => ({ ...one, money: typed === 0 ? undefined : money }))
export const settledUnit = z.object({
  product_id: id,
  number: z.number().optional(),
  addons: sentAddons,
  users_product: z.object({ product_price: maybe(money) }).optional(),
  typed: flag.optional(),
  use_card_id: maybe(id),
  use_coupon_id: maybe(id),
  real_consume: text(20).optional(),
  staff_arr: lines(settledStaff).optional(),
})

/** A unit that is to be paid. */
export interface PaidUnit extends QuotedUnit {
  /** The card that the phone showed for it. */
  card?: Id
  coupon?: Id
  real_consume?: string
}

/** Each unit is paid by whichever of the cards has it that the phone showed. */
export const payingCards = (cards: (Id | '' | undefined)[]): Pick<Bill, 'card' | 'shown'> => {
  const shownCards = cards.flatMap(card => card || [])
  return { card: shownCards.length ? 'auto' : 'none', shown: shownCards }
}

export const paidUnit = ({ users_product, use_card_id, use_coupon_id, staff_arr, ...unit }: SettledUnit): PaidUnit => ({
  ...unit,
  price: users_product?.product_price,
  card: use_card_id || undefined,
  coupon: use_coupon_id || undefined,
  staffs: staff_arr,
})
