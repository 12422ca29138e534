// What customers pay in advance when they book for themselves. Until the provider confirms it, their time is only held.
import { BookingStatus } from '@velmora/contract/bookings/bookings'
import type { Id } from '@velmora/contract/wire'
import { and, eq, gt, gte, inArray } from 'drizzle-orm'
import { push } from '../account/push'
import { bookOnline, voidOnline } from '../finance/online-ledger'
import { dateText, readTime, timeText } from '../platform/dates'
import { customerPayment, returnPayment } from '../platform/outside/in-app'
import { refuse, type Shop } from '../platform/shop'
import { bookings, unpaid } from './schema'

export const payDeposit = customerPayment('booking', async (shop, id, payee) => {
  const paid = await shop.tx
    .update(bookings)
    .set({ status: BookingStatus.waiting })
    .where(and(eq(bookings.id, id), eq(bookings.status, unpaid)))
    .returning()
  // It took too long: somebody else may have that time by now.
  if (!paid.length) refuse('预约已失效')
  await bookOnline(shop, { source: 'booking', source_id: id, value: paid[0]!.deposit, payee })
  await announce(shop, id)
})

export async function returnDeposit(shop: Shop, id: Id) {
  await returnPayment(shop, 'booking', id)
  await voidOnline(shop, 'booking', id)
}

/** Whoever cannot come any more since the stores are emptied has his money back. Who did not come on his day has lost it. */
export async function returnDeposits(shop: Shop, stores: Id[]) {
  const { waiting, missed } = BookingStatus
  const open = await shop.tx
    .select({ id: bookings.id })
    .from(bookings)
    .where(
      and(
        inArray(bookings.store_id, stores),
        inArray(bookings.status, [waiting, missed]),
        gt(bookings.deposit, '0'),
        gte(bookings.start_at, readTime(dateText(shop.now()))!),
      ),
    )
  for (const { id } of open) await returnDeposit(shop, id)
}

/** Tells the shop that somebody will come. */
export async function announce(shop: Pick<Shop, 'tx' | 'store' | 'after' | 'outside'>, id: Id) {
  const [booking] = await shop.tx.select().from(bookings).where(eq(bookings.id, id))
  const { people, start_at } = booking!
  await push(shop, { event: 'subscribe', data: { id } }, `${people}预约了${timeText(start_at).slice(5, 16)}到店`)
}
