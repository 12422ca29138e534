// What customers paid online goes back through the provider, as long as the store's balance holds it.
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq } from 'drizzle-orm'
import { lockStore } from '../platform/chain'
import { Decimal } from '../platform/money'
import { returnPayment } from '../platform/outside/payments'
import { refuse, type Books } from '../platform/shop'
import { onlineBalance } from './balances'
import { OnlineStatus, type OnlineSource } from './online-ledger'
import { online_ledger } from './schema'

type Account = Pick<Books, 'tx' | 'store'>

/**
 * Takes what a customer paid out of the balance again. Where the store has withdrawn it meanwhile it stays there, and the answer says how much
 * the customer gets from the store itself: also of what he paid before `since`.
 */
export async function voidOnline({ tx, store }: Account, source: OnlineSource, source_id: Id, since = new Date(0)): Promise<Money> {
  // As withdrawals do, or both would take the same money.
  await lockStore(tx, store)
  const payment = and(eq(online_ledger.source, source), eq(online_ledger.source_id, source_id))
  const [paid] = await tx.select().from(online_ledger).where(payment)
  if (!paid) return '0.00'
  if (paid.created_at < since) return paid.value
  // The provider gives its fee back, too.
  const taken = new Decimal(paid.value).minus(paid.commission)
  if (paid.status === OnlineStatus.done && taken.gt((await onlineBalance({ tx, store })).money)) return paid.value
  await tx.update(online_ledger).set({ status: OnlineStatus.voided }).where(payment)
  return '0.00'
}

/** Where nobody is there who could be given cash, he waits until the balance holds his money. */
export async function returnOnline(shop: Account, source: Exclude<OnlineSource, 'charge'>, source_id: Id) {
  const owed = await voidOnline(shop, source, source_id)
  if (Number(owed)) refuse(`账户余额不足，暂不能退还顾客￥${owed}，请待线上收款补足后再试`)
  await returnPayment(shop, source, source_id)
}
