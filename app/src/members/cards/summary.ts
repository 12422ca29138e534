// What a member has left on his cards, in one line.
import { CardKind } from '@velmora/contract/codes'
import { fullName, timesOf } from '@velmora/contract/items/products'
import type { MemberCard, MemberCardItem } from '@velmora/contract/members/cards'
import { isEndless } from '@/cards/contents'
import type { CardsReply } from '@/cards/usable'
import { hasBalance, isShown, leftOn, stateOf } from './cardLines'

const counts = (items: MemberCardItem[], endless: boolean) =>
  items
    .map(item => {
      const name = fullName(item.product)
      return endless && isEndless(item) ? `${name}无限次数` : timesOf(name, item.number)
    })
    .join('、')

function textOf(
  { card_type, card, use_money, surplus_number, products }: MemberCard,
  { money, is_expire, expire_text }: CardsReply['user'],
): string {
  if (card_type === CardKind.value) return `储值卡：${money}${is_expire === 1 ? '' : `\n剩余时间：${expire_text}`}`
  if (card_type === CardKind.discount) return `${card.name} 余额：${use_money}`
  if (card_type === CardKind.count) return `次卡：${counts(products, false)}`
  if (card_type === CardKind.choice) return `次卡：任选项目${surplus_number}次`
  return card_type === CardKind.equity ? card.name : counts(products, true)
}

/** The cards of use, and how many things he holds: a balance counts without its card, too, but no card whose money was all taken back. */
function heldBy({ list, user }: CardsReply) {
  const balance = hasBalance(user)
  const cards = list.filter(({ card_type, card_id }) =>
    card_type === CardKind.value ? balance : card_type !== CardKind.count || card_id === 1,
  )
  const others = cards.filter(({ card_type }) => card_type !== CardKind.value)
  return { cards, held: others.length + Number(balance) }
}

export function cardSummary(reply: CardsReply): string {
  const { cards, held } = heldBy(reply)
  const { user } = reply
  if (held === 1 && cards[0]) return textOf(cards[0], user)
  return held === 0 ? '未办卡' : held === 1 ? user.money : `${held}张`
}

const named: CardKind[] = [CardKind.discount, CardKind.boxSet, CardKind.choice]

/** Of several cards what can still be used on them, the money first, or what is owed. Where nothing is left, why they pay no more. */
export function cardContents(reply: CardsReply): string {
  const { cards, held } = heldBy(reply)
  const { money, is_expire } = reply.user
  const shown = cards.filter(isShown)
  const balance = Number(money) > 0
  const states = [...(balance && is_expire === 1 ? ['已过期'] : []), ...shown.map(stateOf)]
  const over = states.every(Boolean) ? [...new Set(states)].join('、') : ''
  if (held < 2) return over
  const left = [
    ...((balance && is_expire !== 1) || Number(money) < 0 ? [`余额${money}`] : []),
    ...shown
      .filter(card => card.card_type !== CardKind.equity && !stateOf(card))
      .map(card => `${named.includes(card.card_type) ? card.card.name : ''}${leftOn(card)[1]}`),
  ]
  return left.join('，') || over
}
