// What a card of the catalogue holds, in words.
import { durationUnits, type CardType } from '@velmora/contract/cards/types'
import { CardKind, CountLimit, GradeTerm } from '@velmora/contract/codes'
import { fullName, timesOf } from '@velmora/contract/items/products'

/** The name of a card's kind, as its editor says it. */
export const kindName = (type: CardKind) =>
  ({ 1: '次卡', 2: '储值卡', 3: '时长卡', 4: '独立储值卡', 5: '套盒卡', 6: '权益卡', 7: '次卡' })[type]

/** Whether there is no limit to how often an item can be had. */
export const isEndless = ({ number_type }: { number_type: number }) => number_type === CountLimit.endless

interface Held extends Pick<CardType, 'type' | 'usable' | 'number'> {
  number_type: number
  level: { name?: string | null } | null
  products: { product: { name: string; attr_name?: string }; number: number; number_type: number }[]
}

/** What it says of its kind, and the words after that. */
export function contentsOf(card: Held): [label: string, text: string] {
  const { type, usable, number, products } = card
  if (type === CardKind.value || type === CardKind.discount) return ['可消费金额', usable]
  if (type === CardKind.equity) return ['权益', card.level?.name ?? '']
  if (type === CardKind.choice) return ['任选项目', `${number}次`]
  if (type === CardKind.boxSet) return ['服务次数', !products.length ? '' : isEndless(card) ? '不限次数用尽为止' : `${number}次`]
  const items = products.map(item => {
    const name = fullName(item.product)
    if (type === CardKind.duration) return isEndless(item) ? `无限${name}` : timesOf(name, item.number)
    return item.number > 0 ? timesOf(name, item.number) : name
  })
  return ['包含项目', items.join('+')]
}

/** How long it is good; nothing where time plays no part. */
export function termOf({ type, duration, duration_unit, duration_type }: CardType): string {
  if (type === CardKind.duration) return `${duration}${durationUnits[duration_unit]}`
  return type !== CardKind.equity ? '' : duration_type === GradeTerm.forever ? '永久' : `${duration}天`
}
