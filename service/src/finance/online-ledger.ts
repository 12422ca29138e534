// What customers pay online becomes the store's online balance here, whichever area takes it.
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, sql } from 'drizzle-orm'
import { asMoney, Decimal } from '../platform/money'
import type { Books } from '../platform/shop'
import { merchant_account, online_ledger } from './schema'

/** What was paid: the customer's code at the counter, the deposit of a booking, an order of the online mall or by a room's code, or a lucky draw. */
type OnlineSource = 'charge' | 'booking' | 'order' | 'room' | 'draw'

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

/** Writes down what a customer has paid, in the transaction that takes it. */
export async function bookOnline(
  { tx, store, now }: Pick<Books, 'tx' | 'store' | 'now'>,
  payment: {
    source: OnlineSource
    source_id: Id
    value: Money
    status?: typeof OnlineStatus.open | typeof OnlineStatus.done
    /** Of the mall's order. */
    order_type?: number
    order_status?: number
  },
) {
  const { status = OnlineStatus.done, source, value } = payment
  const own = tx
    .select({ store: merchant_account.store_id })
    .from(merchant_account)
    .where(and(eq(merchant_account.store_id, store), eq(merchant_account.audit_status, '0')))
  await tx.insert(online_ledger).values({
    ...payment,
    store_id: store,
    type: source === 'booking' ? 1 : 0,
    status: sql`case when exists ${own} then ${OnlineStatus.ownAccount}::int else ${status}::int end`,
    commission: feeOf(value),
    created_at: now(),
  })
}

/** The customer gets his money back. After a withdrawal the balance may then be negative. */
export async function voidOnline({ tx }: Pick<Books, 'tx'>, source: OnlineSource, source_id: Id) {
  await tx
    .update(online_ledger)
    .set({ status: OnlineStatus.voided })
    .where(and(eq(online_ledger.source, source), eq(online_ledger.source_id, source_id)))
}

/** The mall's order has gone on; with `done` its goods have reached the customer. */
export async function followOnline({ tx }: Pick<Books, 'tx'>, order_id: Id, order_status: number, done: boolean) {
  const { open } = OnlineStatus
  await tx
    .update(online_ledger)
    .set({ order_status, status: done ? sql`case when status = ${open} then ${OnlineStatus.done}::int else status end` : undefined })
    .where(and(eq(online_ledger.source, 'order'), eq(online_ledger.source_id, order_id)))
}
