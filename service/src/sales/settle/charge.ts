// Money collected from the code on a customer's phone. Whoever paid gets a settled bill or his money back.
import type { PaymentLine } from '@velmora/contract/sales/payment'
import { day, second } from '@velmora/contract/time'
import type { Flag, Id, Money } from '@velmora/contract/wire'
import { and, eq, isNull, lt, or } from 'drizzle-orm'
import { bookOnline, payeeOf } from '../../finance/online-ledger'
import { storeName } from '../../platform/chain'
import type { Tx } from '../../platform/database/database'
import { wrongNumber } from '../../platform/input'
import { logError } from '../../platform/log'
import type { ChargeStatus } from '../../platform/outside'
import type { Job } from '../../platform/schedule'
import { refuse, type Shop, type Steps } from '../../platform/shop'
import { scan_payments } from '../schema'

const failed = '支付失败，请重新尝试'

const waiting = 0
const paid = 1
const refused = 2
const returned = 3
const codes: Record<ChargeStatus, number> = { waiting, paid, refused, returned }

/** The provider is asked between two transactions: whatever happens on the way, the charge is known. */
export async function charge(steps: Steps, { authCode, tradeAmt }: { authCode: string; tradeAmt: Money }): Promise<{ id: Id }> {
  if (!(Number(tradeAmt) > 0)) refuse(wrongNumber)
  const row = await steps.transact(async shop => {
    const { tx, store, admin, now } = shop
    const key = steps.key || null
    const payee = await payeeOf(shop)
    const title = await storeName(shop)
    const [made] = await tx
      .insert(scan_payments)
      .values({ store_id: store, admin_id: admin.id, tradeAmt, payee, key, polled_at: now(), created_at: now() })
      .onConflictDoNothing()
      .returning()
    if (made) return { ...made, title }
    // It was cut off: the provider knows the number, and charges nobody twice.
    const [earlier] = await tx
      .select()
      .from(scan_payments)
      .where(and(eq(scan_payments.admin_id, admin.id), eq(scan_payments.key, key!)))
    return { ...earlier!, title }
  })
  const { id, title } = row
  const { status, advice = failed } = await steps.outside.payment.charge(row, String(id), authCode, tradeAmt, title)
  if ((await noteAnswer(steps, id, status)) > paid) refuse(advice)
  return { id }
}

export async function chargeStatus(steps: Steps, { id }: { id: Id }): Promise<{ payment_status: Flag }> {
  const { payment_status: known, payee } = await steps.transact(async ({ tx, store, admin, now }) => {
    const [row] = await tx
      .update(scan_payments)
      .set({ polled_at: now() })
      .where(and(eq(scan_payments.id, id), eq(scan_payments.store_id, store), eq(scan_payments.admin_id, admin.id)))
      .returning()
    return row ?? refuse(failed)
  })
  // One that was refused may be paid by now: the phone asks before it charges the customer again.
  const open = known === waiting || known === refused
  const payment_status = open ? await noteAnswer(steps, id, await steps.outside.payment.status(payee, String(id))) : known
  if (payment_status > paid) refuse(failed)
  return { payment_status: payment_status === paid ? 1 : 0 }
}

/**
 * Notes the provider's answer. One that it was paid always counts, however late: a charge that was taken for refused is open again,
 * and one that has been given up goes back once more, since the provider may not have known it then.
 */
function noteAnswer(steps: Steps, id: Id, answer: ChargeStatus): Promise<number> {
  return steps.transact(async ({ tx, now }) => {
    const [row] = await tx.select().from(scan_payments).where(eq(scan_payments.id, id)).for('no key update')
    const { payment_status: known } = row!
    const set = (changes: Partial<typeof row>) => tx.update(scan_payments).set(changes!).where(eq(scan_payments.id, id))
    if (known === waiting) await set({ payment_status: codes[answer] })
    else if (known === refused && answer === 'paid') await set({ payment_status: paid, reopened_at: now() })
    else if (known === returned && codes[answer] <= paid) await set({ done_at: null })
    else return known
    return known === returned ? known : codes[answer]
  })
}

/** The paid charge that a payment names, unless a bill has used it. Older phones name none: theirs must be the only one of its amount. */
export async function findCharge({ tx, store, admin }: Shop, { charge_id, money }: { charge_id?: Id; money: Money }): Promise<Id> {
  const found = await tx
    .select({ id: scan_payments.id })
    .from(scan_payments)
    .where(
      and(
        charge_id ? eq(scan_payments.id, charge_id) : undefined,
        eq(scan_payments.store_id, store),
        eq(scan_payments.admin_id, admin.id ?? 0),
        eq(scan_payments.tradeAmt, money),
        eq(scan_payments.payment_status, paid),
        isNull(scan_payments.done_at),
      ),
    )
    .limit(2)
    .for('no key update')
  return found.length === 1 ? found[0]!.id : refuse(failed)
}

/** What was collected for a bill that had been booked before goes back at once. */
export async function returnNamed(tx: Tx, { payment_method = [] }: { payment_method?: { charge_id?: Id }[] }, collector: Id) {
  for (const { charge_id } of payment_method) {
    if (charge_id) await returnUnspent(tx, charge_id, collector)
  }
}

/** The phone shows an older bill, and has to quote anew. What the customer has paid for it by scan goes back to him. */
export const refuseOutdated = ({ admin }: Shop, pay: PaymentLine[] = [], text = '账单已变动，请重新结算'): never =>
  refuse(text, { reason: 'changed', data: { prices: [] }, keep: tx => returnNamed(tx, { payment_method: pay }, admin.id!) })

/** It pays for one bill, and with that becomes the store's. */
export async function spendCharge(shop: Shop, id: Id) {
  const [spent] = await shop.tx.update(scan_payments).set({ done_at: shop.now() }).where(eq(scan_payments.id, id)).returning()
  await bookOnline(shop, { source: 'charge', source_id: id, value: spent!.tradeAmt, payee: spent!.payee })
}

/** The customer gets back what he paid for a bill, within a minute. */
export const returnCharge = (tx: Tx, id: Id) =>
  tx.update(scan_payments).set({ payment_status: returned, done_at: null }).where(eq(scan_payments.id, id))

/** The same for what he paid in vain, unless another bill has just used it. */
export async function returnUnspent(tx: Tx, id: Id, collector?: Id) {
  await tx
    .update(scan_payments)
    .set({ payment_status: returned })
    .where(and(eq(scan_payments.id, id), collector ? eq(scan_payments.admin_id, collector) : undefined, isNull(scan_payments.done_at)))
}

/** Ends what no phone waits for any more, and returns what no bill has used. */
export const returnCharges: Job = {
  name: 'charges',
  every: 'minute',
  async run({ db, outside, now }) {
    const before = (ms: number) => new Date(now().getTime() - ms)
    const open = isNull(scan_payments.done_at)
    const abandoned = or(
      and(eq(scan_payments.payment_status, waiting), lt(scan_payments.polled_at, before(15 * second))),
      and(eq(scan_payments.payment_status, paid), lt(scan_payments.created_at, before(day))),
      // The provider may have refused what it did not know yet.
      and(eq(scan_payments.payment_status, refused), lt(scan_payments.created_at, before(120 * second))),
      // The phone was told that it had failed: unless it asked again, the customer has paid in another way.
      and(eq(scan_payments.payment_status, paid), lt(scan_payments.reopened_at, before(120 * second))),
    )
    // Marked first, so that no bill can use the money while it is on its way back.
    await db.update(scan_payments).set({ payment_status: returned }).where(and(open, abandoned))
    const toReturn = await db
      .select({ id: scan_payments.id, payee: scan_payments.payee })
      .from(scan_payments)
      .where(and(open, eq(scan_payments.payment_status, returned)))
    for (const { id, payee } of toReturn) {
      const answer = await outside.payment.giveBack(payee, String(id)).catch(error => logError(`charge ${id}`, error))
      if (answer && codes[answer] > paid) await db.update(scan_payments).set({ done_at: now() }).where(eq(scan_payments.id, id))
    }
  },
}
