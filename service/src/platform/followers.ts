// What areas do about bills that others settle or take back: presents, rewards, orders that can be paid again. An area names its followers
// as `afterSale`, `beforeRefund` and `afterRefund` in its `index.ts`, and hears of a new referrer under `afterReferral`.
//
// An order of an area's own is paid by naming it in the bill's `sources`. Its checkout closes it; after a refund it can be paid again: a
// follower that asks `settledBy` which orders the bill had paid opens them.
import type { ConsumptionRecordType } from '@velmora/contract/codes'
import type { Id, Money } from '@velmora/contract/wire'
import { inSavepoint } from './database/database'
import type { Shop } from './shop'

/** A bill, as other areas hear of it. */
export interface FollowedBill {
  id: Id
  store_id: Id
  /** None: somebody who is no member. */
  users_id: Id | null
  type: ConsumptionRecordType
  /** What was due, less arrears. */
  real_collect: Money
  /** What came in: the same, unless the balance paid it. */
  income: Money
  created_at: Date
}

interface Parts<Found> {
  name: string
  /** Looks whether there is anything to do. It is one `prepared` question, since every bill asks it; most get nothing back, or no rows. */
  find(shop: Shop, bill: FollowedBill): Promise<Found | undefined>
  /** Does it. A refusal or a failure undoes this alone, and goes into the log: it never stops the bill. */
  run(shop: Shop, bill: FollowedBill, found: Found): Promise<unknown>
}

export type Follower = Parts<unknown>

export const follower = <Found>(parts: Parts<Found>): Follower => parts as Follower

/** Within the bill's transaction, so that a refund finds in the ledgers what came with it. */
export async function follow(shop: Shop, followers: Follower[], bill: FollowedBill) {
  const found = await Promise.all(followers.map(({ find }) => find(shop, bill)))
  for (const [place, { name, run }] of followers.entries()) {
    const nothing = [found[place] ?? []].flat().length === 0
    if (!nothing) await inSavepoint(shop, `${name} after bill ${bill.id}`, shop => run(shop, bill, found[place]))
  }
}
