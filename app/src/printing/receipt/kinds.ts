// What each kind of receipt says of its own.
import { readHandWritten } from '@velmora/contract/cars/orders'
import { CardKind, CardSaleKind, ConsumptionRecordType, CountLimit, GradeTerm, PaymentMethodId } from '@velmora/contract/codes'
import { asMoney, Decimal, sum } from '@velmora/contract/money'
import type { ConsumptionRecord, RecordCounts } from '@velmora/contract/sales/records'
import { countsAlike } from '@/platform/trade'
import type { PrintKind } from './data'
import type { ItemRow, KindFields, Line, Lists, Value } from './fields'

const unlimited = 99_999_999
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

/** The cards that have paid with counts. */
const countedFrom: Line<'coupon'> = { toProp: 'cou-03', data: 'cardName' }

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
  const { money, discount, deposit, money_reward, level_radio_price, vip_discount, full_minus_discount, pay_method, coupon } = record
  const { yue, zhekou } = record.used_card
  const coupons = coupon.map(({ discount }) => discount)
  const lowered = sum([
    countedOf(record),
    level_radio_price,
    vip_discount,
    full_minus_discount,
    money_reward,
    discount,
    deposit,
    ...coupons,
  ])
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
    deposit: positive(record.deposit),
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
    paragraph: [
      ...(Number(record.to_balance) ? [`定金转入余额:${record.to_balance}元`] : []),
      ...[{ ...yue, name: '储值卡' }, ...zhekou]
        .filter(({ use_money }) => Number(use_money))
        .map(({ name, use_money, balance }) => `${name}扣除:${use_money}元 余额:${balance}元`),
    ].join('\n'),
  }
}

/** Units that are alike. */
function merged(rows: ItemRow[]): ItemRow[] {
  const all: ItemRow[] = []
  for (const row of rows) {
    const same = all.find(({ name }) => name === row.name)
    if (same) Object.assign(same, { num: Number(same.num) + Number(row.num), price: asMoney(sum([same.price!, row.price!])) })
    else all.push({ ...row })
  }
  return all
}

/** What the customer has had, by what has paid it. */
function listsOf({ type, product, prepaid = [], car_order, userscardclose }: ConsumptionRecord): Lists {
  const rows: Required<Lists> = { list1: [], list2: [], list3: [], list4: [], list5: [] }
  for (const line of product) {
    const { use_card: card, use_number: num, new_product_price: price, coupon_name, product_id } = line
    // Of several units, the coupon was for one.
    const name = coupon_name && num === 1 ? `${line.product.name}-${coupon_name}` : nameOf(line.product)
    if (card && paidByCounts(line)) {
      const ofBoxSet = card.card_type === CardKind.boxSet
      const endless = card.card_type === CardKind.duration ? '无限次' : ofBoxSet && userscardclose ? '已用尽' : '用尽为止'
      const row = { name, num, price: card.left === unlimited ? endless : card.left }
      if (ofBoxSet) rows.list5.push(product_id ? row : { ...row, name: `套盒卡:${card.name}服务` })
      else rows.list3.push(row)
    } else if (type === ConsumptionRecordType.storedValue || card?.card_type === CardKind.value) rows.list1.push({ name, num, price })
    // These have amounts, which the customer adds up.
    else rows[card ? 'list2' : 'list4'].push({ name, num, price: asMoney(new Decimal(price || 0).times(num || 0)) })
  }
  rows.list1.push(...readHandWritten(car_order?.custom).map(({ name, price }) => ({ name, num: 1, price: asMoney(Number(price) || 0) })))
  if (countsAlike()) rows.list4 = merged(rows.list4)
  rows.list4.push(...prepaid.map(({ name, money }) => ({ name: `${name}-已付${money}元`, num: 1, price: '0.00' })))
  return rows
}

/** A bill of items, whatever has paid it. */
function billed(record: ConsumptionRecord): KindFields {
  const { type, money, integral } = record
  const lists = listsOf(record)
  return {
    ...sums(record),
    ...lists,
    moneyTotal: type === ConsumptionRecordType.storedValue && !lists.list1!.length ? money : undefined,
    points: type === ConsumptionRecordType.exchange ? integral?.value : undefined,
    lines: [{ toProp: 'cou-00', data: 'moneyTotal' }, countedFrom, { toProp: 'cou-24', data: 'points' }],
  }
}

const quick = (record: ConsumptionRecord): KindFields => ({ ...billed(record), payment_method: record.pay_method[0]?.payment_method })

/** What the customer can use from now on. */
function contentsOf({ card, log }: ConsumptionRecord): string | undefined {
  const kind = card?.card.type
  if (kind === CardKind.boxSet)
    return `包含服务:${card!.number_type === CountLimit.endless ? '不限次数,用尽为止' : `${card!.number}次服务`}`
  if (kind === CardKind.equity) return `权益时效:${card!.duration_type === GradeTerm.forever ? '永久权益' : `${card!.duration}天`}`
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

export const kinds: { [Kind in PrintKind]: (record: ConsumptionRecord) => KindFields } = {
  1: billed,
  2: billed,
  3: billed,
  4: billed,
  5: billed,
  6: quick,
  7: cardSold,
}
