// The cards that a store sells.
import type { CardKind, CountLimit, GradeTerm, OwnPriceKind, ProductKind } from '../codes'
import type { JobCommissionRow } from '../items/products'
import type { Named } from '../members/profile'
import type { Call, Id, JsonText, Money, PageQuery, PagedList } from '../wire'

/** 1 days, 2 months, 3 years. */
export type CardDurationUnit = 1 | 2 | 3
/** Of several who serve: 1 each earns all of it, 2 they share it. */
export type CommissionComputeMode = 1 | 2

export const durationUnits: Record<CardDurationUnit, string> = { 1: '天', 2: '月', 3: '年' }

/** An item on a card. */
export interface CardItem {
  product_id: Id
  number: number
  number_type: CountLimit
  product: { id: Id; type: ProductKind; name: string; attr_name: string; image: string; price: Money }
}

export interface CardType {
  id: Id
  type: CardKind
  name: string
  price: Money
  /** The stored value on it, gifts included. */
  usable: Money
  /** Rates are times ten: 85 is 15 % off. */
  discount: number
  level_id: Id | null
  level: Named
  number: number
  number_type: CountLimit
  duration: number
  duration_unit: CardDurationUnit
  duration_unit_name: string
  duration_type: GradeTerm
  /** Smaller ones come first. */
  sort: number
  remark: string
  products: CardItem[]
}

/** An item for which a card has a rate or a price of its own. */
export interface ProductSetRow {
  product_id: Id
  type: OwnPriceKind
  radio?: number | null
  price?: Money | null
}

export interface CardTypeDetail {
  info: Omit<CardType, 'products'> & {
    compute_mode: CommissionComputeMode
    /** Days between the services of a box set. */
    nursing_cycle: number
    /** 1: its discount holds for everything; 2: only for its items. */
    apply_product: 1 | 2
    coupons: { coupon: { id: Id; name: string }; number: number }[]
  }
  product: CardItem[]
  product_set: (ProductSetRow & Pick<CardItem, 'product'>)[]
  job_set: (JobCommissionRow & { compute_mode: CommissionComputeMode })[]
}

/** A card type as it is made; each kind reads the fields that concern it. */
export interface CardTypeForm {
  type: CardKind
  name: string
  price: Money
  sort?: number | null
  remark?: string
  usable?: Money
  discount?: number
  level_id?: Id | null
  number?: number
  number_type?: CountLimit
  duration?: number
  duration_unit?: CardDurationUnit
  duration_type?: GradeTerm
  compute_mode?: CommissionComputeMode
  nursing_cycle?: number
  apply_product?: 1 | 2
  product?: JsonText<{ product_id: Id; number?: number; number_type?: CountLimit }[]>
  product_set?: JsonText<ProductSetRow[]>
  job_set?: JsonText<JobCommissionRow[]>
  coupons?: JsonText<{ id: Id; number: number }[]>
}

export interface CardTypeCalls {
  '/card': Call<PageQuery & { type?: CardKind; name?: string }, PagedList<CardType>>
  '/card/info': Call<{ id: Id }, CardTypeDetail>
  '/card/post': Call<CardTypeForm, { id: Id }>
  /** Cards that have been sold live on. */
  '/card/del': Call<{ id: Id }>
}
