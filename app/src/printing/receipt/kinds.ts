// What each kind of receipt says of its own.
import { readHandWritten } from '@velmora/contract/cars/orders'
import { CardKind, ConsumptionRecordType, CouponType, PaymentMethodId } from '@velmora/contract/codes'
import { asMoney, Decimal } from '@velmora/contract/money'
import type { ConsumptionRecord } from '@velmora/contract/sales/records'
import type { CardSaleSummary, CarOrder, PrintKind, ReceiptData, RoomBill } from './data'
import type { ItemRow, KindFields, Line, Lists, Value } from './fields'

const unlimited = 99_999_999
const byCounts: number[] = [CardKind.count, CardKind.choice]
export const positive = (value: Value) => (Number(value) > 0 ? value : undefined)
const nameOf = (product: { name?: string; attr_name?: string } = {}) => `${product.name ?? ''} ${product.attr_name ?? ''}`
const fullMinus = (info: CarOrder['full_minius_info']) => (info ? `满${info.full}减${info.minus}` : undefined)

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

const paidBy = ({ use_balance, pay_method }: ConsumptionRecord) =>
  use_balance === 1 ? '余额' : pay_method.map(({ payment_id }) => `${paymentName(payment_id)}、`).join('')

const byHand = (custom?: string): ItemRow[] =>
  readHandWritten(custom).map(({ name, price }) => ({ name, num: 1, price: Number(price) || '0' }))

const itemsOf = ({ product, car_order }: ConsumptionRecord): ItemRow[] => [
  ...product.map(line => ({ name: nameOf(line.product), num: line.use_number, price: line.new_product_price })),
  ...byHand(car_order?.custom),
]

const cardPaid: Line<'coupon'> = { toProp: 'cou-02', data: ['cardName', 'moneyCard', 'after'] }

function carOrder(order: CarOrder): KindFields {
  const { user, use_card_money, money_use_card: card, zk_card_res = [], products = [] } = order
  const fields: KindFields = {
    paragraph: zk_card_res.map(({ name, use_money, balance }) => `${name}:扣除:${use_money}元、 剩余${balance}元`).join('\n'),
    coupon: order.coupon_discount?.coupon?.name ?? order.coupon_full_minus?.coupon?.name,
    full_minius_info: fullMinus(order.full_minius_info),
    payment_method: order.pay_method?.payment_method,
    lines: [cardPaid],
  }
  if (order.money_use_card_type === CardKind.discount) {
    Object.assign(fields, { cardName: card?.card?.name, moneyCard: use_card_money, after: card?.use_money ?? 0 })
  } else if (order.money_use_card_type === CardKind.value || Number(use_card_money) > 0) {
    Object.assign(fields, { cardName: '储值卡', moneyCard: use_card_money, after: user?.money ?? 0 })
  }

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
  return { ...fields, ...rows }
}

function roomBill(bill: RoomBill): KindFields {
  const { used_card: { yue, zhekou = [] } = {}, taohe = [], products = [] } = bill
  // Each entry serves one line.
  const cards = [...(bill.use_card ?? [])]
  const cut = (money: Value) => (Math.trunc(Number((Number(money) * 100).toFixed(4))) / 100).toFixed(2)
  const chosen = (id: Value, offered: { id: number; store_coupon_name: string }[] = []) =>
    Number(id) > 0 ? offered.find(coupon => coupon.id === Number(id))?.store_coupon_name : undefined

  const rows: Required<Lists> = { list1: [], list2: [], list3: [], list4: [], list5: [] }
  const lasting = (left = 0) => (left === unlimited ? '用尽为止' : Number(left) || 0)
  for (const { use_card_id } of taohe) {
    for (const { card, card_surplus_number } of cards.filter(one => one.card_id === use_card_id && one.card_type === CardKind.boxSet)) {
      rows.list5.push({ name: `套盒卡:${card?.card?.name ?? ''}服务`, num: 1, price: lasting(card_surplus_number) })
    }
  }
  for (const { product, product_id, use_coupon_type, use_coupon_name = '', use_card, number: num, price } of products) {
    const name = nameOf(product)
    if (use_coupon_type) rows.list4.push({ name: `${product?.name ?? ''}${use_coupon_name}`, num, price })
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
  return {
    ...rows,
    paragraph: [
      ...(yue && Number(yue.use_money) ? [`储值卡:扣除:${yue.use_money}元、 余额:${yue.balance}元 `] : []),
      ...zhekou.map(({ name, use_money, balance }) => `${name}:扣除:${cut(use_money)}元、 剩余${balance}元 `),
    ].join('\n'),
    full_minius_info: Number(bill.full_minus_use_id) > 0 ? fullMinus(bill.full_minus_info) : undefined,
    payment_method: bill.payment_method?.[0]?.name,
    coupon:
      chosen(bill.coupon_discount_money_use_id, bill.coupon_discount_canuse) ??
      chosen(bill.coupon_full_minus_use_id, bill.coupon_full_minus_canuse),
  }
}

const deductionCards: Partial<Record<number, string>> = {
  [CardKind.duration]: '时长卡',
  [CardKind.discount]: '独立储值卡',
  [CardKind.boxSet]: '套盒卡',
  [CardKind.choice]: '任选次卡',
}

function deduction(record: ReceiptData[3]): KindFields {
  const { type, card, log, use_money, money, userscardclose } = record
  const fields: KindFields = {
    level_radio_price: positive(record.level_radio_price),
    full_minius_info: fullMinus(record.full_minus_info),
    payment_method: paidBy(record),
    cardName: !card ? '储值卡' : card.card_type === CardKind.count ? '次卡' : card.card.name || deductionCards[card.card_type],
  }
  if (type === ConsumptionRecordType.storedValue) {
    const list1 = itemsOf(record)
    return {
      ...fields,
      list1,
      moneyCard: use_money,
      after: Array.isArray(log) ? '' : log.after,
      moneyTotal: list1.length ? undefined : money,
      lines: [{ toProp: 'cou-00', data: 'moneyTotal' }, cardPaid],
    }
  }
  const counts = Array.isArray(log) ? log : []
  const rows = (price: (after: number) => Value, none: Value): ItemRow[] =>
    counts.map(({ field, value, after }) => ({ name: field ?? '', num: Math.trunc(-value) || none, price: price(Number(after) || 0) }))
  if (card?.card_type === CardKind.boxSet) {
    fields.list5 = rows(after => (userscardclose === 1 ? '已用尽' : card.number_type === 2 ? '用尽为止' : after), '')
  } else if (card) {
    // One bill may have been paid by cards of several kinds.
    fields.list3 = rows(after => (after > 99_999 ? '无限次' : after), card.card_type === CardKind.duration ? '' : 0)
  }
  return { ...fields, lines: type === ConsumptionRecordType.counts ? [{ toProp: 'cou-03', data: 'cardName' }] : [] }
}

const paid = (record: ConsumptionRecord): KindFields => ({
  full_minius_info: fullMinus(record.full_minus_info),
  payment_method: paidBy(record),
  // Its column has amounts, which the customer adds up.
  list4: itemsOf(record).map(({ name, num, price }) => ({ name, num, price: asMoney(new Decimal(price || 0).times(num || 0)) })),
})

const memberPaid = (record: ConsumptionRecord): KindFields => ({
  ...paid(record),
  level_radio_price: positive(record.level_radio_price),
  coupon: record.coupon.map(({ users_coupon_name, discount }) => ` 优惠券(${users_coupon_name})抵扣:${discount}`).join(' \n'),
})

const quick = (record: ConsumptionRecord): KindFields => ({ ...paid(record), payment_method: record.pay_method[0]?.payment_method })

function cardSold(sale: CardSaleSummary): KindFields {
  const { money, send_money, duration, dataTimePro, additional, remark, use_balance, payment_method = [] } = sale
  const names = payment_method.map(line => `${line.payment_id ? line.payment_method : paymentName(line.id)}、`)
  return { money, send_money, duration, dataTimePro, additional, remark, payment_method: use_balance === 1 ? '余额' : names.join('') }
}

export const kinds: { [Kind in PrintKind]: (data: ReceiptData[Kind]) => KindFields } = {
  1: carOrder,
  2: roomBill,
  3: deduction,
  4: memberPaid,
  5: paid,
  6: quick,
  7: cardSold,
}
