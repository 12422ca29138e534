// What the two member headers read of a member, and how long his grade lasts.
import type { Id } from '@velmora/contract/wire'

export interface HeaderMember {
  name?: string
  avatar?: string
  mobile?: string
  level_id?: Id | null
  level?: { name?: string } | null
  /** In Unix seconds. */
  level_finishtime_timestamp?: number | string | null
  level_finishtime?: number | string | null
  store_id?: Id
  store?: { id: Id; number: string } | null
  /** Set once he has bound himself to the store's WeChat service account. */
  openid?: string
}

/** Days left on the grade, rounded up; nothing for a grade without an end. */
export function levelDays(member: HeaderMember, now = Date.now()): number | undefined {
  const end = Number(member.level_finishtime_timestamp || member.level_finishtime || NaN) * 1000
  return Number.isNaN(end) ? undefined : Math.max(Math.ceil((end - now) / 86_400_000), 0)
}
