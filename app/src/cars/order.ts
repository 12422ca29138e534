// The order of a car as its form holds it, and as it travels.
import {
  readHandWritten,
  type CarOrder,
  type CarOrderForm,
  type CarOrderLine,
  type CarStaff,
  type HandWritten,
} from '@velmora/contract/cars/orders'
import { asMoney, Decimal, sum } from '@velmora/contract/money'
import { jsonText, type Flag, type Id, type Money } from '@velmora/contract/wire'
import { changed } from '@/components/forms/changed'
import { sentStaff, type LineStaff } from '@/staff/lineStaff'

export interface Photo {
  fileID: number
  url: string
}

/** An item, with how many of it. */
export interface CarItemLine {
  id?: Id
  number: number
  product: Omit<CarOrderLine['product'], 'is_delete'> & { is_delete?: Flag; staff: LineStaff[] }
}

export interface OrderDraft {
  info: Pick<
    CarOrder,
    | ('car_number' | 'mileage' | 'received_at' | 'finished_at' | 'remark')
    | ('send_upkeep_notify' | 'next_upkeep_time' | 'next_upkeep_mileage')
  > & {
    images: Photo[]
    /** Those to whom the car is given. */
    staffList: LineStaff[]
  }
  list: CarItemLine[]
  /** What is written by hand. */
  tableData: HandWritten[]
}

export const newOrder = (car_number: string, received_at: string): OrderDraft => ({
  info: {
    car_number,
    mileage: '',
    received_at,
    finished_at: '',
    remark: '',
    images: [],
    staffList: [],
    send_upkeep_notify: 0,
    next_upkeep_time: '',
    next_upkeep_mileage: '',
  },
  list: [],
  tableData: [{ name: '', price: '' }],
})

export const photos = (images: string[]): Photo[] => images.map((url, place) => ({ fileID: place + 1, url }))
const people = (staffs: CarStaff[]): LineStaff[] => staffs.map(({ staff, is_zd }) => ({ ...staff, is_zd }))

/** Units of one item make one line; those who serve the first one serve them all. */
function itemLines(units: CarOrderLine[]): CarItemLine[] {
  const lines = new Map<Id, CarItemLine>()
  for (const { id, product, staffs } of units) {
    const line = lines.get(product.id)
    if (line) line.number++
    else lines.set(product.id, { id, number: 1, product: { ...product, staff: people(staffs) } })
  }
  return [...lines.values()]
}

/** What a row is called that has a price only. */
export const unnamedText = '未填写项目名称'

function handWrittenRows(custom: string): HandWritten[] {
  const typed = readHandWritten(custom).map(({ name, price }) => ({
    name: name === unnamedText ? '' : name,
    price: Number(price) ? price : '',
  }))
  return typed.length ? typed : [{ name: '', price: '' }]
}

const toMinute = (time: string) => time.slice(0, 16)

function draftOf(order: CarOrder): OrderDraft {
  const { car_number, mileage, remark, send_upkeep_notify, next_upkeep_time, next_upkeep_mileage } = order
  return {
    info: {
      car_number,
      mileage,
      remark,
      send_upkeep_notify,
      next_upkeep_time,
      next_upkeep_mileage,
      received_at: toMinute(order.received_at),
      finished_at: toMinute(order.finished_at),
      images: photos(order.images),
      staffList: people(order.staffs),
    },
    list: itemLines(order.products),
    tableData: handWrittenRows(order.custom),
  }
}

const staffsOf = (staff: LineStaff[]) => sentStaff(staff).map(({ id, is_zd }) => ({ id, is_zd }))

export function sentOrder({ info: { images, staffList, ...info }, list, tableData }: OrderDraft) {
  const units = list.flatMap(({ number, product: { id, staff } }) =>
    Array.from({ length: number }, () => ({ id, number: 1, staffs: staffsOf(staff) })),
  )
  const written = tableData.filter(({ name, price }) => name || Number(price))
  return {
    ...info,
    images: jsonText(images.map(({ url }) => url)),
    staffs: jsonText(staffsOf(staffList)),
    products: jsonText(units),
    custom: jsonText(written.map(({ name, price }) => ({ name, price: asMoney(Number(price)) }))),
  } satisfies CarOrderForm
}

export type SentOrder = ReturnType<typeof sentOrder>

/** Takes over what others have changed since the order was `known`, and answers what it is by now. All else stays as it is here, saved or not. */
export function mergeOrder(draft: OrderDraft, order: CarOrder, known?: SentOrder): SentOrder {
  const stored = draftOf(order)
  const now = sentOrder(stored)
  const { images, staffs, products, custom, ...fields } = changed(now, known)
  // An item that was added here is no other opinion on theirs.
  const before = new Set((JSON.parse(known?.products ?? '[]') as { id: Id }[]).map(({ id }) => id))
  const theirs = new Set(stored.list.map(({ product }) => product.id))
  const added = draft.list.filter(({ product: { id } }) => !before.has(id) && !theirs.has(id))
  if (staffs) handOver(added, draft.info.staffList, stored.info.staffList)
  Object.assign(draft.info, fields, images && { images: stored.info.images }, staffs && { staffList: stored.info.staffList })
  Object.assign(draft, products && { list: [...stored.list, ...added] }, custom && { tableData: stored.tableData })
  return now
}

/** Whoever is given the car works on all of it; whoever it is taken from no longer does. Those who keep it may have handed on a part. */
export function handOver(lines: CarItemLine[], before: LineStaff[], now: LineStaff[]) {
  const missingIn = (staff: LineStaff[]) => (one: LineStaff) => !staff.some(({ id }) => id === one.id)
  const gone = before.filter(missingIn(now))
  const added = now.filter(missingIn(before))
  for (const { product } of lines) {
    const kept = product.staff.filter(missingIn(gone))
    const joining = kept.length ? added.filter(missingIn(kept)) : now
    product.staff = [...kept, ...joining.map(one => ({ ...one }))]
  }
}

export const totalOf = ({ list, tableData }: OrderDraft): Money =>
  asMoney(
    sum([...tableData.map(({ price }) => Number(price)), ...list.map(({ number, product }) => new Decimal(product.price).times(number))]),
  )
