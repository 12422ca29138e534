// An alliance activity as its form and the pickers above it fill it in, and what is posted of it.
import type { CardType } from '@velmora/contract/cards/types'
import type { AllianceActivity } from '@velmora/contract/marketing/alliances'
import type { CouponRecord } from '@velmora/contract/marketing/coupons'
import { jsonText, type Id } from '@velmora/contract/wire'
import { readDate } from '@/components/dates/dateTimePicker/wheel'
import { timeOf, timestampToTime } from '@/platform/time'

type Present<Row> = Partial<Row> & { id: Id; name: string; number: number }

export const newAllianceForm = () => ({
  id: '' as Id | '',
  union_store_id: '' as Id | '',
  union_store_name: '',
  start_time: '',
  end_time: '',
  /** "1" spends so much, "2" buys a card. */
  conditionType: '1',
  conditionfull: '',
  conditionNCardId: '' as Id | '',
  conditionNCardName: '',
  /** "1" coupons, "2" cards. */
  presentType: '1',
  presentCoupouList: [] as Present<CouponRecord>[],
  presentCardList: [] as Present<CardType>[],
})

export type AllianceFormState = ReturnType<typeof newAllianceForm>

const seconds = (text: string) => (text ? timeOf(readDate(text)) / 1000 : '')

export function allianceBody(form: AllianceFormState) {
  const { id, union_store_id, conditionType, presentType } = form
  const type = Number(conditionType) as 1 | 2
  const kind = Number(presentType) as 1 | 2
  const presents = kind === 1 ? form.presentCoupouList : form.presentCardList
  return {
    id,
    union_store_id,
    start_time: seconds(form.start_time),
    end_time: seconds(form.end_time),
    condition: jsonText({ type, value: type === 1 ? form.conditionfull : form.conditionNCardId }),
    presents: jsonText(presents.map(({ id, number }) => ({ type: kind, value: id, number }))),
  }
}

export function fillAlliance(form: AllianceFormState, { id, union_store, condition, presents, ...activity }: AllianceActivity) {
  const kind = presents[0]?.type ?? 1
  const chosen = presents.map(({ coupon, card, number }) => ({ ...(coupon ?? card)!, number }))
  Object.assign(form, {
    id,
    union_store_id: union_store.id,
    union_store_name: union_store.nickname,
    start_time: timestampToTime(activity.start_time, 'str'),
    end_time: timestampToTime(activity.end_time, 'str'),
    conditionType: String(condition.type),
    conditionfull: condition.type === 1 ? condition.value : '',
    conditionNCardId: condition.card?.id ?? '',
    conditionNCardName: condition.card?.name ?? '',
    presentType: String(kind),
    presentCoupouList: kind === 1 ? chosen : [],
    presentCardList: kind === 2 ? chosen : [],
  })
}
