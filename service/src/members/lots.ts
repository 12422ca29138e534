// Each credit of counts, stored value, points or reward money is a lot: what expires first is spent first, and what it cost stays known.
import type { Id, Money } from '@velmora/contract/wire'
import { and, asc, desc, eq, gt, isNull, lt, ne, notInArray, sql, type SQL } from 'drizzle-orm'
import type { Tx } from '../platform/database/database'
import { addRows } from '../platform/database/prepared'
import { Decimal, sum } from '../platform/money'
import type { Books } from '../platform/shop'
import { lots, member_log, unlimited, type Field } from './schema'

/** The figure that lots belong to: a member's, a card's or that of one item on a card. */
export interface Purse {
  users_id: Id
  field: Field
  users_card_id: Id | null
  users_card_product_id: Id | null
}

export type Taken = { id: Id; qty: string }

const hasLots = new Set<Field>(['money', 'use_money', 'money_reward', 'integral', 'number'])

const inPurse = ({ users_id, field, users_card_id, users_card_product_id }: Purse): SQL =>
  and(
    eq(lots.users_id, users_id),
    eq(lots.field, field),
    users_card_id ? eq(lots.users_card_id, users_card_id) : isNull(lots.users_card_id),
    users_card_product_id ? eq(lots.users_card_product_id, users_card_product_id) : isNull(lots.users_card_product_id),
  )!

export const isEndless = ({ field }: Purse, qty: Decimal) => field === 'number' && qty.gte(unlimited)

export async function openLot(
  shop: Books,
  { users_id, field, users_card_id, users_card_product_id }: Purse,
  lot: { qty: Decimal; left: Decimal; paid?: Money; expire_time?: Date; member_log_id: Id; created_at?: Date },
) {
  if (!hasLots.has(field)) return
  await addRows(shop.tx, lots, [
    {
      store_id: shop.store,
      users_id,
      field,
      users_card_id,
      users_card_product_id,
      member_log_id: lot.member_log_id,
      qty: lot.qty.toFixed(2),
      left: lot.left.toFixed(2),
      unit_paid: new Decimal(lot.paid ?? 0).div(lot.qty).toFixed(12),
      expire_time: lot.expire_time,
      created_at: lot.created_at ?? shop.now(),
    },
  ])
}

/** The reward money that a member got for those whom he brought: nothing else is paid out. */
export const forReferrals = sql`exists (
  select from ${member_log} as credit where credit.id = ${lots.member_log_id} and credit.from_id is not null)`

/** How the log names what was repaid of a bill that is undone: it becomes stored value. */
export const repaidEntry = '退还已还欠款'

/** The stored value that came of repaid debts after this repayment. */
export const repaidSince = (repayment: Id) => sql`exists (
  select from ${member_log} as credit
  where credit.id = ${lots.member_log_id} and credit.id > ${repayment} and credit.type_name = ${repaidEntry})`

export async function takeFromLots(tx: Tx, purse: Purse, qty: Decimal, condition = sql`true`): Promise<Taken[]> {
  if (!hasLots.has(purse.field) || !qty.gt(0)) return []
  // What ends a count without limit ends all others with it.
  const wanted = sql`${(isEndless(purse, qty) ? new Decimal(Infinity) : qty).toFixed(2)}::numeric`
  const { rows } = await tx.execute<{ id: Id; qty: string }>(sql`
    update ${lots} set "left" = lots."left" - payer.qty
    from (
      select id, least("left", ${wanted} - before) as qty
      from (select id, "left", sum("left") over (order by expire_time, id) - "left" as before from ${lots} where ${inPurse(purse)} and "left" > 0 and ${condition}) as open
      where before < ${wanted}
    ) as payer
    where lots.id = payer.id returning lots.id, payer.qty`)
  return rows
}

/** The counts that are left, without limit while a lot has none. */
export async function countsLeft(tx: Tx, purse: Purse): Promise<Decimal> {
  const left = sql<string>`case when bool_or(${lots.qty} >= ${unlimited}) then ${unlimited} else coalesce(sum(${lots.left}), 0) end`
  const [row] = await tx
    .select({ left })
    .from(lots)
    .where(and(inPurse(purse), gt(lots.left, '0')))
  return new Decimal(row!.left)
}

/** What the customer once paid for the counts that a bill used: all bills together come to what the card cost, to the cent. */
export async function paidForCounts(tx: Tx, record_id: Id): Promise<Decimal> {
  const { rows } = await tx.execute<{ paid: string }>(sql`
    select coalesce(sum(round(unit_paid * (qty - "left"), 2) - round(unit_paid * (qty - "left" - used), 2)), 0) as paid
    from ${lots} join (
      select (taken ->> 'id')::bigint as id, sum((taken ->> 'qty')::numeric) as used
      from ${member_log} as log, jsonb_array_elements(log.lots) as taken
      where log.record_id = ${record_id} and log.field = 'number' group by 1
    ) as bill using (id)`)
  return new Decimal(rows[0]!.paid)
}

/** How much of a lot was taken by the changes that fit this condition. */
const takenFrom = (changes: SQL) => sql`(
  select coalesce(sum((taken ->> 'qty')::numeric), 0)
  from ${member_log} as change, jsonb_array_elements(change.lots) as taken
  where change.users_id = ${lots.users_id} and change.field = ${lots.field} and (taken ->> 'id')::bigint = ${lots.id} and ${changes})`

/** Whether other bills have spent what this one credited. Corrections by hand are no such use, and points and rewards do not count. */
export async function isUsed(tx: Tx, record_id: Id): Promise<boolean> {
  const byHand = takenFrom(sql`change.record_id is null`)
  const used = await tx
    .select({ id: lots.id })
    .from(lots)
    .innerJoin(member_log, eq(member_log.id, lots.member_log_id))
    .where(
      and(
        eq(member_log.record_id, record_id),
        notInArray(lots.field, ['integral', 'money_reward']),
        sql`${lots.qty} - ${lots.left} > ${byHand}`,
      ),
    )
    .limit(1)
  return used.length > 0
}

/** The bills that have spent what this one credited. */
export async function billsThatSpent(tx: Tx, record_id: Id): Promise<Id[]> {
  const { rows } = await tx.execute<{ id: Id }>(sql`
    select distinct change.record_id as id
    from ${member_log} as credit
    join ${lots} as lot on lot.member_log_id = credit.id
    join ${member_log} as change on change.users_id = credit.users_id and change.field = credit.field and change.refund = 0
    where credit.record_id = ${record_id} and change.record_id <> ${record_id}
      and exists (select from jsonb_array_elements(change.lots) as taken where (taken ->> 'id')::bigint = lot.id)`)
  return rows.map(row => row.id)
}

/** How the log names what goes unused: points that have expired, and all that is on a card when it is thrown away. */
export const expiredEntry = '积分过期'
export const voidedEntry = '卡项作废'

/** What of a lot went unused. */
export const unused = sql<string>`${takenFrom(sql`change.type_name in (${expiredEntry}, ${voidedEntry})`)}`

export async function lostOf(tx: Tx, member_log_id: Id): Promise<Decimal> {
  const [lot] = await tx.select({ gone: unused }).from(lots).where(eq(lots.member_log_id, member_log_id))
  return new Decimal(lot?.gone ?? 0)
}

/** Puts a debit back where it came from, then wherever there is room, unless `elsewhere` is false; answers what found none. */
export async function refillLots(tx: Tx, purse: Purse, taken: Taken[], qty: Decimal, elsewhere = true): Promise<Decimal> {
  if (!hasLots.has(purse.field) || !qty.gt(0)) return new Decimal(0)
  const open = await tx
    .select()
    .from(lots)
    .where(and(inPurse(purse), lt(lots.left, lots.qty)))
    .orderBy(asc(lots.expire_time), asc(lots.id))
  const room = new Map(open.map(lot => [lot.id, new Decimal(lot.qty).minus(lot.left)]))
  let rest = qty
  const fill = async (id: Id, most: Decimal) => {
    const space = room.get(id) ?? new Decimal(0)
    const back = Decimal.min(rest, most, space)
    if (!back.gt(0)) return
    await tx
      .update(lots)
      .set({ left: sql`${lots.left} + ${back.toFixed(2)}` })
      .where(eq(lots.id, id))
    room.set(id, space.minus(back))
    rest = rest.minus(back)
  }
  for (const lot of taken) await fill(lot.id, new Decimal(lot.qty))
  if (elsewhere) for (const id of room.keys()) await fill(id, rest)
  return rest
}

/** What entries of a member's log took from which lots. */
const takenBy = (tx: Tx, { users_id, field }: Pick<Purse, 'users_id' | 'field'>, condition: SQL | undefined) =>
  tx
    .select({ id: member_log.id, taken: member_log.lots })
    .from(member_log)
    .where(and(eq(member_log.users_id, users_id), eq(member_log.field, field), condition))

/** Puts back what debits of this name took without a bill, the last first: it was paid for. Answers what is more than that. */
export async function returnToLots(tx: Tx, purse: Purse, qty: Decimal, type_name: string): Promise<Decimal> {
  const byHand = and(
    sql`${member_log.users_card_id} is not distinct from ${purse.users_card_id}`,
    sql`${member_log.users_card_product_id} is not distinct from ${purse.users_card_product_id}`,
    eq(member_log.type_name, type_name),
    isNull(member_log.record_id),
    lt(member_log.value, '0'),
  )
  const debits = await takenBy(tx, purse, byHand).orderBy(desc(member_log.id))
  let rest = qty
  for (const { id, taken } of debits) {
    const still: Taken[] = []
    for (const lot of taken) {
      const wanted = Decimal.min(rest, lot.qty)
      const back = wanted.minus(await refillLots(tx, purse, [lot], wanted, false))
      rest = rest.minus(back)
      still.push({ id: lot.id, qty: new Decimal(lot.qty).minus(back).toFixed(2) })
    }
    await tx.update(member_log).set({ lots: still }).where(eq(member_log.id, id))
    if (!rest.gt(0)) break
  }
  return rest
}

/** Ends the lot of a credit that is undone; answers what was left in it. */
export async function closeLot(tx: Tx, member_log_id: Id): Promise<Decimal> {
  const [lot] = await tx.select().from(lots).where(eq(lots.member_log_id, member_log_id))
  if (lot) await tx.update(lots).set({ qty: '0', left: '0' }).where(eq(lots.id, lot.id))
  return new Decimal(lot?.left ?? 0)
}

/** Debits that had spent a credit which is now undone count as paid from `instead`. Where that does not suffice, their refund brings back less. */
export async function replaceLot(tx: Tx, purse: Purse, member_log_id: Id, instead: Taken[]) {
  const [undone] = await tx.select({ id: lots.id }).from(lots).where(eq(lots.member_log_id, member_log_id))
  if (!undone) return
  const isUndone = ({ id }: Taken) => Number(id) === undone.id
  const tookFromIt = sql`exists (select from jsonb_array_elements(${member_log.lots}) as taken where (taken ->> 'id')::bigint = ${undone.id})`
  const standing = and(eq(member_log.refund, 0), ne(member_log.type_name, expiredEntry), tookFromIt)
  const debits = await takenBy(tx, purse, standing).orderBy(member_log.id)
  const others = instead.map(({ id, qty }) => ({ id, left: new Decimal(qty) }))
  for (const { id, taken } of debits) {
    let open = sum(taken.filter(isUndone).map(({ qty }) => qty))
    const takenNow = taken.map(one => (isUndone(one) ? { ...one, qty: '0.00' } : one))
    for (const other of others) {
      const qty = Decimal.min(open, other.left)
      if (qty.gt(0)) takenNow.push({ id: other.id, qty: qty.toFixed(2) })
      open = open.minus(qty)
      other.left = other.left.minus(qty)
    }
    await tx.update(member_log).set({ lots: takenNow }).where(eq(member_log.id, id))
  }
}
