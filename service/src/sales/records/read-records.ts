// The records of settled bills, as lists, details and receipts read them: a few queries, however many are asked for.
import { durationUnits, type CardDurationUnit } from '@velmora/contract/cards/types'
import { CardKind, cardKindNames, ConsumptionRecordType, CouponType } from '@velmora/contract/codes'
import type { CustomField } from '@velmora/contract/members/fields'
import { methodNames } from '@velmora/contract/sales/payment'
import type { ConsumptionRecord, RecordCard, RecordCounts } from '@velmora/contract/sales/records'
import { jsonText, type Flag, type Id, type Money } from '@velmora/contract/wire'
import { and, desc, eq, inArray, type SQL } from 'drizzle-orm'
import { card_types } from '../../cards/schema'
import { car_order } from '../../cars/schema'
import { product, shownName } from '../../items/schema'
import { coupon } from '../../marketing/schema'
import { depositEntry, giftEntry, usedUpEntry } from '../../members/ledger'
import { valuesOf } from '../../members/profile/fields'
import { shownMobile } from '../../members/profile/record'
import { levels, member_log, users, users_card, users_card_product, users_coupon } from '../../members/schema'
import { only } from '../../platform/database/rows'
import { seconds, timeText } from '../../platform/dates'
import { Decimal } from '../../platform/money'
import { admin } from '../../platform/schema'
import type { Shop } from '../../platform/shop'
import { commission, job, staff } from '../../staff/schema'
import { stock_movement } from '../../stock/schema'
import { record_pay, record_product, record_source, records } from '../schema'
import type { RecordRow } from '../settle/write-record'

/** By the day of the bill, whenever it was written down. */
export const latestFirst = [desc(records.created_at), desc(records.id)]

const carColumns = { id: car_order.id, mileage: car_order.mileage }

const findRecords = ({ tx }: Shop, condition: SQL) =>
  tx
    .select({ record: records, user: users, grade: levels, admin, card: users_card, card_type: card_types, car: carColumns })
    .from(records)
    .leftJoin(users, eq(users.id, records.users_id))
    .leftJoin(levels, eq(levels.id, users.level_id))
    .leftJoin(admin, eq(admin.id, records.admin_id))
    .leftJoin(users_card, eq(users_card.id, records.users_card_id))
    .leftJoin(card_types, eq(card_types.id, users_card.card_id))
    .leftJoin(car_order, eq(car_order.id, records.car_order_id))
    .where(condition)
    .orderBy(...latestFirst)

/** The latest first. */
export async function recordsOf(shop: Shop, condition: SQL): Promise<ConsumptionRecord[]> {
  const rows = await findRecords(shop, condition)
  if (!rows.length) return []
  const partsOf = await readParts(
    shop,
    rows.map(({ record }) => record.id),
  )
  const cars = rows.flatMap(({ car }) => car?.id ?? [])
  const fields = cars.length ? await valuesOf(shop, 2, cars) : new Map<Id, CustomField[]>()
  return rows.map(row => asRecord(shop, row, partsOf(row.record.id), fields.get(row.car?.id ?? 0)))
}

/** The bill that has settled an order. */
export const billOf = ({ tx }: Shop, source: string, source_id: Id): SQL =>
  inArray(
    records.id,
    tx
      .select({ id: record_source.record_id })
      .from(record_source)
      .where(and(eq(record_source.source, source), eq(record_source.source_id, source_id), eq(record_source.refund, 0))),
  )

/** What bills left in the ledgers. */
async function readParts({ tx }: Shop, ids: Id[]) {
  const item = { id: product.id, name: shownName(), price: product.price }
  const card = { card: users_card, name: card_types.name }
  const [lines, paid, moved, goods, coupons, earned] = await Promise.all([
    tx
      .select({ record_id: record_product.record_id, line: record_product, kind: product.type, ...card })
      .from(record_product)
      .leftJoin(product, eq(product.id, record_product.product_id))
      .leftJoin(users_card, eq(users_card.id, record_product.users_card_id))
      .leftJoin(card_types, eq(card_types.id, users_card.card_id))
      .where(inArray(record_product.record_id, ids))
      .orderBy(record_product.id),
    tx.select().from(record_pay).where(inArray(record_pay.record_id, ids)).orderBy(record_pay.id),
    tx
      .select({ record_id: member_log.record_id, log: member_log, item, ...card })
      .from(member_log)
      // What others got for it, such as his referrer, is no part of his bill.
      .innerJoin(records, and(eq(records.id, member_log.record_id), eq(records.users_id, member_log.users_id)))
      .leftJoin(users_card_product, eq(users_card_product.id, member_log.users_card_product_id))
      .leftJoin(product, eq(product.id, users_card_product.product_id))
      .leftJoin(users_card, eq(users_card.id, member_log.users_card_id))
      .leftJoin(card_types, eq(card_types.id, users_card.card_id))
      .where(inArray(member_log.record_id, ids))
      .orderBy(member_log.id),
    tx
      .select({ record_id: stock_movement.source_id, num: stock_movement.num, item })
      .from(stock_movement)
      .innerJoin(product, eq(product.id, stock_movement.product_id))
      .where(and(eq(stock_movement.source, 'record'), inArray(stock_movement.source_id, ids), eq(stock_movement.type_name, giftEntry)))
      .orderBy(stock_movement.id),
    tx
      .select({ record_id: users_coupon.source_id, name: coupon.name })
      .from(users_coupon)
      .innerJoin(coupon, eq(coupon.id, users_coupon.coupon_id))
      // Presents of a partner's store are no use here.
      .innerJoin(records, and(eq(records.id, users_coupon.source_id), eq(records.store_id, users_coupon.store_id)))
      .where(and(eq(users_coupon.source, 'record'), inArray(users_coupon.source_id, ids)))
      .orderBy(users_coupon.id),
    tx
      .select({ record_id: commission.record_id, commission, name: staff.name, job: job.name, item: shownName() })
      .from(commission)
      .innerJoin(staff, eq(staff.id, commission.staff_id))
      .leftJoin(job, eq(job.id, staff.job_id))
      .leftJoin(product, eq(product.id, commission.product_id))
      .where(inArray(commission.record_id, ids))
      .orderBy(commission.id),
  ])
  const by = {
    lines: byRecord(lines),
    paid: byRecord(paid),
    moved: byRecord(moved),
    goods: byRecord(goods),
    coupons: byRecord(coupons),
    earned: byRecord(earned),
  }
  const isUsedUp = ({ log }: (typeof moved)[number]) => log.type_name === usedUpEntry
  return (id: Id) => ({
    lines: by.lines(id),
    paid: by.paid(id),
    moved: by.moved(id).filter(entry => !isUsedUp(entry)),
    usedUp: by.moved(id).some(isUsedUp),
    goods: by.goods(id),
    coupons: by.coupons(id),
    earned: by.earned(id),
  })
}

type Found = Awaited<ReturnType<typeof findRecords>>[number]
type Parts = ReturnType<Awaited<ReturnType<typeof readParts>>>

// oxfmt-ignore
const sentAsStored = [
  'id', 'store_id', 'type', 'type_name', 'open_type', 'extra', 'order_no', 'car_number', 'remark', 'images', 'autograph', 'cash_back',
  'money', 'real_collect', 'use_money', 'send_money', 'discount', 'deposit', 'level_radio_price', 'vip_discount', 'full_minus_info',
  'full_minus_discount', 'money_reward',
  // Read by other callers alone.
  'admin_id', 'users_card_id', 'income',
] as const

function asRecord(
  shop: Shop,
  { record, user, grade, admin, card, card_type, car }: Found,
  parts: Parts,
  fields: CustomField[] = [],
): ConsumptionRecord {
  const { type, users_id, coupons: spent, custom } = record
  const gained = (field: string) => parts.moved.find(({ log }) => log.field === field && Number(log.value) > 0)?.log.value
  const points = type === ConsumptionRecordType.exchange ? takenFrom(parts, 'integral')[0]?.use_money : gained('integral')
  const rebate = gained('money_reward')
  const used = (kind: CouponType) => spent.find(coupon => coupon.type === kind)?.id ?? 0
  const shownCard = type === ConsumptionRecordType.paid || !card ? null : cardOf(record, card, card_type?.name ?? '')
  return {
    ...only(record, ...sentAsStored),
    users_id: users_id ?? 0,
    refund: flag(record.refund),
    use_balance: flag(record.use_balance),
    is_wx_order: flag(record.is_wx_order),
    created_at: timeText(record.created_at),
    entered_at: record.entered_at ? timeText(record.entered_at) : '',
    car_order_id: record.car_order_id ?? 0,
    car_order: car && {
      mileage: car.mileage,
      custom: jsonText(custom),
      field: fields.map(({ id, name, value = '' }) => ({ id, name, value })),
    },
    user: user
      ? {
          id: user.id,
          name: user.name,
          mobile: shownMobile(shop, user.mobile),
          avatar: user.avatar,
          level: grade && { id: grade.id, name: grade.name },
          integral: user.integral,
        }
      : { id: 0, name: '未记录会员', mobile: '', avatar: '', level: null, integral: 0 },
    admin: { is_admin: admin?.is_admin === 1 ? '1' : '0', name: admin?.name ?? '' },
    to_balance: parts.moved.find(({ log }) => log.type_name === depositEntry)?.log.value ?? '0.00',
    total: record.money,
    real_give: record.use_money,
    coupon: spent.map(({ name, discount }) => ({ users_coupon_name: name, discount })),
    coupon_discount_id: used(CouponType.discount),
    coupon_full_minus_id: used(CouponType.fullMinus),
    pay_method: parts.paid.map(({ payment_id, money }) => ({
      payment_id,
      payment_method: methodNames[payment_id],
      money,
    })),
    card: shownCard,
    card_type: shownCard?.card_type ?? (type === ConsumptionRecordType.storedValue ? CardKind.value : 0),
    used_card: {
      yue: takenFrom(parts, 'money')[0] ?? { use_money: '0.00', balance: '0.00' },
      zhekou: takenFrom(parts, 'use_money'),
    },
    userscardclose: parts.usedUp ? 1 : 0,
    log: balanceAfter(type, parts) ?? countsOf(record, parts),
    send: giftsOf(parts),
    send_coupons: parts.coupons.map(({ name }) => ({ coupon: { name } })),
    product: parts.lines.map(line => soldLine(record, line, parts)),
    integral: points ? { value: Number(points) } : null,
    send_money_reward: rebate ? { value: rebate } : null,
    commission: parts.earned.map(commissionOf),
  }
}

/** What the bill took of a figure of the member or, by its name, of each of his cards. */
const takenFrom = ({ moved }: Parts, field: 'money' | 'use_money' | 'integral') =>
  moved
    .filter(({ log }) => log.field === field && Number(log.value) < 0)
    .map(({ log, card, name }) => ({ name: heldName(card, name), use_money: log.value.slice(1), balance: log.after }))

const heldName = (card: typeof users_card.$inferSelect | null, name: string | null) => card?.card.name ?? name ?? ''

/** Of a bill that stored value paid, or that filled it up. */
function balanceAfter(type: ConsumptionRecordType, { moved }: Parts): { after: Money } | undefined {
  const { storedValue, cardSale, voided } = ConsumptionRecordType
  const entry = moved.findLast(
    ({ log }) => (log.field === 'money' || log.field === 'use_money') && (type === storedValue || Number(log.value) > 0),
  )
  if (type === storedValue) return { after: entry?.log.after ?? '0.00' }
  return entry && (type === cardSale || type === voided) ? { after: entry.log.after } : undefined
}

/** Given on top of a card: services as counts, goods at once. */
const giftsOf = ({ moved, goods }: Parts): RecordCounts[] => [
  ...moved
    .filter(({ log }) => log.field === 'number' && log.type_name === giftEntry)
    .map(({ log, item }) => entry(item, log.value, Number(log.after))),
  ...goods.map(({ num, item }) => entry(item, new Decimal(num).neg().toFixed(2), 0)),
]

const soldLine = (
  { coupons }: RecordRow,
  { line, kind, card, name }: Parts['lines'][number],
  { moved }: Parts,
): ConsumptionRecord['product'][number] => ({
  product_id: line.product_id ?? 0,
  product: { ...(kind && { type: kind }), name: line.name, attr_name: line.attr_name, price: line.old_product_price },
  addons: line.addons,
  use_number: Number(line.use_number),
  old_product_price: line.old_product_price,
  new_product_price: line.new_product_price,
  use_card: card && { name: heldName(card, name), card_type: card.card_type, left: countsLeft(line, moved) },
  coupon_name: coupons.find(({ id }) => id === line.users_coupon_id)?.name ?? '',
})

/** Items of one card may share their counts. */
const countsLeft = ({ users_card_id, product_id }: typeof record_product.$inferSelect, moved: Parts['moved']) =>
  Number(
    moved.findLast(
      ({ log, item }) =>
        // The service of a box set is no item.
        log.field === 'number' && log.users_card_id === users_card_id && (!item || !product_id || item.id === product_id),
    )?.log.after ?? 0,
  )

const commissionOf = ({ commission, name, job, item }: Parts['earned'][number]): ConsumptionRecord['commission'][number] => ({
  name,
  job: job ? { name: job } : null,
  achievement: commission.achievement,
  total_money: commission.money,
  product_id: commission.product_id ?? 0,
  log: item ? [{ content: item, number: Number(commission.number) }] : [],
})

const flag = (value: number): Flag => (value === 1 ? 1 : 0)

function byRecord<T extends { record_id: Id | null }>(rows: T[]): (id: Id) => T[] {
  const found = new Map<Id | null, T[]>()
  for (const row of rows) found.set(row.record_id, [...(found.get(row.record_id) ?? []), row])
  return id => found.get(id) ?? []
}

const entry = (item: { name: string; price: Money } | null, value: Money, after: number): RecordCounts => ({
  field: item?.name ?? '',
  product_price: item?.price ?? '0.00',
  value,
  after,
})

/** What counts a card paid, or was sold with. Where items share one count, card and bill say which they are. */
function countsOf({ type, card }: RecordRow, { moved, lines }: Parts): RecordCounts[] {
  if (type === ConsumptionRecordType.paid) return []
  const sale = type === ConsumptionRecordType.cardSale || type === ConsumptionRecordType.voided
  if (sale && card?.type === CardKind.choice) return card.items.map(item => entry(item, `${card.number}.00`, card.number))
  const billed = (place: number) => {
    const line = sale ? undefined : lines[place]?.line
    return line ? { name: line.name, price: line.old_product_price } : null
  }
  /** Its price of that day: the item may cost more by now. */
  const then = (item: Parts['moved'][number]['item']) =>
    item && { ...item, price: lines.find(({ line }) => line.product_id === item.id)?.line.old_product_price ?? item.price }
  return moved
    .filter(({ log }) => log.field === 'number' && log.type_name !== giftEntry && (sale ? Number(log.value) > 0 : Number(log.value) < 0))
    .map(({ log, item }, place) => entry(then(item) ?? billed(place), log.value, Number(log.after)))
}

function cardOf(record: RecordRow, card: typeof users_card.$inferSelect, name: string): RecordCard {
  const sold = record.card ?? card.card
  const { type = card.card_type, number = 0, duration = 0, duration_type = 1 } = sold
  return {
    id: card.id,
    card_type: card.card_type,
    surplus_number: card.surplus_number,
    end_time: seconds(card.end_time),
    price: sold.price ?? '0.00',
    number: type === CardKind.boxSet ? (sold.items?.[0]?.number ?? 0) : number,
    number_type: sold.items?.[0]?.number_type ?? 1,
    use_money: record.type === ConsumptionRecordType.cardSale ? record.use_money : card.use_money,
    send_money: record.send_money,
    duration,
    duration_type,
    card: {
      name: sold.name ?? name,
      type,
      type_name: cardKindNames[type] ?? '',
      discount: sold.discount ?? 100,
      zk_num: sold.product_set?.length ?? 0,
      level: sold.level_name ? { name: sold.level_name } : null,
      duration,
      duration_unit_name: durationUnits[(type === CardKind.equity ? 1 : sold.duration_unit) as CardDurationUnit] ?? '',
      duration_type,
    },
  }
}
