// How the history of a member writes his records.
import { readHandWritten } from '@velmora/contract/cars/orders'
import { CardKind, CardSaleKind, ConsumptionRecordType, PaymentMethodId, cardKindNames } from '@velmora/contract/codes'
import { fullName } from '@velmora/contract/items/products'
import type { ConsumptionRecord } from '@velmora/contract/sales/records'
import type { Money } from '@velmora/contract/wire'
import { isDeduction, isSale } from '@/components/lists/openRecord'
import { paidByCounts } from '@/printing/receipt/kinds'
import { payingCards } from './deduction'
import { isUnlimited, wholeNumber } from './shown'

/** What a history can be narrowed down to; the service knows them by these numbers. */
export const historyTabs = ['全部', '办卡记录', '扣卡记录', '零散收银']
const all = 0
const sales = 1
const deductions = 2

const { cardSale, paid } = ConsumptionRecordType
const { count, value, duration, discount, boxSet, choice } = CardKind

export function titleOf(record: ConsumptionRecord, tab: number): string {
  const { card_type, card } = record
  if (tab === sales) return cardKindNames[card_type as CardKind] ?? '办卡充值'
  if (tab === deductions && record.type === paid) return payingCards(record).join('、')
  if (tab === deductions) return card_type === count || card_type === value ? cardKindNames[card_type] : (card?.card.name ?? '扣卡结账')
  if (isSale(record)) return '办卡充值'
  return isDeduction(record) ? '扣卡结账' : '零散收银'
}

/** Counts are no money. */
export function amountOf(record: ConsumptionRecord, tab = all): Money | undefined {
  const { type, card_type, real_collect, use_money } = record
  if (tab === deductions && type === paid) return Number(use_money) ? use_money : undefined
  if (type === cardSale || type === paid) return real_collect
  if (!isDeduction(record) || card_type === count || card_type === duration || card_type === boxSet) return undefined
  return card_type === value || card_type === discount ? use_money : real_collect
}

/** What stored value has paid of a bill whose amount says what was collected. */
export const paidBeside = ({ type, use_money }: ConsumptionRecord, tab = all): Money | undefined =>
  type === paid && tab !== deductions && Number(use_money) ? use_money : undefined

/** What was paid besides a card whose part is the amount. */
export const paidOnTop = (record: ConsumptionRecord): Money | undefined =>
  isDeduction(record) && amountOf(record) !== record.real_collect && Number(record.real_collect) ? record.real_collect : undefined

/** What a bill left to be paid later: its amount does not hold it. */
export const owedOf = ({ pay_method }: ConsumptionRecord): Money | undefined =>
  pay_method.find(({ payment_id }) => payment_id === PaymentMethodId.arrears)?.money

/** What was sold. */
export function soldText({ card, open_type, money, real_give }: ConsumptionRecord): string[] {
  const { type_name = '', name = '' } = card?.card ?? {}
  if (type_name === cardKindNames[value] && Number(open_type) === CardSaleKind.storedValue)
    return [`快速充值 ${money}元`, `实到金额： ${real_give}元`]
  if (type_name === cardKindNames[count]) return [Number(open_type) === CardSaleKind.counts ? `快速充次 ${money}元` : name]
  return [`详情：${name}`]
}

/** An item, and what is said of its count in smaller type. */
type Used = [name: string, count: string]

/** What was used or bought. */
export function usedItems(
  { card_type, card, log, product, car_order }: ConsumptionRecord,
  tab: number,
): { items: Used[]; between: string; rest: string } {
  const entries = Array.isArray(log) ? log : []
  if (card_type === count || card_type === duration || (card_type === choice && tab === all)) {
    const leftText = (after: number) => (card?.card.type === count && !isUnlimited(after) ? `/余${wholeNumber(after)}次` : '')
    return {
      items: entries.map(({ field, value, after }) => [field, `x${wholeNumber(-value)}${leftText(after)}`]),
      between: '、',
      rest: `${entries.length ? '' : '未记录消费项'}${card_type === choice ? ` 共计剩余：${card?.surplus_number ?? 0}次` : ''}`,
    }
  }
  if (card_type === boxSet) {
    return { items: entries.map(({ value }) => ['服务', `${wholeNumber(-value)}次`]), between: '', rest: entries.length ? '' : '已用尽' }
  }
  const items: Used[] = [
    ...product.map((line): Used => {
      const left = paidByCounts(line) && !isUnlimited(line.use_card!.left) ? `/余${line.use_card!.left}次` : ''
      return [fullName(line.product), `x${line.use_number}${left}`]
    }),
    ...readHandWritten(car_order?.custom).map(({ name }): Used => [name, 'x1']),
  ]
  return { items, between: '、', rest: items.length ? '' : '未记录消费项' }
}
