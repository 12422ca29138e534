// What a store itself buys, and what customers pay it in advance, is paid in a provider's app. The phone hears first, but only
// the provider's own word counts: it comes as a notice, late or twice, or not at all, and then it is asked for.
import { day, second } from '@velmora/contract/time'
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, lt, ne, type SQL } from 'drizzle-orm'
import { transactThen, type Tx } from '../database/database'
import type { Service } from '../http/http'
import { logError } from '../log'
import { checkOpen, openShop } from '../open-shop'
import type { Job } from '../schedule'
import { Refusal, refuse, type Shop, type Steps } from '../shop'
import type { Payee, Payment, Provider } from './index'
import { advance, begin, paymentFor } from './payments'
import { payment } from './schema'

/** Hands over what was paid for, once. Refusing gives the money back. */
type Deliver = (shop: Shop, source_id: Id, payee: Payee) => Promise<unknown>

const deliveries = new Map<string, Deliver>()

/** The provider is asked about each of them in turn, and others wait for their money meanwhile. */
const mostUnpaid = 30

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
    const begun = await steps.transact(async shop => {
      await checkUnpaid(shop.tx, kind, source_id)
      const unpaid = and(eq(payment.store_id, shop.store), ne(payment.admin_id, 0), inApp, eq(payment.state, 'waiting'))
      if ((await shop.tx.$count(payment, unpaid)) >= mostUnpaid) refuse('未付款的订单过多，请稍后再试')
      return begin(shop, { kind, source_id, money, provider }, steps.key)
    })
    return steps.outside.payment.order(begun, title, steps.phone)
  }
}

/** Lets customers pay a store for something. Their own pages hand the order to the provider's app. */
export function customerPayment(kind: string, deliver: Deliver) {
  deliveries.set(kind, deliver)
  return async (shop: Shop, order: { id: Id; money: Money; title: string; payee: Payee }) => {
    const { id: source_id, money, title, payee } = order
    const begun = await begin(shop, { kind, source_id, money, payee, provider: 'wechat' })
    shop.after(() => shop.outside.payment.order(begun, title))
  }
}

async function checkUnpaid(tx: Tx, kind: string, source_id: Id) {
  if (await tx.$count(payment, and(paymentFor(kind, source_id), eq(payment.state, 'used')))) refuse('该订单已支付')
}

/** Asks the provider. What has been paid for is handed over in the transaction that notes it, or the money goes back. */
async function ask(service: Service, { id, kind, source_id, store_id, payee }: Payment) {
  const { db, outside, now } = service
  const answer = await outside.payment.status(id)
  const itself = eq(payment.id, id)
  await transactThen(db, 'a payment', async (tx, after) => {
    const [changed] = await advance({ tx, now }, answer, itself)
    if (changed?.state !== 'paid') return
    await checkUnpaid(tx, kind, source_id!)
    const shop = openShop(service, store_id, tx, after)
    await checkOpen(shop)
    await advance(shop, 'use', itself)
    await deliveries.get(kind)!(shop, source_id!, payee)
  }).catch(async error => {
    if (!(error instanceof Refusal)) throw error
    await advance({ tx: db }, 'give up', itself)
  })
}

/** Charges are asked for by the phones that collect them. */
const inApp = ne(payment.kind, 'charge')

/** A provider's notice says only that something has happened: what, he is asked. */
export async function noticePayment(service: Service, which: SQL | undefined) {
  const [told] = await service.db.select().from(payment).where(and(which, inApp))
  if (told) await ask(service, told)
}

/** Asks for what no notice told, for three days: what cannot be handed over by then goes back. */
export const followPayments: Job = {
  name: 'in-app payments',
  every: 'minute',
  async run(service) {
    const before = (ms: number) => new Date(service.now().getTime() - ms)
    // The provider may not know yet of what has just been ordered, and would say no.
    const silent = and(inApp, eq(payment.state, 'waiting'), lt(payment.created_at, before(30 * second)))
    for (const row of await service.db.select().from(payment).where(silent)) {
      await ask(service, row).catch(error => logError(`payment ${row.id}`, error))
      // Unless it has been handed over just now.
      if (row.created_at < before(3 * day)) await advance({ tx: service.db }, 'give up', eq(payment.id, row.id))
    }
  },
}
