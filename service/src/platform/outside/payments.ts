// The life of money from outside, whichever way it comes: by the code on a customer's phone (`sales/settle/charge.ts`), or in a provider's app
// (`in-app.ts`). Only the provider's own word counts, and that comes late, or twice, or has to be asked for. Whoever has paid gets what he
// paid for, or his money back.
import { day, minute, second } from '@velmora/contract/time'
import type { Id } from '@velmora/contract/wire'
import { and, eq, inArray, lt, sql, type SQL } from 'drizzle-orm'
import type { Tx } from '../database/database'
import { logError } from '../log'
import { inStore } from '../open-shop'
import type { Job } from '../schedule'
import type { Books } from '../shop'
import type { ChargeStatus, Payment } from './index'
import { payment } from './schema'

export type PaymentState = 'waiting' | 'refused' | 'unheard' | 'paid' | 'used' | 'returning' | 'returned' | 'settled'

/** What the provider says of a payment, or what we do with it. */
export type PaymentEvent =
  | ChargeStatus
  | 'paid at once'
  | 'paid unheard'
  | 'phone asks'
  | 'use'
  | 'give up'
  | 'take back'
  | 'is over'
  | 'given otherwise'

/** How long the phone that collects may be silent: then its customer is not charged any more. */
export const patience = 15 * second

/** What follows in each state from what happens, and how long a payment may stay there before it is given up. What is not named changes nothing. */
const life: Record<PaymentState, { [Event in PaymentEvent]?: [next: PaymentState, lasts?: number] }> = {
  waiting: {
    'phone asks': ['waiting', patience],
    paid: ['paid', day],
    'paid at once': ['unheard', patience],
    // The phone that collects is in a call, or has no network: it gets some time to ask again.
    'paid unheard': ['paid', 10 * minute],
    refused: ['refused', 2 * minute],
    returned: ['returning'],
    'give up': ['returning'],
  },
  // The provider may not have known it yet. The phone was told: unless it asks again, the customer has paid in another way.
  refused: { paid: ['paid', 2 * minute], 'give up': ['returning'] },
  // The phone that collects has not asked yet: it may have been given up, or switched off.
  unheard: { 'phone asks': ['paid', day], 'paid unheard': ['paid', 10 * minute], use: ['used'], 'give up': ['returning'] },
  // The phone has been told: its bill may take a while.
  paid: { 'phone asks': ['paid', day], use: ['used'], 'give up': ['returning'] },
  // A bill or an order stands on it.
  used: { 'take back': ['returning'] },
  returning: { 'is over': ['returned'], 'given otherwise': ['settled'] },
  // He has his money, or never paid. Should he pay after all, that goes back, too.
  returned: { waiting: ['returning'], paid: ['returning'] },
  // He has his money from somebody else, and the provider still holds it: whatever he says, it never goes back once more.
  settled: {},
}

const havingPaid: PaymentState[] = ['unheard', 'paid', 'used']

/** Nothing else changes a state. Answers the payments that it changed: whoever comes second gets none. */
export function advance(
  { tx, now = () => new Date() }: { tx: Pick<Tx, 'update'>; now?(): Date },
  event: PaymentEvent,
  which: SQL | undefined,
): Promise<Payment[]> {
  const steps = Object.entries(life).flatMap(([from, { [event]: step }]) => (step ? [{ from, next: step[0], lasts: step[1] }] : []))
  const each = (then: (step: (typeof steps)[number]) => SQL) =>
    sql`case ${payment.state}${sql.join(steps.map(step => sql` when ${step.from} then ${then(step)}`))} end`
  const end = (lasts?: number) => (lasts ? new Date(now().getTime() + lasts).toISOString() : null)
  return tx
    .update(payment)
    .set({
      state: each(({ next }) => sql`${next}`),
      until: each(({ lasts }) => sql`${end(lasts)}::timestamptz`),
      paid: sql`case when ${inArray(payment.state, havingPaid)} then 1 else ${payment.paid} end`,
    })
    .where(and(which, inArray(payment.state, steps.map(({ from }) => from) as PaymentState[])))
    .returning()
}

/** By what is paid for. A charge is known by itself. */
export const paymentFor = (kind: string, id: Id) => and(eq(payment.kind, kind), eq(kind === 'charge' ? payment.id : payment.source_id, id))

/** Written down before the provider hears of it. A post that is repeated gets the same payment. */
export async function begin(
  { tx, store, admin, now }: Books,
  order: Pick<typeof payment.$inferInsert, 'kind' | 'source_id' | 'money' | 'payee' | 'provider' | 'until'>,
  key = '',
): Promise<Payment> {
  const admin_id = admin.id ?? 0
  const row = { ...order, store_id: store, admin_id, key: key || null, created_at: now() }
  const [made] = await tx.insert(payment).values(row).onConflictDoNothing().returning()
  const earlier = and(eq(payment.admin_id, admin_id), eq(payment.kind, order.kind), eq(payment.key, key))
  return made ?? (await tx.select().from(payment).where(earlier))[0]!
}

/** What was paid for cannot be had after all, or is taken back: the money goes back within a minute. */
export const returnPayment = ({ tx }: Pick<Books, 'tx'>, kind: string, id: Id) => advance({ tx }, 'take back', paymentFor(kind, id))

/** Gives money back, as often as it takes: what was taken back, and what nothing has used in time. */
export const returnPayments: Job = {
  name: 'returned payments',
  every: 'minute',
  async run(service) {
    const { db, outside, now, hooks } = service
    // Providers take their time: whoever falls silent meanwhile is asked about first, a minute later.
    const over = lt(payment.until, now())
    const silent = and(inArray(payment.state, ['waiting', 'unheard']), over)
    for (const { id, store_id, state } of await db.select().from(payment).where(silent)) {
      const answer = state === 'unheard' ? 'paid' : await outside.payment.status(id).catch(error => logError(`payment ${id}`, error))
      if (answer !== 'paid') continue
      await inStore(service, store_id, `payment ${id}`, async shop => {
        const [paid] = await advance(shop, 'paid unheard', and(eq(payment.id, id), silent))
        if (paid) for (const hear of hooks.afterUnheard) await hear(shop, paid.money)
      })
    }
    // First, so that nothing can use the money while it is on its way back.
    await advance({ tx: db, now }, 'give up', over)
    const returning = eq(payment.state, 'returning')
    for (const { id } of await db.select().from(payment).where(returning)) {
      // Providers may take long to answer: somebody may have given it back otherwise since.
      if (!(await db.$count(payment, and(eq(payment.id, id), returning)))) continue
      const answer = await outside.payment.giveBack(id).catch(error => logError(`payment ${id}`, error))
      if (answer === 'returned' || answer === 'refused') await advance({ tx: db }, 'is over', eq(payment.id, id))
    }
  },
}
