// Choosing who brought a member: the screen beneath says for whom, and is told the choice.
import type { MemberRecord, Named } from '@velmora/contract/members/profile'
import type { Id } from '@velmora/contract/wire'

/** 1 the referrer of a referral, 3 of a member being added or edited, 4 of a member on show; else the member who was referred. */
export type ReferrerPickerMode = 1 | 2 | 3 | 4

export interface ReferrerHost {
  referees: string
  referees_id: Id | ''
  referral: string
  referral_id: Id | ''
  user: { parent_name?: string; parent_id?: Id | null | '' }
  Memberinformation: { parent: Named; parent_id?: Id | null }
}

/** Hands the choice over; the answer says why not. */
export function handOver(
  mode: ReferrerPickerMode,
  host: Partial<ReferrerHost>,
  { id, name }: Pick<MemberRecord, 'id' | 'name'>,
  parentId?: Id | '',
): string | undefined {
  const member = mode === 3 || mode === 4
  const other = member ? parentId : mode === 1 ? host.referral_id : host.referees_id
  if (Number(other) === id) return member ? '推荐人和会员不能为同一人' : '推荐人和被推荐人不能为同一人'

  if (mode === 3) Object.assign(host.user ?? {}, { parent_name: name, parent_id: id })
  else if (mode === 4) Object.assign(host.Memberinformation ?? {}, { parent: { id, name }, parent_id: id })
  else Object.assign(host, mode === 1 ? { referees: name, referees_id: id } : { referral: name, referral_id: id })
}
