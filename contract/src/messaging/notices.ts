// Notices that a store sends to its members' WeChat.
import type { Call, Id, Maker, PageQuery, PagedList } from '../wire'

export const NoticeTemplateStatus = { reviewing: 0, approved: 1, refused: 2 } as const
export type NoticeTemplateStatus = (typeof NoticeTemplateStatus)[keyof typeof NoticeTemplateStatus]

export interface NoticeTemplate {
  id: Id
  title: string
  remark: string
  status: NoticeTemplateStatus
  /** The status in words, with the reason of a refusal. */
  status_text: string
}

export interface NoticeSendLog {
  id: Id
  created_at: string
  /** Those who were chosen, joined by ","; empty where it went to all. */
  user_ids: string
  /** How many it went to: only members whose WeChat is known can be reached. */
  number: number
  /** Who sent it; nobody knows it of old ones. */
  admin: Maker | null
  title: string
  remark: string
}

export interface NoticeCalls {
  '/store/tpl_msg/list': Call<PageQuery, PagedList<NoticeTemplate>>
  /** Every change is reviewed anew. */
  '/store/tpl_msg/add': Call<{ id?: Id | ''; title: string; remark: string }, { id: Id }>
  '/store/tpl_msg/log': Call<PageQuery, PagedList<NoticeSendLog>>
  '/store/tpl_msg/detail': Call<
    PageQuery & { log_id: Id },
    { users: { id: Id; name: string; mobile: string }[]; total: number; current_page: number }
  >
  /** `type` "all", or empty with `ids` joined by ",". */
  '/store/tpl_msg/send': Call<{ template_id: Id; type: 'all' | ''; ids: string }>
}
