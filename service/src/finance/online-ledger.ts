// What customers pay online becomes the store's online balance here, whichever area takes it.
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, sql } from 'drizzle-orm'
import { asMoney, Decimal } from '../platform/money'
import type { Payee } from '../platform/outside'
import type { Books } from '../platform/shop'
import { merchant_account, online_ledger } from './schema'

/** What was paid: the customer's code at the counter, the deposit of a booking, an order of the online mall or by a room's code, or a lucky draw. */
export type OnlineSource = 'charge' | 'booking' | 'order' | 'room' | 'draw'

export const OnlineStatus = {
  /** The goods have not reached the customer: it cannot be withdrawn yet. */
  open: 0,
  done: 1,
  /** The customer got it back. */
  voided: 2,
  /** It never was in the balance: the store has an account of its own with the provider. */
  ownAccount: 3,
} as const

/** The provider keeps 0.35 %, and a cent at least. */
const feeOf = (value: Money) => asMoney(Decimal.max(new Decimal(value).times('0.0035'), '0.01'))

/** Whom customers pay: the store where it has an account of its own, else whoever runs the service. */
export async function payeeOf({ tx, store }: Pick<Books, 'tx' | 'store'>): Promise<Payee> {
  const { store_id, audit_status } = merchant_account
  return (await tx.$count(merchant_account, and(eq(store_id, store), eq(audit_status, '0')))) ? store : 0
}

/** Writes down what a customer has paid, in the transaction that takes it. */
export async function bookOnline(
  { tx, store, now }: Pick<Books, 'tx' | 'store' | 'now'>,
  payment: {
    source: OnlineSource
    source_id: Id
    value: Money
    /** As it was when he paid: an account opened since then has not received it. */
    payee: Payee
    status?: typeof OnlineStatus.open | typeof OnlineStatus.done
    /** Of the mall's order. */
    order_type?: number
    order_status?: number
  },
) {
  const { payee, status = OnlineStatus.done, ...rest } = payment
  await tx.insert(online_ledger).values({
    ...rest,
    store_id: store,
    type: rest.source === 'booking' ? 1 : 0,
    status: payee ? OnlineStatus.ownAccount : status,
    commission: feeOf(rest.value),
    created_at: now(),
  })
}

/** What the customer paid for has reached him: the store can withdraw it. */
export async function releaseOnline({ tx }: Pick<Books, 'tx'>, source: OnlineSource, source_id: Id) {
  const { open, done } = OnlineStatus
  const waiting = and(eq(online_ledger.source, source), eq(online_ledger.source_id, source_id), eq(online_ledger.status, open))
  await tx.update(online_ledger).set({ status: done }).where(waiting)
}

/** The mall's order has gone on; with `done` its goods have reached the customer. */
export async function followOnline({ tx }: Pick<Books, 'tx'>, order_id: Id, order_status: number, done: boolean) {
  const { open } = OnlineStatus
  await tx
    .update(online_ledger)
    .set({ order_status, status: done ? sql`case when status = ${open} then ${OnlineStatus.done}::int else status end` : undefined })
    .where(and(eq(online_ledger.source, 'order'), eq(online_ledger.source_id, order_id)))
}
