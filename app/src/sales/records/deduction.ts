// What the record of a deduction or of a paid sale says of its items and its money.
import { CardKind, ConsumptionRecordType } from '@velmora/contract/codes'
import { fullName } from '@velmora/contract/items/products'
import type { ConsumptionRecord } from '@velmora/contract/sales/records'
import { isDeduction } from '@/components/lists/openRecord'
import { freightOf, paidByCounts } from '@/printing/receipt/kinds'
import { isUnlimited, wholeNumber, type ShownFigure, type ShownItem } from './shown'

const { counts, storedValue, paid, repayment, exchange } = ConsumptionRecordType
const { value, duration, discount, boxSet, choice } = CardKind

/** What kind of bill it is. */
export const titleOf = (record: ConsumptionRecord) =>
  record.type === paid ? '零散收银' : isDeduction(record) ? '扣卡结账' : record.type_name

/** The cards that have paid a part of a bill. What was written by hand for a car is no line of it. */
export function payingCards({ product, use_money, used_card: { yue, zhekou } }: ConsumptionRecord): string[] {
  const stored = Number(use_money) ? [...(Number(yue.use_money) ? ['储值卡'] : []), ...zhekou.map(({ name }) => name)] : []
  return [...new Set([...product.flatMap(({ use_card }) => use_card?.name ?? []), ...stored])]
}

/** What was used, beside its picture; nothing where money alone paid. */
export function cardName(record: ConsumptionRecord): string {
  const { type, card } = record
  if (type === paid) return payingCards(record).join('、')
  if (type === repayment || type === exchange) return ''
  if (!card) return '储值卡'
  return card.card.type === choice
    ? `${card.card.name}（当前剩余：${card.surplus_number}次）`
    : `${card.card.name}（${card.card.type_name}）`
}

/** A bill without lines is an amount. */
export function itemsOf({ card, log, product }: ConsumptionRecord): ShownItem[] {
  const kind = card?.card.type
  if (card && kind !== value && kind !== discount && Array.isArray(log)) {
    const leftText = (after: number) => {
      if (kind === choice) return ''
      if (!isUnlimited(after)) return `余${wholeNumber(after)}次`
      return card.card_type === duration ? '无限次' : kind === boxSet ? '不限次数 用完为止' : ''
    }
    return log.map(({ field, product_price, value, after }) => ({
      name: field,
      price: kind === boxSet ? undefined : product_price,
      number: `x${wholeNumber(-value)}`,
      left: leftText(after),
    }))
  }
  return product.map(line => {
    const { product, addons, new_product_price, old_product_price, use_number, use_card } = line
    const counted = paidByCounts(line)
    return {
      name: `${fullName(product)}${addons && ` +${addons}`}`,
      // The balance pays list prices, and for counts nobody is charged.
      ...(kind === value || counted ? { price: old_product_price } : { charged: new_product_price, price: old_product_price }),
      number: `x${use_number}`,
      ...(counted && { left: `${use_card!.name}${isUnlimited(use_card!.left) ? '' : `余${use_card!.left}次`}` }),
    }
  })
}

const methods = ({ pay_method }: ConsumptionRecord, after: string): ShownFigure[] =>
  pay_method.map(({ payment_method, money }) => ({ label: `${payment_method}${after}`, amount: money }))

const notZero = (amount: string) => amount !== '0.00'

/** How it was paid, what lowered it, and what went to the balance before. */
export const paymentOf = (record: ConsumptionRecord): ShownFigure[] => [
  ...(notZero(record.to_balance) ? [{ label: '定金转入余额:', amount: record.to_balance }] : []),
  ...paidOf(record),
]

function paidOf(record: ConsumptionRecord): ShownFigure[] {
  const { type, card, log, full_minus_info: offer, money_reward, real_collect, use_money, discount, deposit, level_radio_price } = record
  const coupons = record.coupon.map(({ users_coupon_name, discount }) => ({
    label: `优惠券(${users_coupon_name})抵扣:`,
    off: discount,
  }))
  if (type === counts) {
    if (card?.card.type === boxSet || card?.card.type === duration) return []
    return [{ label: '实收价格:', amount: real_collect }, ...methods(record, '支付:').slice(0, 1)]
  }
  if (type === storedValue) {
    return [
      ...(notZero(level_radio_price) ? [{ label: '等级折扣:', off: level_radio_price }] : []),
      ...(offer ? [{ label: '店铺满减:', off: offer.minus }] : []),
      ...(Number(money_reward) > 0 ? [{ label: '奖励金:', off: money_reward }] : []),
      ...coupons,
      ...(notZero(use_money) ? [{ label: '扣卡金额:', amount: use_money }] : []),
      { label: '当前余额:', amount: Array.isArray(log) ? '0.00' : log.after },
      ...(notZero(real_collect) ? [{ label: '另付金额:', amount: real_collect }] : []),
      ...methods(record, '支付'),
      ...(record.use_balance ? [{ label: '支付方式', text: '欠余额' }] : []),
    ]
  }
  if (type === repayment) return methods(record, '支付:')
  if (type === exchange) return [{ label: '兑换积分:', text: String(record.integral?.value ?? 0) }]
  if (type !== paid) return []
  const member = record.user.id !== 0
  const freight = freightOf(record)
  return [
    ...(offer ? [{ label: '店铺满减:', note: `满${offer.full}减${offer.minus}`, off: record.full_minus_discount }] : []),
    ...(notZero(discount) ? [{ label: '自定义优惠:', off: discount }] : []),
    ...(notZero(deposit) ? [{ label: '已付定金:', off: deposit }] : []),
    ...(member && notZero(money_reward) ? [{ label: '奖励金抵扣:', off: money_reward }] : []),
    ...(member ? coupons : []),
    // Beside money, on the bills of rooms and cars.
    ...(notZero(use_money) ? [{ label: '扣卡金额:', amount: use_money }] : []),
    // In the online mall.
    ...(notZero(freight) ? [{ label: '运费:', amount: freight }] : []),
    ...(record.use_balance ? [{ label: '余额支付:', amount: real_collect }] : []),
    ...methods(record, '支付:'),
  ]
}
