// Cards that come with a sale, and go with its refund.
import { CardKind, GradeTerm } from '@velmora/contract/codes'
import type { Id } from '@velmora/contract/wire'
import { and, eq, gt, gte, isNull, max, ne, notInArray, sql } from 'drizzle-orm'
import { countCard, valueCard } from '../../built-in'
import type { SoldCard } from '../../cards/sold-card'
import { dateText } from '../../platform/dates'
import type { Shop } from '../../platform/shop'
import { sharedCard } from '../ledger'
import { users_card } from '../schema'

const units = ['days', 'months', 'years']

/** Single counts and stored value go to the member's one card for them, all else to a card of its own. Answers the card, and when it ends. */
export async function cardFor(shop: Shop, users_id: Id, sold: SoldCard, created_at: Date): Promise<{ id: Id; end_time: Date | null }> {
  const { type, duration, duration_type, duration_unit } = sold
  if (type === CardKind.count) return { id: await sharedCard(shop, users_id, countCard), end_time: null }
  if (type === CardKind.value) return { id: await sharedCard(shop, users_id, valueCard), end_time: null }
  const ends = type === CardKind.duration || (type === CardKind.equity && duration_type === GradeTerm.days)
  const begins = (type === CardKind.duration && (await endOfSame(shop, users_id, sold, created_at))) || created_at
  const length = `${duration} ${units[type === CardKind.equity ? 0 : duration_unit - 1]}`
  const [card] = await shop.tx
    .insert(users_card)
    .values({
      store_id: shop.store,
      users_id,
      card_id: sold.id,
      card_type: type,
      price: sold.price,
      level_id: sold.level_id,
      duration_type: ends ? GradeTerm.days : GradeTerm.forever,
      // At the end of its last day: on the day of the sale it has all its days.
      end_time: ends
        ? sql`date_trunc('day', ${begins.toISOString()}::timestamptz + ${length}::interval + interval '1 day - 1 microsecond')`
        : null,
      card: sold,
      created_at: begins,
    })
    .returning({ id: users_card.id, end_time: users_card.end_time })
  return card!
}

/** His cards of this name that last some time. */
const sameCard = (users_id: Id, name = '') =>
  and(
    eq(users_card.users_id, users_id),
    eq(users_card.card_type, CardKind.duration),
    sql`${users_card.card} ->> 'name' = ${name}`,
    isNull(users_card.deleted_at),
  )

/** Who renews early loses no day: the new card begins when the one that he holds ends. A day that was chosen for it stands. */
async function endOfSame({ tx, now }: Shop, users_id: Id, { name }: SoldCard, created_at: Date): Promise<Date | null> {
  if (dateText(created_at) !== dateText(now())) return null
  const [held] = await tx
    .select({ ends: max(users_card.end_time) })
    .from(users_card)
    .where(and(sameCard(users_id, name), gt(users_card.surplus_number, 0), gt(users_card.end_time, now())))
  return held!.ends
}

type Held = typeof users_card.$inferSelect

/** Cards that were to begin once this one ends. */
const waitingFor = ({ id, users_id, card, end_time }: Held) =>
  and(sameCard(users_id, card.name), ne(users_card.id, id), gte(users_card.created_at, end_time!))

/** A card that was paused or prolonged ends later than it did when it was `held`: those that wait for its end lose no day by it. */
export async function keepWaiting({ tx, now }: Shop, held: Held) {
  if (!held.suspend_time && held.end_time! <= now()) return
  const [card] = await tx.select().from(users_card).where(eq(users_card.id, held.id))
  // The rest of the day of a sale comes on top of a card's days.
  const begins = sql`date_trunc('day', created_at + interval '1 day - 1 microsecond')`
  const first = tx
    .select({ at: sql`min(${begins})` })
    .from(users_card)
    .where(waitingFor(held))
  const later = sql`greatest(${card!.end_time!.toISOString()}::timestamptz - (${first}), interval '0')`
  await tx
    .update(users_card)
    .set({ created_at: sql`${begins} + ${later}`, end_time: sql`end_time + ${later}` })
    .where(waitingFor(held))
}

/** Takes back the card of a refunded sale. Cards that gather several sales stay. */
export async function takeBackCard(shop: Shop, id: Id) {
  const notShared = notInArray(users_card.card_type, [CardKind.count, CardKind.value])
  const [gone] = await shop.tx
    .update(users_card)
    .set({ deleted_at: shop.now() })
    .where(and(eq(users_card.id, id), notShared))
    .returning()
  if (gone) await endWait(shop, gone)
}

/** The cards that wait for the end of one that is gone begin now. */
export async function endWait({ tx, now }: Shop, gone: Held) {
  if (gone.card_type !== CardKind.duration || gone.end_time! <= now()) return
  const wait = sql`(date_trunc('day', ${gone.end_time!.toISOString()}::timestamptz) - date_trunc('day', ${now().toISOString()}::timestamptz + interval '1 day'))`
  await tx
    .update(users_card)
    .set({ created_at: sql`created_at - ${wait}`, end_time: sql`created_at - ${wait} + age(end_time, created_at)` })
    .where(waitingFor(gone))
}
