import { CardKind } from '@velmora/contract/codes'
import type { RuledCard } from '@velmora/contract/staff/rules'

const unlimited = 2

/** What a card gives, in a line: the label, and what stands after it. */
export function contentsOf({ type, products, number_type, number, usable, level }: RuledCard): [string, string] {
  const { count, duration, boxSet, equity, choice, value, discount } = CardKind
  const items = (some: (one: RuledCard['products'][number]) => string) => products.map(some).join('+')
  const times = (name: string, count: number) => (count > 0 ? `${name}${count}次` : name)
  switch (type) {
    case count:
      return ['包含项目', items(({ product, number }) => times(product.name, number))]
    case duration:
      return [
        '包含项目',
        items(({ product, number, number_type }) => (number_type === unlimited ? `无限${product.name}` : `${product.name}${number}次`)),
      ]
    case boxSet:
      return ['服务次数', !products.length ? '' : number_type === unlimited ? '不限次数用尽为止' : `${number}次`]
    case equity:
      return ['权益等级', level?.name ?? '']
    case choice:
      return ['任选项目', `${number}次`]
    case value:
    case discount:
      return ['可消费金额', usable]
    default:
      return ['可消费金额', '']
  }
}
