// Items that customers get for less: within a time, in a group, or with the help of friends.
import type { ProductKind } from '../codes'
import type { Announced } from '../messaging/credit'
import type { Call, Flag, Id, JsonText, Money, PageQuery, PagedList } from '../wire'

/** The item, or the card, as it is now. */
export interface ActivityItem {
  name: string
  image: string
  specs: string
  price: Money
  type: ProductKind
}

/** With its specification: others of the same item are not on offer. */
export const offeredName = ({ name, specs }: Pick<ActivityItem, 'name' | 'specs'>) => `${name} ${specs}`.trim()

/** What all three have. */
interface Activity {
  id: Id
  /** 1 an item, 2 a card. */
  type: 1 | 2
  data_id: Id
  data: ActivityItem
  /** Without the activity. */
  price: Money
  /** Unix seconds. */
  start_time: number
  end_time: number
  /** 0 to 100, the smaller first. */
  sort: number
  content: string
  images: string[]
  image_arr: string[]
  is_show: Flag
  image: string
  sms_send: Flag
  /** A template's id, or one of `FreightId`. */
  freight_id: Id
  freight: { name: string } | null
}

export interface SeckillGoods extends Activity {
  price_activity: Money
  /** How many there are, and how many one customer may have; 0: as many as he likes. */
  stock: number
  quota: number
  /** What customers see as sold from the start. */
  base_number: number
}

export interface GroupBuyGoods extends Activity {
  price_activity: Money
  /** How many customers make a group. */
  people_number: number
  quota: number
  /** Hours that a group has. */
  prescription: number
  /** 1 everybody may join, 2 new customers only. */
  mode: 1 | 2
  base_number: number
  /** Whether customers have paid for groups that have not formed. */
  joining: Flag
}

export interface BargainActivity extends Activity {
  price_min: Money
  /** What one friend cuts off. */
  help_min: Money
  help_max: Money
  /** Which of them customers see: 1 the lowest, 2 the highest. */
  display: 1 | 2
  /** 1 only new customers may help, 2 everybody. */
  mode: 1 | 2
  /** 1 a customer may start one only, 2 several. */
  join_only: 1 | 2
  help_only: 1 | 2
  /** Whether customers are at it. */
  joining: Flag
}

type Typed = number | string

/** Figures as they were typed; empty stands for 0. */
interface ActivityForm {
  data_id: Id
  type: 1
  price: Typed
  /** "2027-01-31 08:30", with or without seconds. */
  start_time: string
  end_time: string
  sort?: Typed
  content?: string
  images?: JsonText<string[]>
  /** Joined by ",". */
  image_arr?: string
  is_show?: Flag | ''
  image?: string
  sms_send?: Flag | ''
  freight_id?: Id | ''
}

export interface SeckillForm extends ActivityForm {
  price_activity: Typed
  stock: Typed
  quota?: Typed
  base_number?: Typed
}

export interface GroupBuyForm extends ActivityForm {
  price_activity: Typed
  people_number: Typed
  quota: Typed
  prescription: Typed
  prescription_pay?: Typed
  mode: 1 | 2
  base_number?: Typed
}

export interface BargainForm extends ActivityForm {
  price_min: Typed
  help_max: Typed
  help_min: Typed
  display: 1 | 2 | '1' | '2'
  mode: 1 | 2
  join_only: 1 | 2
  help_only?: 1 | 2
  success_number?: Typed
  data_name?: string
}

interface Customer {
  avatar: string
  name: string
  mobile: string
}

export const GroupStatus = { open: 0, formed: 1, expired: 2 } as const
export type GroupStatus = (typeof GroupStatus)[keyof typeof GroupStatus]

/** A group that a customer has opened. */
export interface BuyingGroup {
  id: Id
  users?: Customer
  collage?: { data: ActivityItem }
  created_at: string
}

export const BargainStatus = { open: 0, bought: 1, expired: 3 } as const
export type BargainStatus = (typeof BargainStatus)[keyof typeof BargainStatus]

/** One customer's bargain. */
export interface BargainOrder {
  id: Id
  users?: Customer
  bargain?: { data: ActivityItem }
  /** What has been cut off so far. */
  price: Money
  created_at: string
  /** When it ends, in Unix seconds. */
  express_time: number
}

/** Who joined a group, or helped with a bargain. */
export interface ActivityLogEntry {
  id: Id
  users?: Customer
  created_at: string
}

export interface ActivityCalls {
  '/seckill': Call<PageQuery, PagedList<SeckillGoods>>
  '/seckill/info': Call<{ id: Id }, { bargain: SeckillGoods }>
  /** Where the members' SMS could not be paid, `msg` says so. */
  '/seckill/post': Call<SeckillForm, Announced & { id: Id }>
  '/seckill/del': Call<{ id: Id }>
  /** What customers bought. */
  '/seckill/join': Call<PageQuery, PagedList<{ id: Id; users?: Customer; created_at: string }>>
  '/collage': Call<PageQuery, PagedList<GroupBuyGoods>>
  '/collage/info': Call<{ id: Id }, { bargain: GroupBuyGoods }>
  '/collage/post': Call<GroupBuyForm, Announced & { id: Id }>
  '/collage/del': Call<{ id: Id }>
  '/store/collagejoin': Call<PageQuery & { status: GroupStatus; search?: string }, PagedList<BuyingGroup>>
  '/store/collagejoin/info': Call<{ id: Id }, { info: { logList: ActivityLogEntry[] } }>
  '/bargain': Call<PageQuery & { type?: '' }, PagedList<BargainActivity>>
  '/bargain/info': Call<{ id: Id }, { bargain: BargainActivity }>
  '/bargain/post': Call<BargainForm, Announced & { id: Id }>
  '/bargain/del': Call<{ id: Id }>
  '/bargain/join': Call<PageQuery, PagedList<BargainOrder>>
  '/store/bargainjoin': Call<PageQuery & { status: BargainStatus; search?: string }, PagedList<BargainOrder>>
  '/store/bargainjoin/info': Call<{ id: Id }, { info: { logList: (ActivityLogEntry & { price: Money })[] } }>
}
