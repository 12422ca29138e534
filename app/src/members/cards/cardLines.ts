// What is left on a card, and whether it still serves.
import { CardKind, GradeTerm } from '@velmora/contract/codes'
import { fullName, timesOf } from '@velmora/contract/items/products'
import type { MemberCard, MemberCardItem } from '@velmora/contract/members/cards'
import { day, second } from '@velmora/contract/time'
import type { Money } from '@velmora/contract/wire'
import { isEndless } from '@/cards/contents'
import type { CardsReply } from '@/cards/usable'
import { now } from '@/platform/time'

/** A limited item follows the one before it with a plus sign. */
const joined = (items: MemberCardItem[], text: (item: MemberCardItem) => string, endless: (item: MemberCardItem) => string) =>
  items.map((item, index) => (isEndless(item) ? endless(item) : `${index ? '+' : ''}${text(item)}`)).join('')

const counts = (items: MemberCardItem[]) =>
  joined(
    items,
    ({ product, number }) => timesOf(fullName(product), number),
    ({ product }) => `无限${fullName(product)}`,
  )

export function leftOn({ card_type, products, use_money, surplus_number, card }: MemberCard): [label: string, value: string] {
  if (card_type === CardKind.discount) return ['余额', use_money]
  if (card_type === CardKind.boxSet)
    return [
      '余次',
      joined(
        products,
        ({ number }) => `${number}次`,
        () => '不限次数，用尽为止',
      ),
    ]
  if (card_type === CardKind.equity) return ['权益', card.level.name ?? '']
  if (card_type === CardKind.choice) return ['任选项目', `${surplus_number}次`]
  return ['余次', counts(products)]
}

/** How long cards that end still serve. */
export function validity({ card_type, duration_type, is_expire, expire_text }: MemberCard): [label: string, value: string] | undefined {
  if (card_type === CardKind.equity) return ['剩余时效', duration_type === GradeTerm.forever ? '永久' : is_expire ? '' : expire_text]
  if (card_type === CardKind.duration) return ['剩余天数', is_expire ? '' : expire_text]
}

const counted: CardKind[] = [CardKind.count, CardKind.boxSet, CardKind.choice]

export function stateOf({ card_type, surplus_number, use_money, is_expire, duration_type }: MemberCard): '' | '已用尽' | '已过期' {
  if (counted.includes(card_type)) return surplus_number === 0 ? '已用尽' : ''
  if (card_type === CardKind.discount) return Number(use_money) === 0 ? '已用尽' : ''
  return is_expire && duration_type !== GradeTerm.forever ? '已过期' : ''
}

/** The same, and what else keeps a member from paying with it now: a card whose days do not run pays nothing. */
export function hindranceOf(card: MemberCard): ReturnType<typeof stateOf> | '已暂停计时' {
  if (card.card_type !== CardKind.duration) return stateOf(card)
  return stateOf(card) || (card.surplus_number === 0 ? '已用尽' : card.suspend_time > 0 ? '已暂停计时' : '')
}

/** Stored value stands for itself, and counts on cards of old cannot be used. */
export const isShown = ({ card_type, card_id }: MemberCard) =>
  card_type !== CardKind.value && (card_type !== CardKind.count || card_id === 1)

/** Whole days that a card has left; while they do not run, none goes. */
export function daysLeft({ end_time, suspend_time }: Pick<MemberCard, 'end_time' | 'suspend_time'>, from = now() / 1000): number {
  return Math.max(0, Math.floor((end_time - (suspend_time || from)) / (day / second)))
}

/** Whoever owes from his balance has one, too, even if nothing was ever on it. */
export const hasBalance = ({ total, money }: CardsReply['user']) => Number(total) > 0 || Number(money) < 0

/** What `HeldCard` says of a balance. */
export const balanceFace = (money: Money) => ({ kind: CardKind.value, name: '储值卡', label: '余额', left: money })

/** What it says of a card. */
export function cardFace(card: MemberCard) {
  const [label, left] = leftOn(card)
  const time = validity(card)
  return {
    kind: card.card_type,
    name: card.card.name,
    price: card.card_type === CardKind.count ? undefined : card.price,
    label,
    left,
    // One that has ended says so.
    note: time?.[1] && time.join('：'),
  }
}
