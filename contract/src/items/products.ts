import type { CountLimit, ProductKind } from '../codes'
import type { Call, Flag, Id, JsonText, Money, PageQuery, PagedList } from '../wire'
import type { ProductCategory } from './categories'
import type { ProductLabelGroup } from './labels'
import type { ProductUnit } from './units'

/** What somebody in a job earns for one service; `zd_money` when the customer asked for him. */
export interface JobCommissionRow {
  job_id: Id
  money: Money
  zd_money: Money
}

/** An item with the specification that it is. */
export const fullName = ({ name, attr_name }: { name: string; attr_name?: string }) => [name, attr_name].filter(Boolean).join(' ')

/** How often an item can be had. Many names end with a size: two of "短袖 140" are not 1402. */
export const timesOf = (name: string, number: number | string) => `${name}${/\d$/.test(name) ? 'x' : ''}${number}次`

/** One specification of an item, with all that is known of the item. */
export interface SkuRow {
  id: Id
  /** Shared by the specifications of one item. */
  uuid: string
  type: ProductKind
  name: string
  /** The first picture, empty without one. */
  image: string
  images: string[]
  details_images: string[]
  /** The specification's values joined by "-", and what they are values of, joined by ",". */
  attr_name: string
  attr_title: string
  specs: string
  bar_code: string
  price: Money
  vip_price: Money | null
  /** null for those who may not know it. */
  cost: Money | null
  /** What the current store has. */
  stock: number
  integral: number
  class_id: Id | null
  class: Pick<ProductCategory, 'id' | 'name'> | null
  unit_id: Id | null
  unit: Pick<ProductUnit, 'id' | 'name'> | null
  label_group_id: Id | null
  label_group: ProductLabelGroup | null
  describe: string
  sort: number | null
  shop_on: Flag
  /** 1: the online mall shows no price. */
  wx_price_type: Flag
  freight_id: Id | null
  duration: number
  after_service: number
  nursing_cycle: number
  /** 1: goods with services in the box. */
  is_taohe: Flag
  taohe_num: number
  /** 1: as many services as `taohe_num` says; 2: until the box is used up. */
  number_type: CountLimit
  job_set: JobCommissionRow[]
  compute_mode: 1 | 2
}

export interface ProductRecord extends SkuRow {
  /** The lowest price of what the row stands for. */
  min_price: Money
  /** After a search by barcode: the specification that bears it. */
  attr_names: string
  /** On the shelf of the online mall: how many were sold there. */
  shop_sales_volume?: number
  /** When bookings are asked about: whether it can be booked, and what customers pay in advance. */
  is_subscribe?: Flag
  deposit?: Money
}

export interface ProductQuery extends PageQuery {
  /** 0 for both kinds. */
  type?: ProductKind | 0
  class_id?: Id
  /** A part of the name, or a barcode. */
  name?: string
  /** 1: one row for each item, not for each of its specifications. */
  mergeAttrs?: Flag
  /** 1: only what can be had for points. */
  integral?: Flag
  shop_on?: Flag
  /** 1: only goods of which none are left. */
  sell_out?: Flag
  /** 1: with how many the online mall has sold. */
  sales?: Flag
  /** 1: only what can be booked; 0: everything, each row with its mark. */
  is_subscribe?: Flag
  /** By what the store has of them: 5 the least first, 4 the most. The reply then says what there is in all. */
  order_type?: 4 | 5
}

export interface ProductList extends PagedList<ProductRecord> {
  /** Of all goods of the store, whatever was asked for. The cost is null for those who may not know it. */
  total_stock?: number
  total_cb?: Money | null
}

/** An item as it is saved: fields that are not sent stay as they are. */
export interface ProductForm extends Partial<SpecForm> {
  /** A new item without it, and without `id`. */
  uuid?: string
  type?: ProductKind
  name?: string
  images?: JsonText<string[]>
  details_images?: JsonText<string[]>
  specs?: string
  class_id?: Id | null
  unit_id?: Id | null
  label_group_id?: Id | null
  describe?: string
  sort?: number | null
  wx_price_type?: Flag
  freight_id?: Id | null
  duration?: number
  after_service?: number
  nursing_cycle?: number
  is_taohe?: Flag
  taohe_num?: number
  number_type?: CountLimit
  job_set?: JsonText<JobCommissionRow[]>
  compute_mode?: 1 | 2
  /** What several specifications differ in, and all of them: one that is left out is given up. */
  attr_title?: string
  attrs?: JsonText<SpecForm[]>
  /** The names of those that the form showed: what another phone has added since stays. */
  shown_attrs?: JsonText<string[]>
}

export interface SpecForm {
  id?: Id
  attr_name?: string
  price?: Money
  vip_price?: Money | null
  cost?: Money
  bar_code?: string
  integral?: number
  /** The stock, and what it was when the form was loaded: only the difference is booked. */
  stock?: string
  old_stock?: string
}

export interface ProductCalls {
  '/product': Call<ProductQuery, ProductList>
  /** All specifications of an item, in order. */
  '/product/info': Call<{ uuid: string } | { id: Id }, SkuRow[]>
  /** What bears a barcode, null when nothing does. */
  '/product/info/code': Call<{ code: string }, { product: SkuRow | null }>
  '/product/all/id': Call<undefined, { ids: Id[] }>
  '/product/post': Call<ProductForm, { uuid: string }>
  '/product/del': Call<{ uuid: string }>
  /** A barcode that no other item bears. */
  '/product/barcode': Call<undefined, { barcode: string }>
  /** Puts specifications on the online mall's shelf, or takes their items off it; with `is_all` whatever a list with this filter shows. */
  '/product/shopon': Call<{ ids: JsonText<Id[]>; status: Flag; is_all?: Flag } & Pick<ProductQuery, 'type' | 'class_id' | 'name'>>
}
