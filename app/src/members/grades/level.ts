// Choosing a grade for the screen beneath.
import type { MemberLevel } from '@velmora/contract/members/levels'
import type { Id } from '@velmora/contract/wire'

/** 1 for a card type or a card, 2 a member being edited, 3 a member on show, 4 a card being sold. */
export type LevelPickerMode = 1 | 2 | 3 | 4

export interface LevelHost {
  StoredValueCard: { levName?: string; level_id?: Id | '' }
  equity: { name?: string; level_id?: Id | '' }
  user: { level_name?: string; level_id?: Id | '' }
  FollowCard: { level_name?: string; level_id?: Id | '' }
}

/** Hands the choice over; with `i` 1 a card type for stored value gets it. */
export function handLevel(
  mode: LevelPickerMode,
  host: Partial<LevelHost>,
  { id: level_id, name }: Pick<MemberLevel, 'id' | 'name'>,
  i?: number,
) {
  if (mode === 1 && i === 1) Object.assign(host.StoredValueCard ?? {}, { levName: name, level_id })
  if (mode === 1 && i !== 1) Object.assign(host.equity ?? {}, { name, level_id })
  if (mode === 2) Object.assign(host.user ?? {}, { level_name: name, level_id })
  if (mode === 4) Object.assign(host.FollowCard ?? {}, { level_name: name, level_id })
}

export const rateText = (radio: number) => (radio === 100 ? '无折扣' : `${(radio / 10).toFixed(2)}折`)
