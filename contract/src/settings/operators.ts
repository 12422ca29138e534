// The accounts by which a chain's people sign in.
import type { MenuTreeNode } from '../rights'
import type { Call, Flag, Id, PageQuery, PagedList } from '../wire'

/** 1 enabled, 2 disabled. */
export type OperatorStatus = 1 | 2

/** A group of rights, with how many of them are ticked. */
export interface TickedMenu extends Omit<MenuTreeNode, 'children'> {
  num: number
  children: (Omit<MenuTreeNode, 'children'> & { check: Flag })[]
}

export interface OperatorRow {
  id: Id
  name: string
  username: string
  status: OperatorStatus
  is_admin: Flag
  /** None once his store has been deleted. */
  store: { id: Id; nickname: string } | null
}

export interface OperatorAccount extends Omit<OperatorRow, 'store'> {
  /** Ids of the granted rights. */
  menus: Id[]
  /** Whose account it is: he is proposed as the one who serves. */
  staff_id: Id | null
  staff: { id: Id; name: string } | null
}

/** Of an account that exists, what is not sent stays as it is. */
export interface OperatorForm {
  id?: Id
  name?: string
  /** As proposed: a new account gets the next one should this be taken. */
  username?: string
  /** Empty keeps the old one. */
  password?: string
  status?: OperatorStatus
  store_id?: Id
  /** Ids of rights, joined by ",". */
  menus?: string
  staff_id?: Id | null
}

export interface SavedOperator {
  /** The name of a new account. */
  username?: string
  /** A new password took his phone number off the account. */
  unbound?: boolean
}

export interface OperatorCalls {
  '/store/admin': Call<PageQuery, PagedList<OperatorRow>>
  '/store/admin/getUsername': Call<undefined, { username: string }>
  '/store/admin/info': Call<{ id: Id }, { info: OperatorAccount; store_info: { id: Id; nickname: string } | null; allMenus: TickedMenu[] }>
  '/store/admin/post': Call<OperatorForm, SavedOperator>
  '/store/admin/del': Call<{ id: Id }>
}
