// What customers paid when they booked. Since they came it is the store's, by a bill of its own, and comes off the one for what they have then.
import { BookingStatus } from '@velmora/contract/bookings/bookings'
import type { OpenDeposit } from '@velmora/contract/sales/payment'
import { day } from '@velmora/contract/time'
import type { Id, Money } from '@velmora/contract/wire'
import { and, asc, eq, gt, inArray, notExists, or, type SQL } from 'drizzle-orm'
import { bookings } from '../../bookings/schema'
import { users } from '../../members/schema'
import type { Tx } from '../../platform/database/database'
import { asMoney, Decimal } from '../../platform/money'
import { refuse, type Shop } from '../../platform/shop'
import { record_source, records } from '../schema'
import type { Bill, Pay } from '../types'
import { refuseOutdated } from './charge'
import { isSettled } from './write-record'

const source = 'deposit'

/** Who has come since yesterday, as guests sit until after midnight, and whose deposit no bill has taken off yet. */
const openDeposits = ({ tx, store, now }: Shop, condition?: SQL): Promise<OpenDeposit[]> =>
  tx
    .select({ id: records.id, people: bookings.people, money: records.real_collect })
    .from(bookings)
    .innerJoin(records, and(eq(records.id, bookings.record_id), eq(records.refund, 0)))
    .where(
      and(
        eq(bookings.store_id, store),
        eq(bookings.status, BookingStatus.arrived),
        gt(bookings.real_arrival_time, new Date(now().getTime() - day)),
        // Few come weeks after their time, and every bill asks.
        gt(bookings.end_at, new Date(now().getTime() - 30 * day)),
        notExists(
          tx
            .select({ id: record_source.record_id })
            .from(record_source)
            .where(and(eq(record_source.source, source), eq(record_source.source_id, records.id), eq(record_source.refund, 0))),
        ),
        condition,
      ),
    )
    .orderBy(asc(bookings.real_arrival_time))

/** Whoever became a member after he had booked is known by his number. */
export const depositsOf = (shop: Shop, member?: Id) => {
  const { mobile } = bookings
  const his = shop.tx
    .select({ mobile: users.mobile })
    .from(users)
    .where(eq(users.id, member ?? 0))
  return openDeposits(shop, member ? or(eq(bookings.users_id, member), inArray(mobile, his)) : undefined)
}

/** What comes off a bill of which so much is due, and by which deposits. Other phones may want the same, or give it back. */
export async function takeDeposits(shop: Shop, { deposits = [], pay }: Bill & Pay, due: Money) {
  if (!deposits.length) return { deposit: '0.00', rest: due, used: [] }
  const chosen = inArray(records.id, deposits)
  await shop.tx.select({ id: records.id }).from(records).where(chosen).orderBy(records.id).for('no key update')
  const open = await openDeposits(shop, chosen)
  if (open.length < deposits.length) refuseOutdated(shop, pay, '定金已抵扣其他账单或已退还，请核对')
  let rest = new Decimal(due)
  const used: Pay['sources'] = []
  for (const { id, money } of open) {
    // What is not needed stays for another bill.
    if (!rest.gt(0)) break
    rest = Decimal.max(0, rest.minus(money))
    used.push({ source, id })
  }
  return { deposit: asMoney(new Decimal(due).minus(rest)), rest: asMoney(rest), used }
}

/** Nobody has a deposit back while a bill is lower by it. */
export async function refuseTaken(tx: Tx, id: Id) {
  if (await isSettled(tx, source, id)) refuse('该定金已抵扣其他账单，请先退那张账单')
}
