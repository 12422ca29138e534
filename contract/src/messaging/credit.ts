// What stores pay for SMS.
import type { Call, Flag, Id, Money, PageQuery } from '../wire'

/** How many of them an SMS counts for: its signature stands in brackets, and how to refuse more is added at its end. */
export const piecesOf = (signature: string, content: string) => Math.max(1, Math.ceil(charactersOf(signature, content) / 70))
export const charactersOf = (signature: string, content: string) => signature.length + content.length + 9

/** At the end of whatever a store has written itself. */
export const optOut = '拒收请回复R'

/** Under which the service writes whatever is no store's own message. */
export const serviceSignature = 'Velmora'

/** `sms` 0: members were to be told of what was saved, but the store's credit was too short. */
export interface Announced {
  sms: Flag
}

export interface SmsPackage {
  id: Id
  name: string
  /** How many SMS it holds. */
  number: number
  /** Of one SMS, and of the whole package. */
  price: Money
  total: Money
}

export interface SmsCreditLogRow {
  id: Id
  remarks: string
  /** 1 added, 2 spent. */
  type: 1 | 2
  number: number
  created_at: string
}

export interface SmsOrderForm {
  sms_setmeal_id: Id
  sms_setmeal_name?: string
  /** Of the package as it was shown: another one is refused. */
  sms_setmeal_price: Money
  sms_setmeal_number: number
  type: 'wechat' | 'alipay'
}

export interface SmsCreditCalls {
  '/sms/setmeal/all': Call<undefined, { list: SmsPackage[] }>
  /** Answers what the phone hands to the provider's app. */
  '/createSmsOrder': Call<SmsOrderForm, Record<string, unknown>>
  /** One page, the newest first. */
  '/sms/log': Call<PageQuery, SmsCreditLogRow[]>
}
