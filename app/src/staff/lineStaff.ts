import type { SentStaff } from '@velmora/contract/sales/bill'
import type { Flag, Id, Money } from '@velmora/contract/wire'
import { storage } from '@/platform/storage'

/** Numbers until somebody chooses, then text. */
type Choice = 0 | 1 | '0' | '1'

/** An employee on a bill line, or on a whole bill. */
export interface LineStaff {
  id: Id
  name: string
  avatar?: string
  job_id?: Id | null
  job?: { name: string } | null
  /** His commission. */
  money?: Money | number
  /** 1: it was typed by hand. */
  typed?: Flag
  /** What it counts for in his figures. */
  achievement?: Money | number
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
  job?: { name: string } | null
  checked?: boolean
}

/** Whether the store wants to know of every bill who has served. */
export const needsStaff = () => !!storage.get('commission_staff_open')

/** Whoever is signed in as an employee serves his own bills. */
export function signedInStaff(): LineStaff[] {
  const me = storage.get('tokenInfoStaffId')
  return me ? [{ ...me, is_zd: 0, money: 0 }] : []
}

const flag = (choice?: Choice): Flag => (Number(choice) === 1 ? 1 : 0)

export const sentStaff = (staff: LineStaff[]): SentStaff[] =>
  staff.map(({ id, is_zd, self }) => ({ id, is_zd: flag(is_zd), self: flag(self) }))

/** What staff earn by now; amounts that were typed stay, and whoever was taken off meanwhile does not come back. */
export const withEarnings = (staff: LineStaff[], earned = staff): LineStaff[] =>
  earned.flatMap(one => {
    const before = staff.find(({ id }) => id === one.id)
    return before ? [before.typed ? before : one] : []
  })
