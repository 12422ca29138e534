// What the record of a card sale or a top-up says.
import { CardKind, cardKindNames, CardSaleKind, CountLimit, GradeTerm } from '@velmora/contract/codes'
import { asMoney, Decimal } from '@velmora/contract/money'
import type { ConsumptionRecord, RecordCounts } from '@velmora/contract/sales/records'
import { wholeNumber, type ShownFigure, type ShownItem } from './shown'

const { value, duration, discount, boxSet, equity, choice } = CardKind
const { counts, storedValue } = CardSaleKind

const isTopUp = ({ open_type }: ConsumptionRecord) => Number(open_type) === counts || Number(open_type) === storedValue
const entriesOf = ({ log }: ConsumptionRecord) => (Array.isArray(log) ? log : [])

export function soldName({ open_type, card }: ConsumptionRecord): string {
  if (Number(open_type) === counts) return '快速充次'
  if (Number(open_type) === storedValue) return '快速充值'
  if (!card) return ''
  const { name, type } = card.card
  return type === choice ? `${name} 共计：${card.number}次` : `${name}（${cardKindNames[type]}）`
}

const isEndless = ({ value, after }: RecordCounts) => !value || value === '0.00' || after > 999_999

/** What is on the card. */
export function contentsOf(record: ConsumptionRecord): ShownItem[] {
  const kind = record.card?.card.type
  if (!kind || kind === value) return []
  return entriesOf(record).map(entry => ({
    name: entry.field,
    price: kind === boxSet ? undefined : entry.product_price,
    number: kind === boxSet || kind === choice ? '' : isEndless(entry) ? '无限次' : `x${wholeNumber(entry.value)}`,
  }))
}

export function giftsOf(record: ConsumptionRecord): ShownItem[] {
  const priced = isTopUp(record) || record.card?.card.type === value
  return record.send.map(({ field, product_price, value }) => ({
    name: field,
    price: priced ? product_price : undefined,
    number: `x ${wholeNumber(value)}`,
  }))
}

/** What else the card gives. */
export function termsOf({ card, use_money, real_give }: ConsumptionRecord): ShownFigure[] {
  if (!card) return []
  const { type, zk_num, level, duration_type, duration: length, duration_unit_name } = card.card
  if (type === value) return [{ label: '可用金额', amount: use_money }]
  if (type === duration) return [{ label: '时长', text: `${length}${duration_unit_name}` }]
  if (type === discount) {
    return [
      { label: '可用金额', amount: real_give },
      { label: '卡项折扣', text: `${card.card.discount / 10}折` },
      { label: '独立折扣', text: `x${zk_num}项` },
    ]
  }
  if (type === boxSet)
    return [{ label: '服务次数', text: card.number_type === CountLimit.endless ? '不限次数用尽为止' : `x${card.number}` }]
  if (type !== equity) return []
  return [
    { label: '权益等级', text: level?.name ?? '' },
    { label: '权益时效', text: duration_type === GradeTerm.forever ? '永久' : `${length}${duration_unit_name}` },
    ...(Number(card.use_money) > 0 ? [{ label: '包含余额', amount: card.use_money }] : []),
  ]
}

export function paymentOf(record: ConsumptionRecord): ShownFigure[] {
  const { open_type, card, money, use_money, real_collect, pay_method, use_balance } = record
  const gift = Number(open_type) === storedValue ? new Decimal(use_money || money).minus(money) : new Decimal(0)
  const methods = use_balance ? '余额支付' : pay_method.map(({ payment_method }) => `${payment_method}、`).join('')
  return [
    ...(card && card.price !== '0.00' && !isTopUp(record) ? [{ label: '卡项价格:', amount: card.price }] : []),
    ...(isTopUp(record) && money !== '0.00'
      ? [{ label: Number(open_type) === storedValue ? '充值金额:' : '充次金额:', amount: money }]
      : []),
    ...(gift.gt(0) ? [{ label: '赠送金额:', amount: asMoney(gift) }] : []),
    { label: '实收金额:', amount: real_collect },
    ...(methods ? [{ label: '支付方式:', text: methods }] : []),
    // Whoever gives it back has to know how much came which way.
    ...(pay_method.length > 1 ? pay_method.map(({ payment_method, money }) => ({ label: `${payment_method}支付:`, amount: money })) : []),
  ]
}
