// SMS that a store writes to many members at once.
import type { Call, Id, Maker, PageQuery, PagedList } from '../wire'

/** 1 all members, 2 those who were chosen. */
export type MassSendType = 1 | 2

/** What a store writes itself goes out once it has been approved. */
export const MassSmsStatus = { reviewing: 0, approved: 1, refused: 2 } as const
export type MassSmsStatus = (typeof MassSmsStatus)[keyof typeof MassSmsStatus]

export interface MassSmsBatch {
  id: Id
  content: string
  /** How many phones it went to, and for how many SMS that counted. */
  number: number
  total_fee_count: number
  status: MassSmsStatus
  /** Why it was refused. */
  reason: string
  /** Who sent it; nobody knows it of old ones. */
  admin: Maker | null
  /** Since when it has been going out; until then, when it was handed in. */
  created_at: string
}

export interface MassSmsLog {
  id: Id
  user: { name: string }
  phone: string
}

export interface MassSmsCalls {
  /** `content` goes out as it was typed, `user_ids` are joined by ",". The approved signature is used, whatever `autograph` says. */
  '/sms/batch/send': Call<{ type: MassSendType; content: string; autograph?: string; user_ids: string }>
  '/sms/batch/history': Call<PageQuery, PagedList<MassSmsBatch>>
  '/sms/batch/detail': Call<PageQuery & { id: Id }, Omit<PagedList<MassSmsLog>, 'list'> & { logs: MassSmsLog[] }>
}
