// The member archive form serves many flows: what it is called, what its button says, and where it goes on.
import type { Id } from '@velmora/contract/wire'

export interface ArchiveQuery extends Record<string, unknown> {
  id?: Id
  /** 1 from the member list, 2 from a member's page. */
  addUser?: 1 | 2
  /** The new member is shown afterwards. */
  add?: 1
  /** The member goes back to the walk-in sale beneath. */
  fastConsumption?: 1
  cashier?: 1
  /** 1 a walk-in sale, 2 and 3 a car order. */
  pickupType?: 1 | 2 | 3
  /** The plate of a car that nobody has. */
  searchName?: string
  type?: 2
}

export function archiveTitle({ addUser, cashier, type }: ArchiveQuery): string {
  if (Number(type) === 2) return '新建散客'
  if (cashier) return '添加会员'
  return addUser ? (Number(addUser) === 2 ? '会员编辑' : '添加会员') : '创建会员档案'
}

export function saveLabel({ id, add, cashier, fastConsumption, pickupType }: ArchiveQuery): string {
  if (pickupType) return Number(pickupType) === 1 ? '保存并收银' : '保存并开单'
  if (Number(cashier) === 1) return '保存并结账'
  if (id) return '保存'
  return Number(fastConsumption) === 1 ? '保存并收银' : Number(add) === 1 ? '保存' : '保存,并去充值'
}

export type Way = 'hand back' | 'details' | 'list' | 'back' | 'cart' | 'walk-in' | 'car order' | 'card sale'

/** Where a saved member is taken. */
export function wayAfterSaving({ fastConsumption, addUser, add, cashier, pickupType }: ArchiveQuery): Way {
  if (fastConsumption) return 'hand back'
  if (addUser) return Number(addUser) !== 1 ? 'back' : add ? 'details' : 'list'
  if (Number(cashier) === 1) return 'cart'
  if (pickupType) return Number(pickupType) === 1 ? 'walk-in' : 'car order'
  return 'card sale'
}

/** What leads to a member who exists already; it is not offered to those who came for a new one. */
export function choiceLabel({ fastConsumption, addUser, cashier, pickupType }: ArchiveQuery): string {
  if (fastConsumption || addUser || (pickupType && Number(pickupType) !== 3)) return ''
  return Number(cashier) === 1 ? '选择会员' : pickupType ? '选择会员或车辆' : '续卡'
}

export const pickerMode = ({ cashier, pickupType }: ArchiveQuery) => (Number(cashier) === 1 ? 999 : Number(pickupType) === 3 ? 777 : 998)
