// How a change by hand is written in the log of adjustments.
import type { CardAdjustLogEntry } from '@velmora/contract/records'

export interface Figure {
  text: string
  /** Gains are red and losses green, as shops here write them. */
  tone: 'gain' | 'loss' | ''
}

const itemCounts = '调节用户项目次数'
const plus = (up: boolean) => (up ? '+' : '')

export function figureOf({ card_type, type, type_name, before, after, value, field }: CardAdjustLogEntry): Figure {
  const number = Number(value)
  const tone = number > 0 ? 'gain' : 'loss'
  if ([1, 5, 7].includes(Number(card_type)) || (card_type === 3 && type_name === itemCounts)) {
    // Counts are compared as whole numbers.
    const up = parseInt(before) < parseInt(after)
    return { text: `${plus(up)}${number}次`, tone: up ? 'gain' : 'loss' }
  }
  if (!card_type) return { text: `${plus(number > 0)}￥${value}`, tone }
  if (card_type === 4) return { text: `￥${value}`, tone }
  if (card_type === 3 && type_name === '调整时长') return { text: `${plus(number > 0)}${Math.ceil(number)}天`, tone }
  if (card_type === 3 && ['暂停计时', '开始计时'].includes(type_name)) return { text: type_name, tone: 'gain' }
  if (card_type === 6 && type === 34) return { text: `${type_name}:${Math.ceil(number)}天`, tone }
  if (card_type === 6 && type === 35) return { text: `${type_name}-${field}`, tone: '' }
  return { text: card_type === 6 && type === 36 ? type_name : '', tone: '' }
}

/** Whether the entry names the item whose counts changed. */
export const hasDetail = ({ card_type, type_name }: CardAdjustLogEntry) => card_type === 1 || (card_type === 3 && type_name === itemCounts)
