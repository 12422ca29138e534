// What a store itself buys, and what customers pay it in advance, is paid in a provider's app. The phone hears first, but only
// the provider's own word counts: it comes as a notice, late or twice, or not at all, and then it is asked for.
import { day, second } from '@velmora/contract/time'
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, isNull, lt, ne, sql } from 'drizzle-orm'
import { transactThen } from '../database/database'
import type { Service } from '../http/http'
import { logError } from '../log'
import { openShop } from '../open-shop'
import type { Job } from '../schedule'
import { store } from '../schema'
import { Refusal, refuse, type Books, type Shop, type Steps } from '../shop'
import type { Payee, Provider } from './index'
import { in_app_payment } from './schema'

/** Hands over what was paid for, once. Refusing gives the money back. */
type Deliver = (shop: Shop, source_id: Id, payee: Payee) => Promise<unknown>

const deliveries = new Map<string, Deliver>()

const referenceOf = (id: Id) => `in-app-${id}`
/** The same in a question. */
export const inAppReference = sql<string>`'in-app-' || ${in_app_payment.id}`

/**
 * Lets stores pay for something in a provider's app.
 *
 *   const payForCredit = inAppPayment('sms', (books, id) => addCredit(books, id))
 *   steps: async (steps, { id, pay_type }) => payForCredit(steps, { id, money, provider: pay_type, title: '短信套餐' })
 *
 * The answer is what the phone hands to `payInApp`.
 */
export function inAppPayment(kind: string, deliver: Deliver) {
  deliveries.set(kind, deliver)
  return async (steps: Steps, order: { id: Id; money: Money; provider: Provider; title: string }): Promise<Record<string, unknown>> => {
    const { id: source_id, money, provider, title } = order
    const payment = await steps.transact(async ({ tx, store, admin, now }) => {
      const [paid] = await tx
        .select()
        .from(in_app_payment)
        .where(and(paymentsFor(kind, source_id), eq(in_app_payment.status, 'paid')))
      if (paid) refuse('该订单已支付')
      const row = { store_id: store, admin_id: admin.id, key: steps.key || null, kind, source_id, provider, money, created_at: now() }
      const [made] = await tx.insert(in_app_payment).values(row).onConflictDoNothing().returning()
      return made ?? (await tx.select().from(in_app_payment).where(eq(in_app_payment.key, steps.key)))[0]!
    })
    return steps.outside.payment.order(payment, referenceOf(payment.id), provider, money, title, steps.phone)
  }
}

/** Lets customers pay a store for something. Their own pages hand the order to the provider's app. */
export function customerPayment(kind: string, deliver: Deliver) {
  deliveries.set(kind, deliver)
  return async ({ tx, store, now, after, outside }: Shop, order: { id: Id; money: Money; title: string; payee: Payee }) => {
    const { id, money, title, payee } = order
    const provider = 'wechat'
    const [payment] = await tx
      .insert(in_app_payment)
      .values({ store_id: store, admin_id: 0, payee, kind, source_id: id, provider, money, created_at: now() })
      .returning()
    after(() => outside.payment.order(payment!, referenceOf(payment!.id), provider, money, title))
  }
}

const paymentsFor = (kind: string, source_id: Id) => and(eq(in_app_payment.kind, kind), eq(in_app_payment.source_id, source_id))

/** A provider's notice says only that something has happened: what, he is asked. */
export async function noticePayment(service: Service, reference: string) {
  const id = Number(reference.replace('in-app-', ''))
  if (id) await bookOutcome(service, id)
}

async function bookOutcome(service: Service, id: Id) {
  const { db, outside, now } = service
  const [payment] = await db.select().from(in_app_payment).where(eq(in_app_payment.id, id))
  if (!payment) return
  const status = await outside.payment.status(payment.payee, referenceOf(id))
  if (status === 'waiting') return
  const settle = (payment: { status: typeof status; done_at: Date | null }) =>
    transactThen(db, 'a payment', async (tx, after) => {
      const [row] = await tx.select().from(in_app_payment).where(eq(in_app_payment.id, id)).for('no key update')
      if (!row || row.done_at || row.status === 'returned') return
      await tx.update(in_app_payment).set(payment).where(eq(in_app_payment.id, id))
      if (payment.status !== 'paid') return
      const { store_id, kind, source_id, payee } = row
      const twice = await tx.$count(
        in_app_payment,
        and(paymentsFor(kind, source_id), ne(in_app_payment.id, id), eq(in_app_payment.status, 'paid')),
      )
      if (twice) refuse('该订单已支付')
      // Of a closed account nobody could use it.
      if (!(await tx.$count(store, and(eq(store.id, store_id), isNull(store.deleted_at))))) refuse('门店已注销')
      await deliveries.get(kind)!(openShop(service, store_id, tx, after), source_id, payee)
    })
  if (status !== 'paid') return settle({ status, done_at: now() })
  await settle({ status, done_at: now() }).catch(error => {
    if (!(error instanceof Refusal)) throw error
    // Marked first: the money goes back within a minute, however often that has to be tried.
    return settle({ status: 'returned', done_at: null })
  })
}

/** What was paid for cannot be had after all: the money goes back within a minute. */
export async function returnPayment({ tx }: Pick<Books, 'tx'>, kind: string, source_id: Id) {
  await tx
    .update(in_app_payment)
    .set({ status: 'returned', done_at: null })
    .where(and(paymentsFor(kind, source_id), eq(in_app_payment.status, 'paid')))
}

/** Asks for what no notice told, for three days, and gives back what cannot be delivered. */
export const followPayments: Job = {
  name: 'in-app payments',
  every: 'minute',
  async run(service) {
    const { db, outside, now } = service
    const before = (ms: number) => new Date(now().getTime() - ms)
    const { id, status, done_at, created_at } = in_app_payment
    const open = isNull(done_at)
    // The provider may not know yet of what has just been ordered, and would say no.
    const toAsk = await db
      .select({ id })
      .from(in_app_payment)
      .where(and(open, ne(status, 'returned'), lt(created_at, before(30 * second))))
    for (const { id } of toAsk) await bookOutcome(service, id).catch(error => logError(`in-app payment ${id}`, error))

    // Marked first, so that no late notice delivers what is on its way back.
    await db
      .update(in_app_payment)
      .set({ status: 'returned' })
      .where(and(open, lt(created_at, before(3 * day))))
    const toReturn = await db
      .select({ id, payee: in_app_payment.payee })
      .from(in_app_payment)
      .where(and(open, eq(status, 'returned')))
    for (const { id, payee } of toReturn) {
      const answer = await outside.payment.giveBack(payee, referenceOf(id)).catch(error => logError(`in-app payment ${id}`, error))
      if (answer === 'returned' || answer === 'refused')
        await db.update(in_app_payment).set({ done_at: now() }).where(eq(in_app_payment.id, id))
    }
  },
}
