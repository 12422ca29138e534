import type { StoreRow } from '../account/sign-in'
import type { PayoutAccount } from '../finance/payout-account'
import type { CustomField } from '../members/fields'
import type { MenuTreeNode } from '../rights'
import type { Call, Flag, Id, Money } from '../wire'

/** What a store tells its customers, and may change itself. */
export interface StoreProfile {
  nickname: string
  avatar: string
  contacts: string
  contacts_mobile: string
  address: string
  navigation_address: string
  /** Opening hours: Unix seconds when read, 0 while unset; "HH:mm" when saved. */
  work_start: number | string
  work_end: number | string
  /** Where the member list is mailed each night. */
  email: string
  /** 1: guests who order by the code of their room pay at once. */
  qrcode_order_pay: Flag
  /** SMS to members, 1 on, 2 off: on their birthday, when chosen ones get coupons, after each purchase. */
  sms_send1: 1 | 2
  sms_send2: 1 | 2
  consume_sms_notify: 1 | 2
  /** What members show those whom they invite. */
  share_image: string
}

/** The current store in full. */
export interface StoreInfo extends StoreRow, StoreProfile, PayoutAccount {
  /** The four figures by which a chain tells its stores apart. */
  number: string
  /** The text of the code by which customers join the store. */
  qr_decode: string
  /** Its picture. */
  qrcode: string
  industry_name: string
  supplier_id: number
  coupon_scope: Flag
  /** SMS that the store has paid for, and whether it may buy more here. */
  sms_number: number
  buy_sms: Flag
  /** Whether the supply mall is offered. */
  show_shop: Flag
  /** Whether couriers may collect what it owes the supply mall. */
  selling_switch: Flag
  /** What other open stores use, too: members with their grades, items, cards, pay rules. What is changed here changes there. */
  shares: Record<'users' | 'product' | 'card' | 'commission', boolean>
  /** Whether the store is so new that it gets the guide. */
  first: Flag
  /** Whether merchants are rewarded for bringing others, with how much each, and what this one has not withdrawn. */
  invite_status: Flag
  invite_price: Money
  invite_money: Money
}

export interface StoreInfoReply {
  info: StoreInfo
  tokenInfo: {
    is_admin: Flag
    allMenus: MenuTreeNode[]
    menus: string[]
    staff: { id: Id; name: string; job_id: Id | null } | ''
  }
  column_sort: string[]
  /** The fields that the store added to its members. */
  users_field: CustomField[]
  /** The app that belongs to this service. */
  edition: { version: string; version_code: number }
  /** What waits for somebody: reminders of members, bookings, members' feedback, unread notices, transfers, goods that run out. */
  warning_count: number
  subscribe: number
  users_suggest: number
  system_notice: number
  allocation: number
  stock_warn_count: number
}

export interface StoreCalls {
  '/store/info': Call<{ check?: Flag }, StoreInfoReply>
  /** Withdrawals of referral rewards that wait for a decision, and whether the member list waits to be mailed. */
  '/store/reward_count': Call<undefined, { reward_count: number; export_task: Flag }>
  '/edit/profile': Call<Partial<StoreProfile>>
  /** The picture of the code by which customers join the store. */
  '/store/qrcode': Call<undefined, { url: string }>
}
