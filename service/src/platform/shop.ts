// What a call's handler works with.
import type { MallOrderType } from '@velmora/contract/mall/orders'
import type { Right } from '@velmora/contract/rights'
import { ApiResultCode, type Id, type Money, type RefusalReason } from '@velmora/contract/wire'
import type { SQL } from 'drizzle-orm'
import type { PgTable } from 'drizzle-orm/pg-core'
import type { Database, Tx } from './database/database'
import type { Follower } from './followers'
import type { Outside, Phone } from './outside'

/** Whoever signed in. */
export interface Admin {
  id: Id
  /** The store the account belongs to, which need not be the current one. */
  store_id: Id
  name: string
  is_admin: number
  staff_id: Id | null
}

/** The service before anybody has signed in. */
export interface Desk {
  tx: Tx
  now(): Date
  /** Runs once the call's transaction has been committed. */
  after(run: (db: Database) => Promise<unknown>): void
  outside: Outside
}

/**
 * A store, for whoever acts in it. Customers, providers and the clock have not signed in: they have no rights and need none, since our
 * own code says what they get, never what they send.
 */
export interface Shop extends Desk {
  /** The current store. */
  store: Id
  admin: { id: Id | null }
  can(right: Right): boolean
  /** Whether this member's deduction password was accepted in this sign-in. That opens one bill: asking uses it up. */
  passed(users_id: Id): Promise<boolean>
  /** Identifies the sign-in; empty without one. */
  session: string
  /** What the areas do about each other's work. */
  hooks: AreaHooks
}

/** For what needs to know who signed in. */
export interface SignedIn extends Shop {
  admin: Admin
}

/** What a change of the books needs to know. */
export type Books = Pick<Shop, 'tx' | 'store' | 'now' | 'admin'>

/** What areas do after the work of others, who find them here instead of importing them. */
export interface AreaHooks {
  afterSale: Follower[]
  /** Before the ledgers are put back. */
  beforeRefund: Follower[]
  afterRefund: Follower[]
  /** A member has been given a referrer. */
  afterReferral: ((shop: Shop, users_id: Id) => Promise<unknown>)[]
  /** A vehicle of a member has another plate. */
  afterPlateChange: ((shop: Shop, users_id: Id, was: string, plate: string) => Promise<unknown>)[]
  /** A customer has paid by scan, and the phone that collects is silent. */
  afterUnheard: ((shop: Shop, money: Money) => Promise<unknown>)[]
  /** The store has bought goods for resale. */
  afterPurchase: ((shop: Shop, bought: { product_id: Id; price: Money }[]) => Promise<unknown>)[]
  /**
   * Mall orders of these types wait for others once they are paid, until `releaseOrders`: before that they are no bills, or customers had
   * points and presents for what they may never buy. `paid` hears of each payment; where it refuses, the money goes back.
   */
  heldOrders: { type: MallOrderType; paid(shop: Shop, order_id: Id): Promise<unknown> }[]
  /** What stays when a store is emptied, since others still have to settle it: whole tables, or the rows for which this holds. */
  keptOnClearing: (PgTable | { from: PgTable; where: SQL })[]
  /** What members own: it goes and stays with them, wherever they got it. */
  memberOwned: PgTable[]
}

/** For calls that must keep something whatever comes after, or that ask the outside world between transactions. */
export interface Steps<S extends Desk = SignedIn> {
  transact<T>(run: (shop: S) => Promise<T>): Promise<T>
  outside: Outside
  now(): Date
  /** Where the request comes from. */
  address: string
  phone: Phone
  /** The key of the post, which outsiders get too: the same when the post is repeated, or runs again after a crash. Empty without one. */
  key: string
}

/** Why something was refused, for code that goes on by it. */
export type Reason = RefusalReason | 'undeliverable'

interface RefusalDetails {
  code?: number
  reason?: Reason
  /** What goes back beside the reason. */
  data?: object
  /** What is written all the same, once the call has been undone. */
  keep?: (tx: Tx) => Promise<unknown>
}

export class Refusal extends Error {
  readonly code: number
  readonly reason: Reason | undefined
  readonly data: object | undefined
  readonly keep: RefusalDetails['keep']

  constructor(message: string, { code = ApiResultCode.refused, reason, data, keep }: RefusalDetails = {}) {
    super(message)
    this.code = code
    this.reason = reason
    this.data = data
    this.keep = keep
  }
}

/** Of a message that will never get there, however often it is sent. */
export const isUndeliverable = (error: unknown) => error instanceof Refusal && error.reason === 'undeliverable'

/** Ends the call, undoes what it did, and shows the user this text. */
export function refuse(message: string, details?: RefusalDetails): never {
  throw new Refusal(message, details)
}

export const noRight = '您无此权限'
/** Said of ids that do not exist, or that the caller may not use. */
export const notFound = '数据不存在'

/** Refuses whoever has none of these rights. */
export function needRight(shop: Pick<Shop, 'can'>, ...rights: Right[]) {
  if (!rights.some(shop.can)) refuse(noRight)
}
