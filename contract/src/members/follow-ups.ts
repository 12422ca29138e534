import type { Call, Id } from '../wire'

/** What the staff noted about a member. */
export interface FollowUpRecord {
  id: Id
  content: string
  images_arr: string[]
  created_at: string
}

export interface FollowUpCalls {
  '/users/track/all': Call<{ users_id: Id }, { all: FollowUpRecord[] }>
  '/users/track/info': Call<{ id: Id }, FollowUpRecord>
  '/users/track/post': Call<{ users_id: Id; id?: Id | null; content?: string; images?: string }>
  '/users/track/del': Call<{ id: Id }>
}
