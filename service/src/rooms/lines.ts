// The lines of orders: as phones post them, as they are kept, and as phones see them.
import { ProductKind } from '@velmora/contract/codes'
import { boxSetLine, timeLine, type OrderLine, type PostedLine, type Serving, type ServingStaff } from '@velmora/contract/rooms/orders'
import type { Id, Money } from '@velmora/contract/wire'
import { inArray } from 'drizzle-orm'
import { z } from 'zod'
import type { Prices } from '../items/catalogue'
import { firstImage, labels, product } from '../items/schema'
import { idsOf } from '../platform/database/rows'
import { flag, id, lines, money, wrongNumber } from '../platform/input'
import { asMoney, Decimal, sum } from '../platform/money'
import { refuse, type Shop } from '../platform/shop'
import { sentAddons } from '../sales/checkouts/units'
import { catalogueOf } from '../sales/price/quote'
import { staffByIds } from '../staff/staff'
import type { StoredLine } from './schema'

/** An item, or the service that a box set will pay. */
export const itemId = z.coerce
  .number()
  .int()
  .refine(id => id > 0 || id === boxSetLine)

export const serving = z.object({ staff_id: id, is_zd: flag })
const server = z.union([id.transform((staff_id): Serving => ({ staff_id, is_zd: 0 })), serving])

/** How many; of what is weighed, how much. */
export const quantity = money.transform(Number).pipe(z.number().max(99_999, wrongNumber))

/** Phones send names and pictures along. */
export const sentLine = z.object({
  product_id: itemId,
  number: quantity,
  addons: sentAddons,
  staff: lines(server).optional(),
  paid: flag.optional(),
})

export const sameAddons = (some: Id[], others: Id[]) => some.length === others.length && some.every(id => others.includes(id))

const sameAsked = ({ asked: some }: Pick<StoredLine, 'asked'>, { asked: other }: Pick<StoredLine, 'asked'>) =>
  some?.price === other?.price && some?.vip_price === other?.vip_price

/** With what was agreed on for those who served it before. */
const serversOf = (staff: Serving[], before?: StoredLine) =>
  staff.map(one => ({ ...before?.staffs.find(({ staff_id }) => staff_id === one.staff_id), ...one }))

/** Weights stay exact: 1.1 and 2.2 are 3.3. */
const plus = (number: number, added: number) => new Decimal(number).plus(added).toNumber()

/**
 * What was posted in the place of `before`. Lines that are sent without their staff or add-ons have those of lines like them, as far
 * as these go; what guests have paid stays, with whoever serves it by now.
 */
export function replaceLines(before: StoredLine[], posted: PostedLine[], prices: Prices = () => undefined): StoredLine[] {
  const unpaidBefore = before.filter(line => line.paid === undefined)
  const postedPaid = posted.filter(line => line.paid)
  const replaced: StoredLine[] = []
  for (const { product_id, number, staff, paid, ...line } of posted) {
    if (paid || product_id === timeLine) continue
    const addons = line.addons && idsOf(line.addons)
    const isLike = (one: StoredLine) => one.product_id === product_id && (!addons || sameAddons(one.addons, addons))
    const known = unpaidBefore.find(isLike)
    const staffs = serversOf(staff ?? [], known)
    const asked = (staff && known?.asked) ?? prices(product_id)
    const added = { product_id, addons: addons ?? known?.addons ?? [], staffs, asked, price: staff && known?.price }
    let rest = number
    for (let at, unmatched = number; unmatched && (at = unpaidBefore.findIndex(isLike)) >= 0;) {
      const like = unpaidBefore[at]!
      const same = Math.min(unmatched, like.number)
      unpaidBefore.splice(at, 1, ...(like.number > same ? [{ ...like, number: plus(like.number, -same) }] : []))
      unmatched = plus(unmatched, -same)
      if (staff) continue
      replaced.push({ ...like, number: same })
      rest = plus(rest, -same)
    }
    const unserved = staff
      ? undefined
      : replaced.find(one => isLike(one) && sameAddons(one.addons, added.addons) && sameAsked(one, added) && !one.staffs.length)
    if (unserved) unserved.number = plus(unserved.number, rest)
    else if (rest) replaced.push({ ...added, number: rest })
  }
  const paid = before.filter(line => line.paid !== undefined)
  return [...paid.map((line, at) => ({ ...line, staffs: serversOf(postedPaid[at]?.staff ?? line.staffs, line) })), ...replaced]
}

/** Adds to lines that are alike and have nobody who earns by them. */
export function withAdded(before: StoredLine[], added: StoredLine[]): StoredLine[] {
  const lines = before.map(line => ({ ...line }))
  for (const line of added) {
    const like = lines.find(
      one =>
        one.product_id === line.product_id &&
        sameAsked(one, line) &&
        ![one, line].some(({ addons, staffs, price, paid }) => addons.length || staffs.length || (price ?? paid) !== undefined),
    )
    if (like) like.number = plus(like.number, line.number)
    else lines.push({ ...line })
  }
  return lines
}

/** One line for each unit and one for what is left of it, so that each can have its own staff. */
export const unitByUnit = <Line extends { number: number }>(lines: Line[]): Line[] =>
  lines.flatMap(line =>
    Array.from({ length: Math.ceil(line.number) }, (_, place) => ({ ...line, number: Math.min(1, plus(line.number, -place)) })),
  )

/** Each unit is a line of the bill, and so is the time. */
const mostUnits = 499

/** Refuses what this store does not sell, and more than a bill can hold. */
export async function checkLines(shop: Shop, lines: StoredLine[]) {
  if (lines.reduce((sum, { number }) => sum + Math.ceil(number), 0) > mostUnits) refuse(`一单最多${mostUnits}件，请分开结账`)
  await catalogueOf(
    shop,
    lines.map(({ product_id, addons }) => ({ addons, product_id: product_id === boxSetLine ? undefined : product_id })),
  )
}

/** What phones show of the items and people in these lines. Those that have been deleted still have their names. */
export async function namesFor(shop: Pick<Shop, 'tx'>, lines: StoredLine[], people: Serving[]) {
  const { tx } = shop
  const items = await tx
    .select({
      id: product.id,
      uuid: product.uuid,
      type: product.type,
      name: product.name,
      attr_name: product.attr_name,
      price: product.price,
      image: firstImage(),
      duration: product.duration,
    })
    .from(product)
    .where(inArray(product.id, [timeLine, ...lines.map(line => line.product_id)]))
  const chosen = lines.flatMap(line => line.addons)
  const added = chosen.length
    ? await tx.select({ id: labels.id, name: labels.name, price: labels.price }).from(labels).where(inArray(labels.id, chosen))
    : []
  return {
    items: new Map(items.map(item => [item.id, item])),
    labels: new Map(added.map(label => [label.id, label])),
    staffs: await staffByIds(
      shop,
      people.map(({ staff_id }) => staff_id),
    ),
    durations: new Map(items.map(item => [item.id, item.duration])),
  }
}
export type Names = Awaited<ReturnType<typeof namesFor>>

const boxSet = { id: boxSetLine, uuid: '', type: ProductKind.service, name: '套盒服务', attr_name: '', image: '', price: '0.00' }

export function shownStaff({ staff_id, is_zd }: Serving, { staffs }: Names): ServingStaff {
  const { name = '', avatar = '' } = staffs.get(staff_id) ?? {}
  return { staff_id, is_zd, staff_name: name, avatar, staff: { id: staff_id, name, avatar } }
}

export function shownLine({ product_id, number, addons, staffs, asked, price, paid }: StoredLine, place: number, names: Names): OrderLine {
  const { duration: _, ...item } = { duration: 0, ...(names.items.get(product_id) ?? boxSet), ...(asked && { price: asked.price }) }
  const chosen = addons.flatMap(id => names.labels.get(id) ?? [])
  const extra = sum(chosen.map(label => label.price))
  return {
    id: place + 1,
    product_id,
    product: item,
    number,
    total: paid ?? price ?? asMoney(extra.plus(item.price)),
    addons: chosen,
    addon_price: asMoney(extra),
    staffs: staffs.map(one => shownStaff(one, names)),
    paid: paid === undefined ? 0 : 1,
  }
}

/** What guests still owe for these, by list. */
export const unpaidTotal = (lines: Pick<OrderLine, 'total' | 'number' | 'paid'>[]): Decimal =>
  sum(lines.filter(line => !line.paid).map(line => new Decimal(line.total).times(line.number)))

/** A time charge, as a line. */
export const timeLineOf = (charge: Money, place: number, names: Names): OrderLine => {
  const line = shownLine({ product_id: timeLine, number: 1, addons: [], staffs: [] }, place, names)
  return { ...line, product: { ...line.product, price: charge }, total: charge }
}
