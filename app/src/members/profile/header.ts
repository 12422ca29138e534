// What the two member headers know of a member, and how long his grade lasts.
import type { MemberRecord } from '@velmora/contract/members/profile'
import { day } from '@velmora/contract/time'
import { now } from '@/platform/time'

export type HeaderMember = Partial<MemberRecord> & {
  /** The end of his grade where it comes under this name. */
  level_finishtime_timestamp?: number | string | null
}

/** Days left on the grade, rounded up; nothing for a grade without an end. */
export function levelDays(member: HeaderMember, from = now()): number | undefined {
  const end = Number(member.level_finishtime_timestamp || member.level_finishtime || NaN) * 1000
  return Number.isNaN(end) ? undefined : Math.max(Math.ceil((end - from) / day), 0)
}
