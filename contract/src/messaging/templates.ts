import type { Call, Id, PageQuery, PagedList } from '../wire'

/** 1 notices, 2 promotion. */
export const SmsTemplateType = { notice: 1, promotion: 2 } as const
export type SmsTemplateType = (typeof SmsTemplateType)[keyof typeof SmsTemplateType]

export const SmsTemplateStatus = { waiting: 0, reviewing: 1, approved: 2, failed: 3 } as const
export type SmsTemplateStatus = (typeof SmsTemplateStatus)[keyof typeof SmsTemplateStatus]

export interface SmsTemplateForm {
  /** Empty: a new one. Only one that failed can be handed in again. */
  id?: Id | ''
  type: SmsTemplateType
  name: string
  content: string
  /** What it is for. */
  remark: string
}

export interface SmsTemplate extends Omit<SmsTemplateForm, 'id'> {
  id: Id
  status: SmsTemplateStatus
  /** Why it failed. */
  reason: string
  /** Given with the approval. */
  temp_code: string
  created_at: string
}

export interface SmsTemplateCalls {
  /** All of them when no page is asked for. */
  '/sms/temp': Call<PageQuery & { status?: SmsTemplateStatus }, PagedList<SmsTemplate>>
  '/sms/temp/info': Call<{ id: Id }, { info: SmsTemplate }>
  '/sms/temp/post': Call<SmsTemplateForm, { id: Id }>
  '/sms/temp/del': Call<{ id: Id }>
}
