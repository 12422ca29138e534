import type { Call, Id, PageQuery, PagedList } from '../wire'

/** One draw of a member. */
export interface LuckyDrawEntry {
  id: Id
  prize: { name: string; image: string }
  /** 1 and 2 are handed over in the store; all others arrive by themselves. */
  prize_type: number
  /** 0: not handed over yet. */
  status: number
  /** 1: it cost nothing. */
  type: number
  /** The points that it cost. */
  pay_integral: number
  created_at: string
  /** When it was handed over, in Unix seconds. */
  receive_time: number
}

export interface LuckyDrawCalls {
  '/luckdraw/join': Call<PageQuery & { users_id?: Id | null }, PagedList<LuckyDrawEntry>>
}
