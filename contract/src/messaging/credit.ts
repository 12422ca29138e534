// What stores pay for SMS.
import type { Call, Flag, Id, Money, PageQuery } from '../wire'

/** How many SMS so many characters count for. */
export const piecesOf = (characters: number) => Math.max(1, Math.ceil(characters / 70))
/** Of what a store writes to many: its signature stands in brackets, and how to refuse more is added at its end. */
export const charactersOf = (signature: string, content: string) => signature.length + content.length + 9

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
  /** 0: something could not be sent, and had not been paid yet. */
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
