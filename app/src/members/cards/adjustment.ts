// How a change by hand is written in the log of adjustments.
import { CardKind } from '@velmora/contract/codes'
import type { CardAdjustLogEntry } from '@velmora/contract/sales/records'

export interface Figure {
  text: string
  /** Gains are red and losses green, as shops here write them. */
  tone: 'gain' | 'loss' | ''
}

const itemCounts = '调节用户项目次数'
const newEnd = '调整有效期'
const voided = '卡项作废'
const plus = (up: boolean) => (up ? '+' : '')

const counted: number[] = [CardKind.count, CardKind.boxSet, CardKind.choice]
/** Stands for counts without limit. */
const unlimited = 99_999_999
/** Whether a duration card's entry is about one of its items. */
const ofItem = ({ card_type, type_name }: CardAdjustLogEntry) => card_type === CardKind.duration && [itemCounts, voided].includes(type_name)

export function figureOf(entry: CardAdjustLogEntry): Figure {
  const { card_type, type, type_name, before, after, value, field } = entry
  const number = Number(value)
  const tone = number > 0 ? 'gain' : 'loss'
  if (!number && [newEnd, voided].includes(type_name)) return { text: type_name, tone: type_name === voided ? 'loss' : '' }
  if (counted.includes(Number(card_type)) || ofItem(entry)) {
    // Counts are compared as whole numbers.
    const up = parseInt(before) < parseInt(after)
    return { text: number === -unlimited ? '不限次数' : `${plus(up)}${number}次`, tone: up ? 'gain' : 'loss' }
  }
  if (type === 35) return { text: `${type_name}-${field}`, tone: '' }
  if (!card_type) return { text: `${plus(number > 0)}￥${value}`, tone }
  if (card_type === CardKind.discount) return { text: `￥${value}`, tone }
  if (card_type === CardKind.duration && type_name === '调整时长') return { text: `${plus(number > 0)}${Math.ceil(number)}天`, tone }
  if (card_type === CardKind.duration && ['暂停计时', '开始计时'].includes(type_name)) return { text: type_name, tone: 'gain' }
  if (card_type === CardKind.equity && type === 34) return { text: `${type_name}:${Math.ceil(number)}天`, tone }
  return { text: card_type === CardKind.equity && type === 36 ? type_name : '', tone: '' }
}

/** Whether the entry names the item whose counts changed, or a new end. */
export const hasDetail = (entry: CardAdjustLogEntry) =>
  !!entry.field && (entry.type_name === newEnd || entry.card_type === CardKind.count || ofItem(entry))
