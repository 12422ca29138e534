import type { Call, Id, PageQuery, PagedList } from '../wire'

/** A message of a member to his store. */
export interface MemberFeedback {
  id: Id
  /** 1 open, 2 settled. */
  status: number
  user: { avatar: string; name: string; mobile: string }
  created_at: string
  content: string
  /** What the store noted when it settled the matter. */
  remark: string
  /** Addresses of pictures, joined by ",". */
  img: string
}

export interface MemberFeedbackCalls {
  '/users/suggestion': Call<{ status: number } & PageQuery, PagedList<MemberFeedback>>
  '/users/suggestion/info': Call<{ id: Id }, { info: MemberFeedback }>
}
