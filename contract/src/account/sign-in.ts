import type { MenuTreeNode } from '../rights'
import type { Call, Flag, Id } from '../wire'

/** A store as a short row. */
export interface StoreRow {
  id: Id
  nickname: string
  avatar: string
  parent_id: Id | null
  industry_id: number
  mobile: string
}

export interface SignInReply {
  token: string
  data: {
    is_admin: Flag
    admin_name: string
    allMenus: MenuTreeNode[]
    menus: string[]
    default_store: StoreRow
  }
}

export interface SignInCalls {
  '/login/password': Call<{ account: string; password: string }, SignInReply>
  '/login/out': Call
  '/menu/tree': Call<undefined, { menu: MenuTreeNode[] }>
  '/checkPassword': Call<{ password: string }>
}
