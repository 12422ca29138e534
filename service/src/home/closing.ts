// The ends of a store: its data, or the whole account.
import type { ClosingCalls } from '@velmora/contract/home/closing'
import { and, eq, inArray, isNull, or } from 'drizzle-orm'
import { z } from 'zod'
import { confirmPassword } from '../account/sign-in'
import { returnDeposits } from '../bookings/deposits'
import { checkPaidOut } from '../finance/balances'
import { returnOrders } from '../mall/refunds'
import { recountMembers } from '../members/profile/list'
import { idsOf } from '../platform/database/rows'
import { calls } from '../platform/http/calls'
import { limit } from '../platform/http/limits'
import { endSessions } from '../platform/http/session'
import { password } from '../platform/input'
import { admin, store } from '../platform/schema'
import type { Steps } from '../platform/shop'
import { clearStores, holdBills } from './clear'

async function emptyStore(steps: Steps, sent: { password: string }): Promise<null> {
  await confirmPassword(steps, sent)
  const store = await steps.transact(async ({ store }) => store)
  // Meanwhile the bills of all stores wait.
  await limit(steps, `emptying ${store}`, 3, 10)
  return steps.transact(async shop => {
    await holdBills(shop, [shop.store])
    await returnDeposits(shop, [shop.store])
    await returnOrders(shop, [shop.store])
    await clearStores(shop, [shop.store])
    recountMembers(shop)
    return null
  })
}

/** Ends the account with its stores, whoever works in them, and all their data. */
async function closeAccount(steps: Steps, sent: { password: string }): Promise<null> {
  await confirmPassword(steps, sent)
  return steps.transact(async shop => {
    const {
      tx,
      admin: { store_id },
      now,
    } = shop
    const deleted_at = now()
    const closed = await tx
      .update(store)
      .set({ deleted_at, mobile: '', contacts: '', contacts_mobile: '', email: '' })
      .where(and(or(eq(store.id, store_id), eq(store.parent_id, store_id)), isNull(store.deleted_at)))
      .returning({ id: store.id, nickname: store.nickname })
    // It was tapped twice.
    if (!closed.length) return null
    const stores = idsOf(closed)
    await holdBills(shop, stores)
    await returnDeposits(shop, stores)
    await returnOrders(shop, stores)
    for (const { id, nickname } of closed) await checkPaidOut({ tx, store: id }, nickname)
    await clearStores(shop, stores)
    const people = await tx
      .update(admin)
      .set({ deleted_at, username: '', mobile: '', password_hash: '', last_line: '' })
      .where(inArray(admin.store_id, stores))
      .returning({ id: admin.id })
    for (const { id } of people) await endSessions(tx, id)
    return null
  })
}

export default calls<ClosingCalls>({
  '/store/empty': { writes: true, admin: true, done: '数据已清空', input: z.object({ password }), steps: emptyStore },
  '/logoff': { writes: true, admin: true, input: z.object({ password }), steps: closeAccount },
})
