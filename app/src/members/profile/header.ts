// What the two member headers know of a member, and how long his grade lasts.
import type { MemberRecord } from '@velmora/contract/members/profile'
import { day } from '@velmora/contract/time'
import type { Id } from '@velmora/contract/wire'
import { now } from '@/platform/time'

export type HeaderMember = Partial<MemberRecord> & {
  /** The end of his grade where it comes under this name. */
  level_finishtime_timestamp?: number | string | null
}

let last: HeaderMember = {}

/** Says who is meant by what opens next: that screen names him at once, before his record has come. */
export const introduce = (member: HeaderMember) => void (last = member)
export const introduced = (id: Id | string) => (last.id === Number(id) ? last : {})

/** Days left on the grade, as his cards count them, but some of the last one is a day; nothing for a grade without an end. */
export function levelDays(member: HeaderMember, from = now()): number | undefined {
  const end = Number(member.level_finishtime_timestamp || member.level_finishtime || NaN) * 1000
  const left = (end - from) / day
  return Number.isNaN(end) ? undefined : left < 1 ? Number(left > 0) : Math.floor(left)
}
