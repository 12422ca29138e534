// What customers pay in advance when they book for themselves. Until the provider confirms it, their time is only held.
import { BookingStatus } from '@velmora/contract/bookings/bookings'
import { PaymentMethodId } from '@velmora/contract/codes'
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, gt, gte, inArray, or } from 'drizzle-orm'
import { push } from '../account/push'
import { bookOnline, OnlineStatus, releaseOnline } from '../finance/online-ledger'
import { returnOnline } from '../finance/online-returns'
import { buyerOf } from '../members/ledger'
import { inSavepoint } from '../platform/database/database'
import { dateText, readTime, timeText } from '../platform/dates'
import { follower } from '../platform/followers'
import { customerPayment } from '../platform/outside/in-app'
import { refuse, type Shop } from '../platform/shop'
import { amountLine, nothingChosen } from '../sales/checkouts/input'
import { records } from '../sales/schema'
import { returnPaid, undoBill } from '../sales/settle/refund'
import { settle } from '../sales/settle/settle'
import { bookings, unpaid } from './schema'

type Booking = Pick<typeof bookings.$inferSelect, 'id' | 'users_id' | 'people' | 'status' | 'deposit' | 'record_id'>

export const payDeposit = customerPayment('booking', async (shop, id, payee) => {
  const paid = await shop.tx
    .update(bookings)
    .set({ status: BookingStatus.waiting })
    .where(and(eq(bookings.id, id), eq(bookings.status, unpaid)))
    .returning()
  // It took too long: somebody else may have that time by now.
  if (!paid.length) refuse('预约已失效')
  await bookOnline(shop, { source: 'booking', source_id: id, value: paid[0]!.deposit, payee, status: OnlineStatus.open })
  await pushBooking(shop, id)
})

/** At the counter the customer may have had it back already, with its bill. */
async function heldDeposit({ tx }: Shop, { deposit, record_id }: Booking): Promise<Money> {
  const [bill] = record_id ? await tx.select({ refund: records.refund }).from(records).where(eq(records.id, record_id)) : []
  return bill?.refund ? '0.00' : deposit
}

/**
 * The deposit is the store's once the customer has come, or his time has passed without him. It is a bill of its own, beside the one for what he
 * has then. Of a missed booking it stays, when he comes later. Answers what is to be taken off his bill.
 */
export async function earnDeposit(shop: Shop, booking: Booking): Promise<Money> {
  const { id, users_id, people, status, deposit, record_id } = booking
  if (!Number(deposit) || record_id) return heldDeposit(shop, booking)
  await releaseOnline(shop, 'booking', id)
  const record = await settle(shop, {
    ...nothingChosen,
    from: 'prepaid',
    // A member's deposit is part of what he consumes, unless he never came.
    users_id: status === BookingStatus.arrived ? await buyerOf(shop, users_id) : undefined,
    use_balance: false,
    created_at: shop.now(),
    due: deposit,
    lines: [{ ...amountLine(deposit), typed: true }],
    pay: [{ id: PaymentMethodId.wechat, money: deposit }],
    sources: [{ source: 'booking', id }],
    // Whoever takes it back later has to know whose it was.
    info: { remark: `预约定金：${people}` },
  })
  await shop.tx.update(bookings).set({ record_id: record.id }).where(eq(bookings.id, id))
  return deposit
}

/** Answers what the customer gets back. */
export async function returnDeposit(shop: Shop, booking: Booking): Promise<Money> {
  const { id, record_id } = booking
  const held = await heldDeposit(shop, booking)
  if (!Number(held)) return held
  await returnOnline(shop, 'booking', id)
  if (record_id) await undoBill(shop, record_id)
  return held
}

/** Its bill is taken back at the counter. */
export const returnBilled = follower({
  name: 'deposits',
  find: ({ tx }, { id }) => tx.select({ id: bookings.id }).from(bookings).where(eq(bookings.record_id, id)),
  async run(shop, bill, found: { id: Id }[]) {
    for (const { id } of found) await returnPaid(shop, bill.id, 'booking', id)
  },
})

/** How many customers are still to come. Whoever has paid a deposit may be late. */
export const awaited = ({ tx, store, now }: Pick<Shop, 'tx' | 'store' | 'now'>) =>
  tx.$count(
    bookings,
    and(
      eq(bookings.store_id, store),
      eq(bookings.status, BookingStatus.waiting),
      or(gt(bookings.end_at, now()), gt(bookings.deposit, '0')),
    ),
  )

/** Whoever cannot come any more since the stores are emptied has his money back. Who did not come on his day has lost it. */
export async function returnDeposits(shop: Shop, stores: Id[]) {
  const { waiting, missed } = BookingStatus
  // Waits for those who are just paying. Later payments go back by themselves.
  await shop.tx.delete(bookings).where(and(inArray(bookings.store_id, stores), eq(bookings.status, unpaid)))
  const open = await shop.tx
    .select()
    .from(bookings)
    .where(
      and(
        inArray(bookings.store_id, stores),
        inArray(bookings.status, [waiting, missed]),
        gt(bookings.deposit, '0'),
        gte(bookings.start_at, readTime(dateText(shop.now()))!),
      ),
    )
  for (const booking of open) {
    const giveBack = (shop: Shop) => returnDeposit({ ...shop, store: booking.store_id }, booking)
    // What he has missed is the store's by now: once that has withdrawn it, it keeps nobody from closing.
    await (booking.status === missed ? inSavepoint(shop, `deposit ${booking.id}`, giveBack) : giveBack(shop))
  }
}

/** Tells the shop that somebody will come. */
export async function pushBooking(shop: Pick<Shop, 'tx' | 'store' | 'after' | 'outside'>, id: Id) {
  const [booking] = await shop.tx.select().from(bookings).where(eq(bookings.id, id))
  const { people, start_at } = booking!
  await push(shop, { event: 'subscribe', data: { id } }, `${people}预约了${timeText(start_at).slice(5, 16)}到店`)
}
