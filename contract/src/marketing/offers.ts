// What a store offers to everybody whose bill reaches so much.
import type { Announced } from '../messaging/credit'
import type { Call, Flag, Id, Money, PageQuery, PagedList } from '../wire'

/** 3 is said once its time is over, whatever was saved. */
export const OfferStatus = { on: 1, off: 2, expired: 3 } as const
export type OfferStatus = (typeof OfferStatus)[keyof typeof OfferStatus]

export interface StoreOffer {
  id: Id
  full: Money
  /** Unix seconds; 0: it has no end. */
  start_time: number
  end_time: number
  status: OfferStatus
  /** Kept as they were sent. */
  use_min: string
  product_canot: string
}

/** Takes so much off the bill. */
export interface FullMinus extends StoreOffer {
  minus: Money
}

/** Gives so many percent back, as reward money. */
export interface Rebate extends StoreOffer {
  give: Money
}

export interface OfferForm {
  /** None, or empty text, for a new one. */
  id?: Id | ''
  full: Money
  /** "2027-01-31 08:00:00" */
  start_time: string
  end_time: string
  status: Exclude<OfferStatus, 3>
  /** 1: all members are told by SMS, if it holds. */
  sms_send?: Flag
  use_min?: string
  product_canot?: string
}

export interface OfferCalls {
  '/full/minus/all': Call<PageQuery, PagedList<FullMinus>>
  '/full/minus/info': Call<{ id: Id }, { info: FullMinus }>
  /** Where the members' SMS could not be paid, `msg` says so. */
  '/full/minus/post': Call<OfferForm & { minus: Money }, Announced & { id: Id }>
  '/full/minus/del': Call<{ id: Id }>
  '/consume': Call<PageQuery, PagedList<Rebate>>
  '/consume/info': Call<{ id: Id }, { info: Rebate }>
  '/consume/post': Call<OfferForm & { give: Money }, Announced & { id: Id }>
  '/consume/del': Call<{ id: Id }>
}
