// What a call's handler works with.
import type { Right } from '@velmora/contract/rights'
import { ApiResultCode, type Id, type RefusalReason } from '@velmora/contract/wire'
import type { Database, Tx } from './database/database'
import type { Outside } from './outside'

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

export interface Shop extends Desk {
  /** The current store. */
  store: Id
  admin: Admin
  can(right: Right): boolean
  /** Whether this member's deduction password was accepted during this sign-in. */
  passed(users_id: Id): boolean
  /** Identifies the sign-in. */
  session: string
}

/** What a change of the books needs to know. Nobody has signed in where the clock makes it. */
export interface Books extends Pick<Shop, 'tx' | 'store' | 'now'> {
  admin: { id: Id | null }
}

/** For calls that must keep something whatever comes after, or that ask the outside world between transactions. */
export interface Steps<S extends Desk> {
  transact<T>(run: (shop: S) => Promise<T>): Promise<T>
  outside: Outside
  now(): Date
  /** Where the request comes from. */
  address: string
  /** Names the post, to outsiders too: when it is repeated, or runs again because it was cut off, it is the same. Empty without one. */
  key: string
}

/** Why something was refused, for code that goes on by it. */
export type Reason = RefusalReason | 'too few counts'

interface About {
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
  readonly keep: About['keep']

  constructor(message: string, { code = ApiResultCode.refused, reason, data, keep }: About = {}) {
    super(message)
    this.code = code
    this.reason = reason
    this.data = data
    this.keep = keep
  }
}

/** Ends the call, undoes what it did, and shows the user this text. */
export function refuse(message: string, about?: About): never {
  throw new Refusal(message, about)
}

export const noRight = '您无此权限'
/** Of ids that are not the caller's to use. */
export const unknown = '数据不存在'

/** Refuses whoever has none of these rights. */
export function need(shop: Shop, ...rights: Right[]) {
  if (!rights.some(shop.can)) refuse(noRight)
}
