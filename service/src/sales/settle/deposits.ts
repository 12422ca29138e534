// What customers paid when they booked. Since they came it is the store's, by a bill of its own, and comes off the one for what they have then.
import { BookingStatus } from '@velmora/contract/bookings/bookings'
import type { OpenDeposit } from '@velmora/contract/sales/payment'
import { day } from '@velmora/contract/time'
import type { Id, Money } from '@velmora/contract/wire'
import { and, asc, desc, eq, gt, inArray, isNotNull, isNull, lt, ne, or, sql } from 'drizzle-orm'
import { bookings } from '../../bookings/schema'
import { users } from '../../members/schema'
import type { Tx } from '../../platform/database/database'
import { placeholder, prepared } from '../../platform/database/prepared'
import { idsOf } from '../../platform/database/rows'
import { sumOf } from '../../platform/database/sums'
import { asMoney, Decimal, sum } from '../../platform/money'
import { refuse, type Shop } from '../../platform/shop'
import { record_source, records } from '../schema'
import type { Bill, Pay } from '../types'
import { refuseOutdated } from './charge'
import { isSettled } from './write-record'

const source = 'deposit'

/** Whoever became a member after he had booked is known by his number. */
const ofMember = (tx: Tx) => {
  const member = placeholder('member')
  const his = tx
    .select({ mobile: users.mobile })
    .from(users)
    .where(and(eq(users.id, member), ne(users.mobile, '')))
  return or(isNull(sql`${member}::bigint`), eq(bookings.users_id, member), inArray(bookings.mobile, his))
}

/** Every bill of a member asks. */
const findOpen = prepared(tx => {
  const taken = tx
    .select({ refund: record_source.refund })
    .from(record_source)
    .where(and(eq(record_source.source, source), eq(record_source.source_id, records.id)))
  return tx
    .select({ id: records.id, booking_id: bookings.id, people: bookings.people, money: records.real_collect })
    .from(bookings)
    .innerJoin(records, and(eq(records.id, bookings.record_id), eq(records.refund, 0)))
    .where(
      and(
        eq(bookings.store_id, placeholder('store')),
        isNotNull(bookings.record_id),
        eq(bookings.status, BookingStatus.arrived),
        // Guests fetch what they left days later; a member has his own bills for it.
        or(gt(bookings.real_arrival_time, placeholder('since')), isNull(records.users_id)),
        gt(bookings.end_at, placeholder('lately')),
        sql`0 <> all(${taken})`,
        // Older ones, which name nobody, were taken off by hand.
        ne(records.remark, '预约定金'),
        ofMember(tx),
      ),
    )
    .orderBy(desc(bookings.real_arrival_time))
    .prepare('open_deposits')
})

/** Of bookings of these days whose customer has not come, as far as anybody has said. */
const findAwaited = prepared(tx =>
  tx
    .select({ booking_id: bookings.id, people: bookings.people, money: bookings.deposit })
    .from(bookings)
    .leftJoin(records, eq(records.id, bookings.record_id))
    .where(
      and(
        eq(bookings.store_id, placeholder('store')),
        inArray(bookings.status, [BookingStatus.waiting, BookingStatus.missed]),
        gt(bookings.deposit, '0'),
        or(isNull(records.id), eq(records.refund, 0)),
        gt(bookings.end_at, placeholder('since')),
        lt(bookings.start_at, placeholder('soon')),
        ofMember(tx),
      ),
    )
    .orderBy(asc(bookings.start_at))
    .prepare('awaited_deposits'),
)

/** Who pays before somebody has said that he came would pay his deposit twice: in the morning of his party, or on the day after. */
export function awaitedDeposits({ tx, store, now }: Shop, member?: Id) {
  const midnight = (hours: number) => new Date(new Date(now()).setHours(hours, 0, 0, 0))
  return findAwaited(tx, { store, member: member ?? null, since: midnight(-24), soon: midnight(24) })
}

/**
 * Those of a member, whose car or clothes may be paid months after he came; or, for a bill without one, of guests who came within three months, and
 * of members who came since yesterday. No bill has taken them off yet.
 */
export function depositsOf({ tx, store, now }: Shop, member?: Id): Promise<OpenDeposit[]> {
  const before = (days: number) => new Date(now().getTime() - days * day)
  return findOpen(tx, { store, member: member ?? null, since: before(member ? 365 : 1), lately: before(member ? 365 : 90) })
}

/**
 * What comes off a bill of which so much is due, and by which deposits. Other phones may want the same, or give it back. What a member's bill does
 * not need he has on his balance: all of them, where his cards pay and the phone names none.
 */
export async function takeDeposits(shop: Shop, { deposits, pay }: Bill & Pay, due: Money, member?: Id) {
  const asked = deposits ? deposits.length : member
  const find = async () => (await depositsOf(shop, member)).filter(({ id }) => !deposits || deposits.includes(id))
  const { id, users_id } = records
  const seen = idsOf(asked ? await find() : [])
  const bills = seen.length
    ? await shop.tx.select({ id, users_id }).from(records).where(inArray(id, seen)).orderBy(id).for('no key update')
    : []
  const open = seen.length ? await find() : []
  if (deposits && open.length < deposits.length) refuseOutdated(shop, pay, '定金已抵扣其他账单或已退还，请核对')
  const taken: OpenDeposit[] = []
  let rest = new Decimal(due)
  for (const one of open) {
    // A guest has no balance for what is left of it.
    if (!member && rest.lt(one.money)) refuseOutdated(shop, pay, '定金多于账单，请先退还定金')
    if (deposits) rest = Decimal.max(0, rest.minus(one.money))
    taken.push(one)
  }
  const deposit = new Decimal(due).minus(rest)
  const moneyOf = (deposits: OpenDeposit[]) => sum(deposits.map(({ money }) => money))
  return {
    deposit: asMoney(deposit),
    rest: asMoney(rest),
    toBalance: asMoney(member ? moneyOf(taken).minus(deposit) : 0),
    /** What has been a member's consumption since he came. Who came too late, or was no member, consumes it now. */
    consumed: moneyOf(taken.filter(({ id }) => bills.some(bill => bill.id === id && bill.users_id))),
    sources: taken.map(({ id }) => ({ source, id })),
  }
}

/** Nobody has a deposit back while a bill is lower by it. */
export async function refuseTaken(tx: Tx, id: Id) {
  if (await isSettled(tx, source, id)) refuse('该定金已抵扣其他账单，请先退那张账单')
}

/** What a bill had taken of them. */
export async function depositTaken(tx: Tx, record_id: Id): Promise<Money> {
  const [taken] = await tx
    .select({ money: sumOf(records.real_collect) })
    .from(record_source)
    .innerJoin(records, eq(records.id, record_source.source_id))
    .where(and(eq(record_source.record_id, record_id), eq(record_source.source, source)))
  return taken!.money
}
