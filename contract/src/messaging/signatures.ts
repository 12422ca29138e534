import type { Call, Id } from '../wire'

export const SmsSignatureStatus = { reviewing: 1, approved: 2, failed: 3 } as const
export type SmsSignatureStatus = (typeof SmsSignatureStatus)[keyof typeof SmsSignatureStatus]

/** What a store says of itself so that its mass SMS may bear its name. */
export interface SmsSignatureForm {
  /** Nothing, or empty: the first application. */
  id?: Id | ''
  company_name: string
  /** Its unified social credit code. */
  no: string
  /** The legal person's name, identity card and phone number. */
  name: string
  id_number: string
  mobile: string
  /** A sample of what will be sent. */
  content: string
  /** A phone number that the messages will contain. */
  report_phone: string
  /** Pictures of the licence, both sides of the identity card, and its holder with it. */
  image: string
  id_card_front: string
  id_card_back: string
  id_card_hold: string
}

/** A store's application as lists show it: they leave its papers out. */
export interface SmsSignatureRow {
  id: Id
  status: SmsSignatureStatus
  company_name: string
  name: string
  /** The signature itself, once it has been approved. */
  signature: string
  /** Why it failed. */
  reason: string
  created_at: string
}

export type SmsSignature = SmsSignatureRow & Omit<SmsSignatureForm, 'id'>

export interface SmsSignatureCalls {
  /** One at most. */
  '/sms/signature/list': Call<undefined, SmsSignatureRow[]>
  '/sms/signature/detail': Call<{ id: Id }, SmsSignature>
  '/sms/signature/form': Call<SmsSignatureForm, { id: Id }>
  /** Mails the letter of authority that an application needs. */
  '/sms/autograph/sendEmail': Call<{ email: string }>
}
