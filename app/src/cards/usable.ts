// What a member can pay with, and the screen on which he does.
import { CardKind } from '@velmora/contract/codes'
import type { HeldCardCalls, MemberCard } from '@velmora/contract/members/cards'
import type { Id, Money } from '@velmora/contract/wire'
import type { PagePath } from '@/platform/pages'
import type { Params } from '@/platform/stack'
import { intervalTime, now } from '@/platform/time'

export type CardsReply = HeldCardCalls['/users/card']['data']

/** A member's balance, offered beside his cards. */
export interface BalanceCard {
  card_id: ''
  card_type: 2
  name: string
  real_give: Money
  /** How many cards he holds. */
  total: number
}

export type UsableCard = MemberCard | BalanceCard

const counted: CardKind[] = [CardKind.duration, CardKind.boxSet, CardKind.choice]

/** Whether something is left on a card that pays: neither the balance nor a grade does by itself. */
function pays({ card_type, card_id, surplus_number, use_money }: MemberCard): boolean {
  if (card_type === CardKind.count) return card_id === 1 && Number(surplus_number) > 0
  if (card_type === CardKind.discount) return Number(use_money) > 0
  return counted.includes(card_type) && Number(surplus_number) > 0
}

export const balanceCard = ({ user, total }: Pick<CardsReply, 'user' | 'total'>): BalanceCard => ({
  card_id: '',
  card_type: 2,
  name: '储值卡',
  real_give: user.money,
  total,
})

/** With `grades`, cards that give a grade count too. */
export function usableCards({ list, user, total }: CardsReply, grades = false): UsableCard[] {
  const balance =
    list.some(({ card_type }) => card_type === CardKind.value) && Number(user.total) > 0 && Number(user.money) > 0 && user.is_expire !== 1
  return [
    ...list.filter(card => pays(card) || (grades && card.card_type === CardKind.equity)),
    ...(balance ? [balanceCard({ user, total })] : []),
  ]
}

/** With less than three minutes left, it may be over before it is deducted. */
const hasEnded = (time: string | number) => !!time && !intervalTime(time)

/** What pays for one of a class: his other cards are offered where one is chosen. */
export function lastingCards(reply: CardsReply): UsableCard[] {
  return usableCards(reply).flatMap((card): UsableCard[] => {
    if (card.card_type === CardKind.choice || (card.card_type === CardKind.value && hasEnded(reply.user.valid_date))) return []
    return [card.card_type === CardKind.duration && hasEnded(card.end_time) ? { ...card, is_expire: 1 } : card]
  })
}

/** The screen on which this card pays. */
export function deductionWith(item: UsableCard, id: Id, car_number = ''): { path: PagePath; params: Params } {
  const stored = item.card_type === CardKind.value || item.card_type === CardKind.discount
  return {
    path: stored
      ? '/pages/tabbar/home/MemberConsumption/MemberConsumptiontwoStored'
      : '/pages/tabbar/home/MemberConsumption/MemberConsumptiontwo',
    params: { id, card_type: item.card_type, item, car_number },
  }
}

/** Why a card that somebody chose cannot pay. One that ends within `margin` seconds does not last for the bill. */
export function refusalOf(
  { card_type, use_money, surplus_number, suspend_time, end_time }: MemberCard,
  margin: number,
): string | undefined {
  if (card_type === CardKind.discount) return Number(use_money) > 0 ? undefined : '卡项余额已用尽'
  if (card_type === CardKind.duration && suspend_time > 0) return '卡项已暂停计时'
  if (card_type === CardKind.duration && end_time - now() / 1000 < margin) return '卡项时间已过期'
  return Number(surplus_number) > 0 ? undefined : '卡项项目已用尽'
}

/** The screen that goes on with these cards, or why none does. With `shows`, a member without any sees what he has. */
export function nextStep(
  cards: UsableCard[],
  id: Id,
  car_number = '',
  shows = false,
): { path: PagePath; params: Params; refusal?: undefined } | { refusal: string } {
  // Whoever renews keeps the cards that have ended: they are in nobody's way while another pays.
  const lasting = cards.filter(card => !('is_expire' in card && card.is_expire === 1))
  const [item, ...others] = lasting.length ? lasting : cards
  if (!item && !shows) return { refusal: '该会员暂无可用会员卡' }
  if (!item || others.length) return { path: '/pages/tabbar/home/MemberConsumption/ConsumptioncardSelcet', params: { id, car_number } }
  const { card_type } = item
  if (card_type === CardKind.equity) return { refusal: '该会员为权益卡，请在非扣卡模块消费' }
  if (card_type === CardKind.duration && item.is_expire === 1) return { refusal: '该会员会员卡已到期' }
  if (card_type === CardKind.duration && item.suspend_time > 0) return { refusal: '该会员会员卡已暂停计时' }
  return deductionWith(item, id, car_number)
}
