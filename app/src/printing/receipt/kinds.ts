// What each kind of receipt says of its own.
import { readHandWritten } from '@velmora/contract/cars/orders'
import { CardKind, CardSaleKind, ConsumptionRecordType, CouponType, PaymentMethodId } from '@velmora/contract/codes'
import { asMoney, Decimal, sum } from '@velmora/contract/money'
import type { ConsumptionRecord, RecordCounts } from '@velmora/contract/sales/records'
import type { CarOrder, PrintKind, ReceiptData, RoomBill } from './data'
import type { ItemRow, KindFields, Line, Lists, Value } from './fields'

const unlimited = 99_999_999
const byCounts: number[] = [CardKind.count, CardKind.choice]
const positive = (value: Value) => (Number(value) > 0 ? value : undefined)
const nameOf = (product: { name?: string; attr_name?: string } = {}) => `${product.name ?? ''} ${product.attr_name ?? ''}`
const fullMinus = (info: ConsumptionRecord['full_minus_info']) => (info ? `满${info.full}减${info.minus}` : undefined)

const paymentNames: Partial<Record<number, string>> = {
  [PaymentMethodId.wechat]: '微信',
  [PaymentMethodId.alipay]: '支付宝',
  [PaymentMethodId.terminal]: '刷卡',
  [PaymentMethodId.cash]: '现金',
  [PaymentMethodId.other]: '其他',
  [PaymentMethodId.douyin]: '抖音',
  [PaymentMethodId.meituan]: '美团',
  [PaymentMethodId.scanned]: '扫码收款',
}
export const paymentName = (id = 0) => paymentNames[id] ?? '欠款'

const isDebt = ({ payment_id }: ConsumptionRecord['pay_method'][number]) => payment_id === PaymentMethodId.arrears

const paidBy = ({ use_balance, pay_method }: ConsumptionRecord) =>
  use_balance === 1 ? '余额' : pay_method.map(line => `${paymentName(line.payment_id)}${isDebt(line) ? `${line.money}元` : ''}、`).join('')

const byHand = (custom?: string): ItemRow[] =>
  readHandWritten(custom).map(({ name, price }) => ({ name, num: 1, price: asMoney(Number(price) || 0) }))

const itemsOf = ({ product, car_order }: ConsumptionRecord): ItemRow[] => [
  ...product.map(line => ({ name: nameOf(line.product), num: line.use_number, price: line.new_product_price })),
  ...byHand(car_order?.custom),
]

/** The cards that have paid with counts. */
const countedFrom: Line<'coupon'> = { toProp: 'cou-03', data: 'cardName' }

function carOrder(order: CarOrder): KindFields {
  const { record, products = [] } = order
  const rows: Required<Lists> = { list1: [], list2: [], list3: [], list4: [], list5: [] }
  for (const line of products) {
    const { product, use_card_type, use_coupon_type, number: num, card_surplus_number: left } = line
    const name = nameOf(product)
    const price = line.pay_price || line.price
    const { name: coupon = '', bargain_price = '' } = line.coupon?.store_coupon ?? {}
    const bargain = use_coupon_type === CouponType.specialPrice ? bargain_price : ''
    const sold =
      use_coupon_type === CouponType.gift || use_coupon_type === CouponType.specialPrice
        ? `${product?.name ?? ''}-${coupon}${bargain}`
        : name
    if (use_card_type === 0) rows.list4.push({ name: sold, num, price })
    if (byCounts.includes(use_card_type)) rows.list3.push({ name, num, price: Number(left) || '0' })
    if (use_card_type === CardKind.value) rows.list1.push({ name, num, price })
    if (use_card_type === CardKind.duration) rows.list3.push({ name, num, price: left === unlimited ? '无限次' : Number(left) || '0' })
    if (use_card_type === CardKind.discount) rows.list2.push({ name, num, price })
  }
  rows.list1.push(...byHand(order.custom))
  return { ...(record && sums(record)), ...rows, lines: [countedFrom] }
}

function roomBill({ record, use_card = [], taohe = [], products = [] }: RoomBill): KindFields {
  // Each entry serves one line.
  const cards = [...use_card]
  const rows: Required<Lists> = { list1: [], list2: [], list3: [], list4: [], list5: [] }
  const lasting = (left = 0) => (left === unlimited ? '用尽为止' : Number(left) || 0)
  for (const { use_card_id } of taohe) {
    for (const { card, card_surplus_number } of cards.filter(one => one.card_id === use_card_id && one.card_type === CardKind.boxSet)) {
      rows.list5.push({ name: `套盒卡:${card?.card?.name ?? ''}服务`, num: 1, price: lasting(card_surplus_number) })
    }
  }
  for (const { product, product_id, use_coupon_type, use_coupon_name = '', use_card, paid, number: num, price } of products) {
    const name = nameOf(product)
    if (paid) rows.list4.push({ name: `${product?.name ?? ''}-已付${price}元`, num, price: '0.00' })
    else if (use_coupon_type) rows.list4.push({ name: `${product?.name ?? ''}-${use_coupon_name}`, num, price })
    else if (!use_card) rows.list4.push({ name, num, price })
    else {
      const place = cards.findIndex(one => one.card_id === use_card.id && one.product_id === product_id)
      if (place < 0) continue
      const [{ card_surplus_number: left } = {}] = cards.splice(place, 1)
      if (byCounts.includes(use_card.card_type)) rows.list3.push({ name, num: 1, price: lasting(left) })
      if (use_card.card_type === CardKind.value) rows.list1.push({ name, num: 1, price })
      if (use_card.card_type === CardKind.duration) {
        rows.list3.push({ name, num: 1, price: left === unlimited ? '无限次' : Number(left) || '0' })
      }
      if (use_card.card_type === CardKind.discount) rows.list2.push({ name, num: 1, price })
    }
  }
  return { ...(record && sums(record)), ...rows, lines: [countedFrom] }
}

type SoldLine = ConsumptionRecord['product'][number]
const holdsMoney: CardKind[] = [CardKind.value, CardKind.discount]
export const paidByCounts = ({ use_card }: SoldLine) => !!use_card && !holdsMoney.includes(use_card.card_type)
const above0 = (amount: Decimal.Value) => positive(asMoney(amount))

/** What kind of paper it is, where that is no ordinary bill. */
function headingOf({ refund, type, type_name }: ConsumptionRecord): string | undefined {
  if (refund) return '已退单'
  if (type === ConsumptionRecordType.voided) return '已作废'
  return type === ConsumptionRecordType.repayment || type === ConsumptionRecordType.exchange ? type_name : undefined
}

const countedOf = ({ product }: ConsumptionRecord) =>
  sum(product.filter(paidByCounts).map(line => new Decimal(line.old_product_price).times(line.use_number)))

/** What the balance has paid is said beside what is left of it. */
const collectedOf = ({ use_balance, real_collect }: ConsumptionRecord) => (use_balance === 1 ? '0.00' : real_collect)

/** What no figure of a bill names: prices that somebody typed, or that a card has of its own, took it off. Below zero, it came on top. */
function unnamedOf(record: ConsumptionRecord): Decimal {
  const { money, discount, money_reward, level_radio_price, vip_discount, full_minus_discount, pay_method, coupon } = record
  const { yue, zhekou } = record.used_card
  const coupons = coupon.map(({ discount }) => discount)
  const lowered = sum([countedOf(record), level_radio_price, vip_discount, full_minus_discount, money_reward, discount, ...coupons])
  const arrears = pay_method.filter(isDebt).map(({ money }) => money)
  const paid = sum([collectedOf(record), ...arrears, yue.use_money, ...zhekou.map(({ use_money }) => use_money)])
  return new Decimal(money).minus(lowered).minus(paid)
}

/** Of orders in the online mall. */
export const freightOf = (record: ConsumptionRecord) => asMoney(record.is_wx_order ? Decimal.max(0, unnamedOf(record).neg()) : 0)

/** What a booked bill comes to, and all that stands between its list price and what was collected. */
function sums(record: ConsumptionRecord): KindFields {
  const { money, discount, money_reward, level_radio_price, vip_discount, is_wx_order } = record
  const { yue, zhekou } = record.used_card
  const unnamed = unnamedOf(record)
  const off = Decimal.max(0, unnamed)
  return {
    heading: headingOf(record),
    total: is_wx_order ? money : asMoney(Decimal.max(0, unnamed.neg()).plus(money)),
    freight: positive(freightOf(record)),
    real_collect: collectedOf(record),
    cash_back: positive(record.cash_back),
    discount: above0(zhekou.length ? discount : off.plus(discount)),
    card_discount: zhekou.length ? above0(off) : undefined,
    money_reward: positive(money_reward),
    counted: above0(countedOf(record)),
    level_radio_price: positive(level_radio_price),
    vip_discount: positive(vip_discount),
    full_minius_info: fullMinus(record.full_minus_info),
    coupon: record.coupon.map(({ users_coupon_name, discount }) => ` 优惠券(${users_coupon_name})抵扣:${discount}`).join('\n'),
    payment_method: paidBy(record),
    cardName: [...new Set(record.product.filter(paidByCounts).map(({ use_card }) => use_card!.name))].join('、'),
    paragraph: [{ ...yue, name: '储值卡' }, ...zhekou]
      .filter(({ use_money }) => Number(use_money))
      .map(({ name, use_money, balance }) => `${name}扣除:${use_money}元 余额:${balance}元`)
      .join('\n'),
  }
}

/** A bill of items, whatever has paid it. */
function billed(record: ConsumptionRecord): KindFields {
  const { type, money, product, userscardclose, integral } = record
  const counted = product.filter(paidByCounts)
  const countRows = (ofBoxSets: boolean) =>
    counted
      .filter(({ use_card }) => (use_card!.card_type === CardKind.boxSet) === ofBoxSets)
      .map(({ product, use_number, use_card }): ItemRow => {
        const endless = ofBoxSets ? (userscardclose ? '已用尽' : '用尽为止') : '无限次'
        return { name: nameOf(product), num: use_number, price: use_card!.left === unlimited ? endless : use_card!.left }
      })
  const items = itemsOf({ ...record, product: product.filter(line => !paidByCounts(line)) })
  const byStoredValue = type === ConsumptionRecordType.storedValue
  const exchanged = type === ConsumptionRecordType.exchange
  return {
    ...sums(record),
    list1: byStoredValue ? items : [],
    list3: countRows(false),
    // Its column has amounts, which the customer adds up.
    list4: byStoredValue
      ? []
      : items.map(({ name, num, price }) => ({ name, num, price: asMoney(new Decimal(price || 0).times(num || 0)) })),
    list5: countRows(true),
    moneyTotal: byStoredValue && !items.length ? money : undefined,
    points: exchanged ? integral?.value : undefined,
    lines: [{ toProp: 'cou-00', data: 'moneyTotal' }, countedFrom, { toProp: 'cou-24', data: 'points' }],
  }
}

const quick = (record: ConsumptionRecord): KindFields => ({ ...billed(record), payment_method: record.pay_method[0]?.payment_method })

/** What the customer can use from now on. */
function contentsOf({ card, log }: ConsumptionRecord): string | undefined {
  const kind = card?.card.type
  if (kind === CardKind.boxSet) return `包含服务:${card!.number_type === 1 ? `${card!.number}次服务` : '不限次数,用尽为止'}`
  if (kind === CardKind.equity) return `权益时效:${card!.duration_type === 1 ? '永久权益' : `${card!.duration}天`}`
  return (kind === CardKind.count || kind === CardKind.duration) && Array.isArray(log) ? listed('包含项目', log) : undefined
}

const listed = (title: string, items: RecordCounts[]) =>
  items.length
    ? `${title}:${items.map(({ field, value, after }) => `${field}x${after === unlimited ? '无限次' : Math.trunc(Number(value))}`).join(',')}`
    : undefined

function cardSold(record: ConsumptionRecord): KindFields {
  const { money, open_type, card, log, send, send_money, remark } = record
  const { name, type, duration, duration_unit_name } = card?.card ?? {}
  return {
    ...sums(record),
    total: undefined,
    money: `${money}元${Number(open_type) === CardSaleKind.card ? `(${name})` : ''}`,
    send_money: positive(send_money),
    duration: type === CardKind.duration ? `时长:${duration}${duration_unit_name}` : undefined,
    dataTimePro: contentsOf(record),
    additional: listed('赠送项目', send),
    balance: Array.isArray(log) ? undefined : log.after,
    remark,
  }
}

export const kinds: { [Kind in PrintKind]: (data: ReceiptData[Kind]) => KindFields } = {
  1: carOrder,
  2: roomBill,
  3: billed,
  4: billed,
  5: billed,
  6: quick,
  7: cardSold,
}
