// What sales leave on the member himself: his grade, until when his balance is good, and when he was here. Whoever still has something here.
import { CardKind } from '@velmora/contract/codes'
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, exists, gt, isNull, lt, lte, ne, not, or, sql, type Placeholder, type SQL } from 'drizzle-orm'
import type { Tx } from '../platform/database/database'
import { refuse, type Shop } from '../platform/shop'
import { deposit, levels, member_log, unlimited, users, users_card } from './schema'

export async function setLastVisit(tx: Tx, users_id: Id, dissipate_date: SQL) {
  await tx.update(users).set({ dissipate_date }).where(eq(users.id, users_id))
}

/** A card was sold to him, or its sale was taken back. */
export async function countCardSale(tx: Tx, users_id: Id, by: 1 | -1) {
  await tx
    .update(users)
    .set({ users_card_number: sql`greatest(${users.users_card_number} + ${by}::int, 0)` })
    .where(eq(users.id, users_id))
}

/** A grade, and whence he has it: from a bill, from a card, or for what he has consumed. One given by hand names nothing. */
export interface Grade {
  level_id: Id
  until: string | null
  record?: Id
  card?: Id
  reached?: Money
}

/** One that is over is none. */
export const gradeLasts = (now: Date | Placeholder) => or(isNull(users.level_finishtime), gt(users.level_finishtime, now))

/** How many earlier grades are kept: more than anybody takes back. */
const mostGrades = 20

/** His grades, the one that holds last. One that was given by hand since then has replaced all of them. */
export async function gradesOf(tx: Tx, users_id: Id): Promise<Grade[]> {
  const { grades, level_id, level_finishtime } = users
  const [found] = await tx.select({ grades, level_id, level_finishtime }).from(users).where(eq(users.id, users_id))
  const member = found!
  if ((member.grades.at(-1)?.level_id ?? null) === member.level_id) return member.grades
  return member.level_id ? [{ level_id: member.level_id, until: member.level_finishtime?.toJSON() ?? null }] : []
}

export async function setGrades(tx: Tx, users_id: Id, grades: Grade[]) {
  const { level_id = null, until = null } = grades.at(-1) ?? {}
  await tx
    .update(users)
    .set({ grades: grades.slice(-mostGrades), level_id, level_finishtime: until ? new Date(until) : null })
    .where(eq(users.id, users_id))
}

/** A grade that a card gives was paid for: it is cleared first, and never lost by choosing another. */
export async function keepPaidGrades({ tx, now }: Shop, chosen: SQL | undefined, next: Id) {
  const paid = sql`${users.grades} -> -1 ->> 'card' is not null`
  const kept = await tx
    .select({ text: sql<string>`${users.name} || '的“' || ${levels.name} || '”'` })
    .from(users)
    .innerJoin(levels, eq(levels.id, users.level_id))
    .where(and(chosen, ne(levels.id, next), paid, gradeLasts(now())))
  if (kept.length) refuse(`${kept.map(({ text }) => text).join('、')}是办卡所得，请先在会员详情中清除`)
}

/** Until when stored value is good, with a sale of it and before. */
export interface BalanceEnd {
  given: string | null
  before: string | null
  /** There was some already. */
  joins?: boolean
}

/** A sale never shortens what is there already: the later end holds. */
export const endOf = ({ given, before, joins }: BalanceEnd) => (joins ? given && before && (given > before ? given : before) : given)

export async function setBalanceEnd(tx: Tx, users_id: Id, end: string | null) {
  const valid_date = end ? new Date(end) : null
  await tx.update(users).set({ valid_date }).where(eq(users.id, users_id))
}

/** While its days do not run a card does not end. */
export const lasts = ({ now }: Pick<Shop, 'now'>) =>
  sql`(${users_card.end_time} is null or ${users_card.end_time} > coalesce(${users_card.suspend_time}, ${now().toISOString()}::timestamptz))`

/** Whether counts or money that this bill had spent belong to a card that has ended since. */
export async function hasEndedSince(shop: Pick<Shop, 'tx' | 'now'>, record_id: Id): Promise<boolean> {
  const { field, value } = member_log
  const counts = and(eq(field, 'number'), isNull(users_card.deleted_at), lt(users_card.surplus_number, unlimited), not(lasts(shop)))
  const [ended] = await shop.tx
    .select({ id: member_log.id })
    .from(member_log)
    .innerJoin(users, eq(users.id, member_log.users_id))
    .leftJoin(users_card, eq(users_card.id, member_log.users_card_id))
    .where(and(eq(member_log.record_id, record_id), lt(value, '0'), or(counts, and(eq(field, 'money'), lte(users.valid_date, shop.now())))))
    .limit(1)
  return !!ended
}

/** How many members of a store still have money, cards or goods of theirs there. */
export function ownersIn(shop: Pick<Shop, 'tx' | 'store' | 'now'>): Promise<number> {
  const { tx, store, now } = shop
  const of = (table: typeof users_card | typeof deposit, ...conditions: (SQL | undefined)[]) =>
    exists(
      tx
        .select({ one: sql`1` })
        .from(table)
        .where(and(eq(table.users_id, users.id), ...conditions)),
    )
  const { surplus_number, use_money, card_type, deleted_at } = users_card
  return tx.$count(
    users,
    and(
      eq(users.store_id, store),
      isNull(users.deleted_at),
      or(
        and(gt(users.money, '0'), or(isNull(users.valid_date), gt(users.valid_date, now()))),
        gt(users.money_reward, '0'),
        of(users_card, isNull(deleted_at), lasts(shop), or(gt(surplus_number, 0), gt(use_money, '0'), eq(card_type, CardKind.equity))),
        of(deposit, gt(deposit.number, '0')),
      ),
    ),
  )
}
