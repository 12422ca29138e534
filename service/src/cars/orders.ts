// Orders of cars, from their reception until they wait for their payment.
import {
  CarOrderStatus,
  mostUnits,
  type CarOrder,
  type CarOrderCalls,
  type CarOrderForm,
  type CarOrderRow,
  type CarStaff,
} from '@velmora/contract/cars/orders'
import type { Right } from '@velmora/contract/rights'
import { jsonText, type Flag, type Id, type Money, type PagedList } from '@velmora/contract/wire'
import { and, eq, gte, inArray, isNull, lt, notExists, or, sql } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { z } from 'zod'
import { onSale, pricesOf, type Prices } from '../items/catalogue'
import { firstImage, product } from '../items/schema'
import { fieldValues, saveValues, valuesOf } from '../members/profile/fields'
import { membersFoundBy } from '../members/profile/list'
import { memberRecords, readMember, shownMobile } from '../members/profile/record'
import { notePlate } from '../members/profile/vehicles'
import { users, users_cars } from '../members/schema'
import { pageOf } from '../platform/database/lists'
import { checkRows, only, ownRows } from '../platform/database/rows'
import { readTime, timeText } from '../platform/dates'
import { calls, type Read } from '../platform/http/calls'
import { code, count, day, flag, id, json, lines, maybe, moment, money, page, text, units } from '../platform/input'
import { periodAsked, periodInput } from '../platform/period'
import { needRight, refuse, type Shop } from '../platform/shop'
import { takeFirst } from '../sales/checkouts/units'
import { billOf, recordsOf } from '../sales/records/read-records'
import { staff } from '../staff/schema'
import { staffByIds } from '../staff/staff'
import { car_order, type CarUnit, type Mechanic } from './schema'

export const source = 'car_order'
const { toPay, done } = CarOrderStatus
type Row = typeof car_order.$inferSelect
type Form = Read<CarOrderForm>

const rowOf = (shop: Shop, id: Id) =>
  shop.tx
    .select()
    .from(car_order)
    .where(and(eq(car_order.id, id), ownRows(shop, car_order)))

export const readOrder = async (shop: Shop, id: Id): Promise<Row> => (await rowOf(shop, id))[0] ?? refuse('该订单已删除')
/** Nobody else changes it until this call is done. */
export const lockOrder = async (shop: Shop, id: Id): Promise<Row> =>
  (await rowOf(shop, id).for('no key update'))[0] ?? refuse('该订单已删除')

type SentUnit = NonNullable<Form['products']>[number]

const mechanics = (sent: SentUnit['staffs'] = [], before: Mechanic[] = []): Mechanic[] =>
  sent.map(({ id: staff_id, is_zd, money, typed }) => {
    const known = before.find(one => one.staff_id === staff_id)
    return { staff_id, is_zd: is_zd ?? 0, ...(typed === undefined ? { money: known?.money, typed: known?.typed } : { money, typed }) }
  })

/** A unit that stays keeps what was agreed on for it. */
function unitsOf(sent: SentUnit[], prices: Prices, before: CarUnit[] = []): CarUnit[] {
  const rest = [...before]
  return sent.flatMap(({ id: product_id, number = 1, staffs, price, typed }) =>
    Array.from({ length: number }, (): CarUnit => {
      const known = takeFirst(rest, unit => unit.product_id === product_id)
      const agreed = typed === undefined ? known?.price : typed ? price : undefined
      return { product_id, staffs: mechanics(staffs, known?.staffs), asked: known ? known.asked : prices(product_id), price: agreed }
    }),
  )
}

const peopleOf = ({ staffs, units }: Pick<Row, 'staffs' | 'units'>) =>
  [...staffs, ...units.flatMap(unit => unit.staffs)].map(({ staff_id }) => staff_id)
const itemIds = ({ units }: Pick<Row, 'units'>) => units.map(({ product_id }) => product_id)

async function save(shop: Shop, { id, revision, user_id, field, ...form }: Form): Promise<{ id: Id; revision: number }> {
  const { tx, store, now } = shop
  const before = id ? await lockOrder(shop, id) : undefined
  if (before?.status === done) refuse('该订单已结账')
  if (before && revision !== undefined && revision !== before.revision) refuse('订单已被修改，请核对后重试', { reason: 'edited' })
  const users_id = before?.users_id ?? (await readMember(shop, user_id || refuse('请选择会员'))).id
  const { staffs, products, custom, received_at, finished_at, ...fields } = form
  const units = (products ?? []).reduce((all, { number = 1 }) => all + number, 0)
  if (units > mostUnits) refuse(`一单最多${mostUnits}件，请分开开单`)
  if (products?.some(({ typed }) => typed)) needRight(shop, 'Billing')
  if (products?.some(({ staffs }) => staffs?.some(({ typed }) => typed))) needRight(shop, 'mCommission')
  const prices = await pricesOf(
    shop,
    (products ?? []).map(({ id }) => ({ product_id: id })),
  )
  const changes: Partial<Row> = {
    ...fields,
    ...(staffs && { staffs: mechanics(staffs) }),
    ...(products && { units: unitsOf(products, prices, before?.units) }),
    ...(custom && { custom: handWritten(custom) }),
    ...(received_at !== undefined && { received_at: readTime(received_at) }),
    ...(finished_at !== undefined && { finished_at: readTime(finished_at) }),
  }
  const after = { staffs: [], units: [], ...before, ...changes }
  const old = { people: before ? peopleOf(before) : [], items: before ? itemIds(before) : [] }
  // Whoever has left the store, and what it does not sell any more, stays until it is taken off.
  await checkRows(
    shop,
    staff,
    peopleOf(after).filter(id => !old.people.includes(id)),
  )
  await checkItems(
    shop,
    itemIds(after).filter(id => !old.items.includes(id)),
  )
  const [saved] = before
    ? await tx
        .update(car_order)
        .set({ ...changes, revision: before.revision + 1 })
        .where(eq(car_order.id, before.id))
        .returning({ id: car_order.id, revision: car_order.revision })
    : await tx
        .insert(car_order)
        .values({ received_at: now(), ...changes, store_id: store, users_id, created_at: now() })
        .returning({ id: car_order.id, revision: car_order.revision })
  if (field) await saveValues(shop, 2, saved!.id, field)
  return saved!
}

async function checkItems(shop: Shop, ids: Id[]) {
  const itemIds = new Set(ids)
  if (itemIds.size && (await soldItems(shop, [...itemIds])).length < itemIds.size) refuse('商品已删除，请重新选择')
}

const soldItems = async (shop: Shop, ids: Id[]) =>
  shop.tx
    .select({ id: product.id })
    .from(product)
    .where(and(inArray(product.id, ids), await onSale(shop)))

/** A row with neither name nor price was never filled in. */
const handWritten = (rows: { name: string; price: Money }[]) =>
  rows.filter(({ name, price }) => name || Number(price)).map(({ name, price }) => ({ name: name || '未填写项目名称', price }))

/** The work is finished. Once the order waits for its payment it may still be added to. */
async function complete(shop: Shop, { id }: { id: Id }): Promise<null> {
  const order = await lockOrder(shop, id)
  if (order.status === done) refuse('该订单已结账')
  const items = [...new Set(itemIds(order))]
  if (items.length && (await soldItems(shop, items)).length < items.length) refuse('该笔订单异常,请删除重新开单')
  await shop.tx.update(car_order).set({ status: toPay }).where(eq(car_order.id, id))
  await notePlate(shop, order.users_id, order.car_number, order.created_at)
  return null
}

/** Its orders stay with the car, and so does the day of its next visit. */
export const followPlate = ({ tx }: Shop, users_id: Id, was: string, car_number: string) =>
  tx
    .update(car_order)
    .set({ car_number })
    .where(and(eq(car_order.users_id, users_id), eq(car_order.car_number, was)))

/** A paid order is still read by its bill. */
async function remove(shop: Shop, { id, unpaid }: { id: Id; unpaid?: Flag }): Promise<null> {
  const order = await lockOrder(shop, id)
  if (unpaid && order.status === done) refuse('该订单已结账')
  await shop.tx.update(car_order).set({ deleted_at: shop.now() }).where(eq(car_order.id, id))
  return null
}

async function details(shop: Shop, { id }: { id: Id }): Promise<CarOrder> {
  const { tx } = shop
  const order = await readOrder(shop, id)
  const { users_id, received_at, finished_at, staffs, units, custom, next_upkeep_time, paid } = order
  const [user] = await memberRecords(shop, [users_id])
  const employees = await staffByIds(shop, peopleOf(order))
  const person = ({ staff_id, is_zd, money = '0.00' }: Mechanic): CarStaff => {
    const { id, name, job_id } = employees.get(staff_id)!
    return { is_zd, staff: { id, name, job_id }, money }
  }
  const sold = await onSale(shop)
  const items = units.length
    ? await tx
        .select({
          id: product.id,
          type: product.type,
          name: product.name,
          attr_name: product.attr_name,
          price: product.price,
          image: firstImage(),
          is_delete: sql<0 | 1>`(not ${sold})::int`,
        })
        .from(product)
        .where(inArray(product.id, itemIds(order)))
    : []
  const { lines, ...payment } = paid ?? { lines: [] }
  const [record] = paid ? await recordsOf(shop, billOf(shop, source, id)) : []
  return {
    ...only(order, 'id', 'status', 'revision', 'car_number', 'mileage', 'remark', 'images', 'send_upkeep_notify', 'next_upkeep_mileage'),
    user_id: users_id,
    user: user!,
    received_at: timeText(received_at),
    finished_at: timeText(finished_at),
    field: (await valuesOf(shop, 2, [id])).get(id)!,
    staffs: staffs.map(person),
    products: units.map((unit, place) => {
      const item = items.find(({ id }) => id === unit.product_id)!
      const product = { ...item, price: unit.asked?.price ?? item.price }
      const line = lines[place] ?? { ...unpaid, price: product.price, pay_price: product.price }
      return { id: place + 1, number: 1, product, staffs: unit.staffs.map(person), ...line }
    }),
    custom: jsonText(custom),
    next_upkeep_time: next_upkeep_time ?? '',
    ...payment,
    ...(record && { record: { ...record, autograph: '' } }),
  }
}

const unpaid = { use_card_type: 0, card_surplus_number: 0, use_coupon_type: 0, coupon: null } as const

/** Whoever asks for a plate means that car, not all cars of its owner. */
function foundBy(shop: Shop, wanted: string) {
  const hasPlate = (plate: PgColumn) => sql`strpos(${plate}, ${wanted.toUpperCase()}) > 0`
  const { car_number, users_id } = car_order
  const ownCar = shop.tx
    .select()
    .from(users_cars)
    .where(and(eq(users_cars.users_id, users_id), isNull(users_cars.deleted_at), hasPlate(users_cars.license)))
  return or(hasPlate(car_number), and(inArray(users_id, membersFoundBy(shop, wanted)), notExists(ownCar)))
}

async function list(
  shop: Shop,
  { q, status, search, ...query }: Read<CarOrderCalls['/car/index']['sent']>,
): Promise<PagedList<CarOrderRow>> {
  const { date_type, start_time, end_time } = query
  const period = !search && (date_type || start_time || end_time) ? periodAsked(query, shop.now()) : undefined
  const condition = and(
    eq(car_order.store_id, shop.store),
    isNull(car_order.deleted_at),
    status === undefined || status === '' ? undefined : eq(car_order.status, status),
    period && and(gte(car_order.received_at, period.from), lt(car_order.received_at, period.to)),
    q ? foundBy(shop, q) : undefined,
  )
  const rows = shop.tx
    .select({
      id: car_order.id,
      status: car_order.status,
      car_number: car_order.car_number,
      received_at: car_order.received_at,
      user: { id: users.id, avatar: users.avatar, name: users.name, mobile: users.mobile },
    })
    .from(car_order)
    .innerJoin(users, eq(users.id, car_order.users_id))
  const { list, ...paging } = await pageOf(shop, car_order, condition, query, { rows })
  return {
    ...paging,
    list: list.map(({ user, received_at, ...row }) => ({
      ...row,
      user: { ...user, mobile: shownMobile(shop, user.mobile) },
      received_at: timeText(received_at),
    })),
  }
}

const people = lines(z.looseObject({ id, is_zd: maybe(flag), money: maybe(money), typed: flag.optional() }))
/** The home menu asks for the first, the page of a member for the second. */
export const right: Right[] = ['Billing', 'scanCarLicense']
const terms = { right, writes: true } as const
const figure = text(20)

export default calls<CarOrderCalls>({
  '/car/index': {
    right,
    input: z.object({ ...page, ...periodInput, q: text(50).optional(), status: maybe(code(CarOrderStatus)), search: flag.optional() }),
    run: list,
  },
  '/car/detail': { right, input: z.object({ id }), run: details },
  '/car/create': {
    ...terms,
    input: z.object({
      id: maybe(id),
      revision: count.optional(),
      user_id: maybe(id),
      car_number: text(20).optional(),
      mileage: figure.optional(),
      received_at: moment.optional(),
      finished_at: moment.optional(),
      remark: text(2000).optional(),
      images: json(lines(text(500), 50), []).optional(),
      field: json(fieldValues, []).optional(),
      staffs: json(people, []).optional(),
      products: json(
        lines(z.object({ id, number: units.optional(), price: maybe(money), typed: flag.optional(), staffs: people.optional() })),
        [],
      ).optional(),
      custom: json(lines(z.object({ name: text(200), price: money }), 100), []).optional(),
      send_upkeep_notify: flag.optional(),
      next_upkeep_time: day.optional(),
      next_upkeep_mileage: figure.optional(),
    }),
    run: save,
  },
  '/car/complete': { ...terms, input: z.object({ id }), run: complete },
  '/car/delete': { ...terms, input: z.object({ id, unpaid: flag.optional() }), run: remove },
})
