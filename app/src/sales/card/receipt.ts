// What the receipt of a card sale says.
import type { CardItem, CardType } from '@velmora/contract/cards/types'
import { CardKind, CardSaleKind, PaymentMethodId } from '@velmora/contract/codes'
import type { MemberRecord } from '@velmora/contract/members/profile'
import { asMoney, Decimal } from '@velmora/contract/money'
import type { PaymentLine } from '@velmora/contract/sales/payment'
import { isEndless, termOf } from '@/cards/contents'
import type { CardSaleSummary } from '@/printing/receipt/data'
import { formOf, namesOf, type SaleForms } from './saleForms'

interface Sold {
  mode: CardSaleKind
  forms: SaleForms
  card?: CardType
  member: Partial<MemberRecord>
  payment_method: PaymentLine[]
  use_balance: 0 | 1
}

const list = (title: string, names: string) => (names ? `${title}:${names}` : '')
const itemText = (item: CardItem) => `${item.product.name}x${isEndless(item) ? '无限次' : item.number}`
const serviceText = (item: CardItem) => (isEndless(item) ? '不限次数,用尽为止' : `${item.number}次服务`)

/** What is on a card besides its money. */
function contentsOf(card: CardType): string {
  const { type, products } = card
  if (type === CardKind.count || type === CardKind.duration) return list('包含项目', products.map(itemText).join(','))
  if (type === CardKind.boxSet) return list('包含服务', products.map(serviceText).join(','))
  return type === CardKind.equity ? `权益时效:${termOf(card).replace('永久', '永久权益')}` : ''
}

/** What the customer can spend beyond what he paid. */
function giftOn({ type, usable, price }: CardType): number | undefined {
  if (type !== CardKind.value && type !== CardKind.discount) return
  return Decimal.max(0, new Decimal(usable).minus(price)).toNumber() || undefined
}

export function cardReceipt({ mode, forms, card, member, payment_method, use_balance }: Sold): CardSaleSummary {
  const form = formOf(forms, mode)
  const { integral = 0, name = '' } = member
  const { remark, open_time: created_at } = form
  const owed = payment_method.find(({ id }) => id === PaymentMethodId.arrears)?.money ?? 0
  const real_collect = asMoney(new Decimal(form.real_collect || 0).minus(owed))
  const shared = { user: { integral, name }, use_balance, payment_method, created_at, remark, real_collect }
  const gifts = list('赠送项目', namesOf(form.additional))
  if (mode === CardSaleKind.card && card) {
    const duration = card.type === CardKind.duration ? `时长:${termOf(card)}` : undefined
    const money = `${Number(card.price)}元(${card.name})`
    return { ...shared, money, send_money: giftOn(card), dataTimePro: contentsOf(card), duration, additional: gifts }
  }
  const { FollowCardOne: counts, FollowCard: value } = forms
  if (mode === CardSaleKind.counts) return { ...shared, money: `${counts.money}元`, additional: list('包含项目', namesOf(counts.product)) }
  return { ...shared, money: `${value.money || 0}元`, send_money: value.send_money || undefined, additional: gifts }
}
