import { asMoney, Decimal } from '@velmora/contract/money'
import type { FullMinusOffer } from '@velmora/contract/sales/bill'
import type { Money } from '@velmora/contract/wire'
import { hourText, timestampToTime } from '@/platform/time'

/** Stands for the wish to take part in no offer. */
export const noOffer = 9_999_999_999
/** Stands for the place of the chosen offer where none is. */
export const noPlace = 99_999_999

export const offerName = ({ full, minus }: Pick<FullMinusOffer, 'full' | 'minus'>) => `满${Number(full)}减${Number(minus)}`

export function offerDates({ start_time, end_time }: FullMinusOffer, hours = false): string {
  if (!start_time || !end_time) return '活动日期：无限制'
  const text = (time: number) => (hours ? hourText(time) : timestampToTime(time, 'ymd'))
  return `活动日期：${text(start_time)}至${text(end_time)}`
}

/** What is due once an offer and a typed discount have been taken off, and how much of the discount there was room for. */
export function takeOff(total: Money, offer: Money, discount: Money | ''): { due: Money; discount: Money } {
  const left = Decimal.max(0, new Decimal(total).minus(offer || 0))
  const taken = Decimal.min(left, Number(discount) || 0)
  return { due: asMoney(left.minus(taken)), discount: asMoney(taken) }
}
