// Money collected from the code on a customer's phone. Whoever paid gets a settled bill or his money back.
import type { PaymentLine } from '@velmora/contract/sales/payment'
import type { Flag, Id, Money } from '@velmora/contract/wire'
import { and, eq, inArray, type SQL } from 'drizzle-orm'
import { push } from '../../account/push'
import { bookOnline, payeeOf } from '../../finance/online-ledger'
import { storeName } from '../../platform/chain'
import type { Tx } from '../../platform/database/database'
import { wrongNumber } from '../../platform/input'
import { advance, begin, patience, paymentFor, type PaymentEvent, type PaymentState } from '../../platform/outside/payments'
import { payment } from '../../platform/outside/schema'
import { refuse, type Shop, type Steps } from '../../platform/shop'

const failed = '支付失败，请重新尝试'
const givenUp = '收款已取消，顾客如已付款会退回，请重新收款'

const kind = 'charge'

/** The provider is asked between two transactions: whatever happens on the way, the charge is known. */
export async function charge(steps: Steps, { authCode, tradeAmt: money }: { authCode: string; tradeAmt: Money }): Promise<{ id: Id }> {
  if (!(Number(money) > 0)) refuse(wrongNumber)
  const { begun, title } = await steps.transact(async shop => {
    const until = new Date(shop.now().getTime() + patience)
    const begun = await begin(shop, { kind, money, payee: await payeeOf(shop), until }, steps.key)
    return { begun, title: await storeName(shop) }
  })
  const { status, advice = failed } = await steps.outside.payment.charge(begun, authCode, title)
  // Small amounts are often paid at once. What was refused or given up meanwhile goes on as such.
  checkPaid(await hear(steps, begun.id, ...(status === 'paid' ? (['paid at once', status] as const) : [status])), advice)
  return { id: begun.id }
}

export async function chargeStatus(steps: Steps, { id }: { id: Id }): Promise<{ payment_status: Flag }> {
  const state = await steps.transact(async shop => {
    const own = and(paymentFor(kind, id), eq(payment.store_id, shop.store), eq(payment.admin_id, shop.admin.id))
    await advance(shop, 'phone asks', own)
    return (await stateOf(shop.tx, own)) ?? refuse(failed)
  })
  // One that was refused may be paid by now: the phone asks before it charges the customer again.
  const open = state === 'waiting' || state === 'refused'
  return { payment_status: checkPaid(open ? await hear(steps, id, await steps.outside.payment.status(id)) : state) }
}

const stateOf = async (tx: Tx, which?: SQL) => (await tx.select({ state: payment.state }).from(payment).where(which))[0]?.state

/** Notes what the provider says, and answers what has become of the charge. */
const hear = (steps: Steps, id: Id, ...answers: PaymentEvent[]) =>
  steps.transact(async shop => {
    for (const answer of answers) await advance(shop, answer, paymentFor(kind, id))
    return (await stateOf(shop.tx, paymentFor(kind, id)))!
  })

/** Whether it is paid by now. One that will not be is refused. */
const checkPaid = (state: PaymentState, advice = state === 'refused' ? failed : givenUp): Flag =>
  state === 'waiting' ? 0 : ['unheard', 'paid', 'used'].includes(state) ? 1 : refuse(advice)

/** The paid charge that a payment names, unless a bill has used it. Older phones name none: theirs must be the only one of its amount. */
export async function findCharge({ tx, store, admin }: Shop, { charge_id, money }: { charge_id?: Id; money: Money }): Promise<Id> {
  const found = await tx
    .select({ id: payment.id })
    .from(payment)
    .where(
      and(
        charge_id ? paymentFor(kind, charge_id) : eq(payment.kind, kind),
        eq(payment.store_id, store),
        eq(payment.admin_id, admin.id ?? 0),
        eq(payment.money, money),
        inArray(payment.state, ['unheard', 'paid']),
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

/** Whoever stands beside the customer would believe that he has paid, and book his bill by hand. */
export const tellUnheard = (shop: Shop, money: Money) =>
  push(shop, { event: 'unheard', data: { money } }, `顾客扫码已付${money}元，但未开单，10分钟后自动退回`)

/** It pays for one bill, and with that becomes the store's. */
export async function spendCharge(shop: Shop, id: Id) {
  const [used] = await advance(shop, 'use', paymentFor(kind, id))
  await bookOnline(shop, { source: kind, source_id: id, value: used!.money, payee: used!.payee })
}

/** What a customer paid in vain goes back to him within a minute, unless another bill has just used it. */
export const returnUnspent = (tx: Tx, id: Id, collector?: Id) =>
  advance({ tx }, 'give up', and(paymentFor(kind, id), collector ? eq(payment.admin_id, collector) : undefined))
