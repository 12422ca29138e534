import type { StoreRow } from './account'
import type { SupplierCategory, SupplierGoodsPage } from './mall'
import type { MenuTreeNode } from './rights'
import type { Call, Flag, Id, JsonText, Money, PagedList, PageQuery } from './wire'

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
}

/** The current store in full. */
export interface StoreInfo extends StoreRow, StoreProfile {
  /** The four figures by which a chain tells its stores apart. */
  number: string
  industry_name: string
  supplier_id: number
  coupon_scope: Flag
  /** Whether the supply mall is offered. */
  show_shop: Flag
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
    staff: { id: Id; name: string } | ''
  }
  column_sort: string[]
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

export interface Notice {
  id: Id
  title: string
}

/** A picture that leads to goods of the supply mall (`type` 2) or to a page of its own. */
export interface HomeBanner {
  id: Id
  image: string
  type: number
  goods_id: Id | null
  shop_on: Flag
  /** Shown once after the start, in place of among the banners. */
  open_ad: Flag
}

/** A message of a member to his store. */
export interface MemberFeedback {
  id: Id
  /** 1 open, 2 settled. */
  status: number
  user: { avatar: string; name: string; mobile: string }
  created_at: string
  content: string
  /** What the store noted when it settled the matter. */
  remark: string
  /** Addresses of pictures, joined by ",". */
  img: string
}

/** A merchant who came by the store's poster. */
export interface InvitedMerchant {
  id: Id
  store: { avatar: string; nickname: string; mobile: string }
  /** Whether he opened the service. */
  successful: Flag
  bonus: Money
}

/** A video that explains a screen. */
export interface Tutorial {
  id: Id
  url: string
  thumbnail: string
  /** Its title. */
  remarks: string
}

export interface HomeCalls {
  '/store/info': Call<{ check?: Flag }, StoreInfoReply>
  /** Withdrawals of referral rewards that wait for a decision, and whether the member list waits to be mailed. */
  '/store/reward_count': Call<undefined, { reward_count: number; export_task: Flag }>
  '/edit/profile': Call<Partial<StoreProfile>>
  /** The picture of the code by which customers join the store. */
  '/store/qrcode': Call<undefined, { url: string }>
  /** Deletes the store's data; the sign-in stays. */
  '/store/empty': Call<{ password: string }>
  /** Deletes the account with its stores. */
  '/logoff': Call<{ password: string }>
  /** How whoever runs the service is reached: a picture, and the account of a messenger. */
  '/setting/app': Call<undefined, { app: { contact_customer: string; tel: string } }>
  /** Those of one screen, or all. */
  '/video': Call<{ type?: string }, { video: Tutorial[] }>
  '/news/index1': Call<undefined, { new_list: { list: Notice[] }; banner_list: HomeBanner[]; two: SupplierCategory[]; goods_list: SupplierGoodsPage }>
  '/news': Call<undefined, { list: Notice[] }>
  /** The text of a notice, as HTML. */
  '/news/info': Call<{ id: Id }, { info: { content: string } }>
  '/users/suggestion': Call<{ status: number } & PageQuery, PagedList<MemberFeedback>>
  '/users/suggestion/info': Call<{ id: Id }, { info: MemberFeedback }>
  '/suggestion/post': Call<{ content: string; img: JsonText<string> }>
  '/invite/list': Call<{ type?: string } & PageQuery, PagedList<InvitedMerchant>>
}
