// Offers as they are typed, and why one cannot be saved yet.
import { OfferStatus, type OfferForm, type StoreOffer } from '@velmora/contract/marketing/offers'
import { day } from '@velmora/contract/time'
import { fillFields } from '@/components/forms/useRecordForm'
import { now, timestampToTime } from '@/platform/time'

const { on, off } = OfferStatus

export const newOffer = (): OfferForm => ({
  id: '',
  full: '',
  start_time: '',
  end_time: '',
  status: off,
  sms_send: 0,
  use_min: '',
  product_canot: '',
})

/** What is 0 leaves its field empty, and nobody is written to again. */
export function fillOffer(offer: OfferForm, { start_time, end_time, status, ...info }: StoreOffer) {
  const hour = (time: number) => time && `${timestampToTime(time, 'str').slice(0, 13)}:00:00`
  const record = { ...info, start_time: hour(start_time), end_time: hour(end_time) }
  const filled = Object.entries(record).filter(([, value]) => Number(value) !== 0)
  fillFields(offer, { ...Object.fromEntries(filled), status: status === on ? on : off, sms_send: 0 })
}

/** Texts of times sort as they do. */
const ago = (ms: number) => timestampToTime(now() - ms, 'str')

const turnedRound = ({ start_time, end_time }: OfferForm) => (end_time <= start_time ? '结束时间不可小于开始时间' : undefined)

export const fullMinusFault = (offer: OfferForm) => (offer.end_time < ago(0) ? '结束时间不可小于当前时间' : turnedRound(offer))

export function rebateFault(offer: OfferForm & { give: string }) {
  const { full, give, start_time, end_time } = offer
  if (!full) return '请输入起返金额'
  if (!give) return '请输入返利比例'
  if (Number(give) < 0) return '返利比例不能小于0'
  if (Number(give) > 100) return '返利比例不能大于100'
  if (!start_time) return '请选择开始时间'
  if (!end_time) return '请选择结束时间'
  return end_time < ago(day) ? '结束时间不可小于今天' : turnedRound(offer)
}
