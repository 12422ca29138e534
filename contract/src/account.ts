import type { MenuTreeNode } from './rights'
import type { Call, Flag, Id, Money } from './wire'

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

/** What an SMS code is good for. */
export type SmsEvent = 'register' | 'resetpwd' | 'bind' | 'changemobile'

export interface Trade {
  id: number
  name: string
}

/** What the shop is told at once, wherever its people are. */
export type PushMessage =
  /** A payment arrived. */
  | { event: 'scanPay'; data: { id: Id; type: 'amount' | 'wechat' | 'alipay' | 'card'; amount: Money } }
  /** A customer booked. */
  | { event: 'subscribe'; data: { id: Id } }
  /** A mall order: status 1 is to be shipped, others are picked up. */
  | { event: 'wechat_order'; data: { id: Id; status: number; ziti: Flag } }

export interface AccountCalls {
  '/login/password': Call<{ account: string; password: string }, SignInReply>
  '/register': Call<{ mobile: string; password: string; code: string; nickname: string; industry_id: number }, SignInReply>
  '/retrieve/password': Call<{ mobile: string; password: string; confirm_password: string; code: string }>
  '/captcha': Call<undefined, { img: string; key: string }>
  '/send/sms': Call<{ captcha: string; key: string; mobile: string; event: SmsEvent; type?: string }>
  /** Whether a code is right; it stays good for the call that uses it. */
  '/check/verification': Call<{ mobile: string; code: string; scene: SmsEvent }>
  '/agreement': Call<{ key: 'agreement' | 'privacy' }, { content: string }>
  /** The trades in two groups: service stores and retail stores. */
  '/industry': Call<undefined, { all: { data: Trade[] }[] }>
  '/industry/update': Call<{ id: number }>
  '/bind/mobile': Call<{ mobile: string; code: string; nickname: string; avatar: string }>
  /** Succeeds when no account uses the number. */
  '/checkStoreMobile': Call<{ mobile: string }>
  '/edit/mobile': Call<{ password: string; mobile: string; code: string }>
  '/edit/password': Call<{ old_password: string; password: string; confirm_password: string }>
  '/setJPushId': Call<{ jpush_id: string }>
  '/resetBadge': Call
  '/menu/tree': Call<undefined, { menu: MenuTreeNode[] }>
  '/checkPassword': Call<{ password: string }>
  /** The app that belongs to this service. */
  'GET /edition': Call<undefined, { version: string; version_code: number }>
  /** The service's clock, in Unix seconds. */
  'GET /datetime': Call<undefined, { timestamp: number }>
}
