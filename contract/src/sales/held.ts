// Bills put aside to be finished later.
import type { SkuRow } from '../items/products'
import type { MemberRecord } from '../members/profile'
import type { Call, Flag, Id, JsonText, Money, PageQuery, PagedList } from '../wire'

export interface HeldStaff {
  id: Id
  is_zd: Flag
  self: Flag
}

export interface HeldLine {
  product_id: Id
  number: number
  /** Ids of its labels. */
  addons: Id[]
  staffs: HeldStaff[]
}

interface HeldInfo {
  /** 1 items, 2 a typed amount. */
  type: 1 | 2
  order_no: string
  car_number: string
  /** Of the bill put aside, and of the sale that it will be. */
  remark: string
  order_remark: string
}

/** Prices and offers are not held: a bill that is taken up is priced again. What its customer had paid in advance still comes off it. */
export interface HeldForm extends Partial<HeldInfo> {
  /** The held bill that was taken up and is put aside again. */
  id?: Id | null
  user_id?: Id | null
  products?: JsonText<HeldLine[]>
  money?: Money
  staffs?: JsonText<HeldStaff[]>
  /** The deposits that come off it, where it has no member. */
  deposits?: JsonText<Id[]>
}

export interface HeldOrder extends HeldInfo {
  id: Id
  created_at: string
  money: Money
  deposits: Id[]
  user_id: Id | null
  user: MemberRecord | null
  order_products: {
    number: number
    /** null once the item has been deleted. */
    product: Pick<SkuRow, 'id' | 'uuid' | 'type' | 'name' | 'image' | 'attr_name' | 'price'> | null
    addons: { id: Id; name: string; price: Money }[]
    staffs: { staff_id: Id; name: string; job_id: Id | null; is_zd: Flag; self: Flag }[]
  }[]
  staffs: { is_zd: Flag; self: Flag; staff: { id: Id; name: string; job_id: Id | null } }[]
}

export interface HeldBillCalls {
  '/stash/create': Call<HeldForm, { id: Id }>
  '/stash/list': Call<PageQuery, PagedList<HeldOrder>>
  '/stash/delete': Call<{ id: Id }>
}
