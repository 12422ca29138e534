import type { Id, Money } from '@velmora/contract/wire'

/** Numbers until somebody chooses, then text. */
type Choice = 0 | 1 | '0' | '1'

/** An employee on a bill line, or on a whole bill. */
export interface LineStaff {
  id: Id
  name: string
  avatar?: string
  job?: { name: string } | null
  /** His commission. */
  money?: Money | number
  /** The customer asked for him. */
  is_zd?: Choice
  /** He worked alone. */
  self?: Choice
}

/** An employee of the store as the chooser offers him. */
export interface StaffChoice {
  id: Id
  name: string
  avatar?: string
  checked?: boolean
}
