// The only code that changes what members own and owe.
import { CardKind, CountLimit } from '@velmora/contract/codes'
import { day } from '@velmora/contract/time'
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, exists, isNull, or, sql } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { countCard, valueCard } from '../built-in'
import { addedRows, placeholder, prepared } from '../platform/database/prepared'
import { isVisible } from '../platform/database/visible'
import { wrongNumber } from '../platform/input'
import { Decimal, sum } from '../platform/money'
import { store as stores } from '../platform/schema'
import { notFound, refuse, type Books, type Shop } from '../platform/shop'
import {
  closeLot,
  countsLeft,
  isEndless,
  forReferrals,
  lostOf,
  openLot,
  refillLots,
  repaidEntry,
  repaidSince,
  replaceLot,
  returnToLots,
  takeFromLots,
  type Purse,
  type Taken,
} from './lots'
import { member_log, unlimited, users, users_card, users_card_product, type Field } from './schema'
import { setBalanceEnd } from './standing'

export interface Movement {
  users_id: Id
  field: Field
  /** Signed. A credit of `unlimited` counts takes the limit off. */
  value: Decimal.Value
  /** The member's card, for figures that cards keep. */
  card?: Id
  /** The item on it, unless its items share one count. */
  item?: Id
  /** What the customer paid for a credit. */
  paid?: Money
  expire_time?: Date
  type_name: string
  type?: number
  /** What it is about, where no item tells: a grade. */
  detail?: string
  record_id?: Id
  remark?: string
  /** The balance may fall below zero. */
  overdraw?: boolean
  /** Through whom a referrer got it. */
  from_id?: Id
  /** Only what he got that way may go. */
  paidOut?: boolean
  /** A credit that may make up for earlier debits of this name: what those took comes back as it was. */
  corrects?: boolean
  /** When it happened, unless now. */
  created_at?: Date
}

const tooLittle: Record<Field, string> = {
  money: '余额不足',
  use_money: '余额不足',
  money_reward: '奖励金不足',
  integral: '积分不足',
  arrears: '已超过欠款金额',
  number: '剩余次数不足',
  consume: wrongNumber,
  days: wrongNumber,
}
/** Fields of which a refund takes back only what is still there. */
const mayBeMissing = new Set<Field>(['money_reward', 'integral', 'arrears', 'consume'])
/** Of these, what was spent before it could be taken back counts as got until the bill that it paid is undone, too: it does not come back. */
const pointsAndRewards = new Set<Field>(['money_reward', 'integral'])

const above0 = (figure: Decimal) => Decimal.max(0, figure)

/** Changes one figure, together with its lots and its row in the log; answers the row's id. */
export async function moveMember(shop: Books, movement: Movement): Promise<Id> {
  const member = await lockMember(shop, movement.users_id)
  const purse: Purse = {
    users_id: movement.users_id,
    field: movement.field,
    users_card_id: movement.card ?? null,
    users_card_product_id: movement.card && movement.item ? await itemOnCard(shop, movement.card, movement.item) : null,
  }
  const before = await lockFigure(shop, member, purse)
  const value = new Decimal(movement.value)
  const after = reckon(movement.field, before, value)
  if ((movement.field === 'number' || movement.field === 'integral') && !value.isInteger()) refuse(wrongNumber)
  const mayOwe = movement.field === 'days' || (movement.field === 'money' && movement.overdraw)
  if (value.lt(0) && after.lt(0) && !mayOwe) refuse(tooLittle[movement.field])

  const lots = await takeFromLots(shop.tx, purse, value.neg(), movement.paidOut ? forReferrals : undefined)
  if (movement.paidOut && sum(lots.map(({ qty }) => qty)).lt(value.neg())) refuse('可提现奖励金不足')
  const id = await writeEntry(shop, purse, { ...movement, before, value, after, total: above0(value), lots })
  // A credit first covers what is overdrawn: that part is spent at once.
  const left = Decimal.min(value, above0(after))
  const more = movement.corrects && left.gt(0) ? await returnToLots(shop.tx, purse, left, movement.type_name) : left
  const qty = value.minus(left).plus(more)
  if (qty.gt(0)) await openLot(shop, purse, { ...movement, qty, left: more, member_log_id: id })
  // What he paid for can be spent, even if his balance had ended. A sale then says until when.
  const { valid_date } = member
  if (movement.field === 'money' && Number(movement.paid) > 0 && valid_date && valid_date <= shop.now())
    await setBalanceEnd(shop.tx, member.id, null)
  return id
}

/** Takes a change back. Points and rewards that are gone are not asked for; debts repaid since then become stored value, which it answers. */
export async function undoMovement(shop: Books, row: typeof member_log.$inferSelect, remark = '退单'): Promise<Decimal.Value> {
  const { users_id, field, users_card_id, users_card_product_id } = row
  const purse: Purse = { users_id, field, users_card_id, users_card_product_id }
  const before = await lockFigure(shop, await lockMember(shop, users_id), purse)
  const { type_name, type } = row
  const entry = { before, type_name, type, remark, refund: 1 }
  // Its lots may have changed since it was read: undoing an earlier row of the same bill can do that.
  const [marked] = await shop.tx.update(member_log).set({ refund: 1 }).where(eq(member_log.id, row.id)).returning()
  const taken = marked!.lots

  const spent = Number(row.value) < 0
  // Older debits of reward money do not say what they took.
  const value = spent && pointsAndRewards.has(field) && taken.length ? sum(taken.map(lot => lot.qty)) : new Decimal(row.value).neg()
  const after = reckon(field, before, value)
  if (spent) {
    const back = field === 'number' ? sum(taken.map(lot => lot.qty)) : Decimal.min(value, above0(after))
    const rest = await refillLots(shop.tx, purse, taken, back)
    const total = pointsAndRewards.has(field) ? value.plus(row.value) : new Decimal(0)
    const id = await writeEntry(shop, purse, { ...entry, value, after, total })
    if (rest.gt(0)) await openLot(shop, purse, { qty: rest, left: rest, member_log_id: id })
    if (field === 'arrears') await payFromRepaid(shop, row, value)
    return 0
  }
  if (isEndless(purse, value.neg())) {
    // Counts that were bought beside it remain.
    await closeLot(shop.tx, row.id)
    const left = await countsLeft(shop.tx, purse)
    await writeEntry(shop, purse, { ...entry, value: left.minus(before), after: left, total: new Decimal(0) })
    return 0
  }
  // What went unused is not taken again, from others.
  const lost = await lostOf(shop.tx, row.id)
  const missing = Decimal.max(lost, after.neg())
  if (missing.gt(lost) && !mayBeMissing.has(field)) refuse(`${tooLittle[field]}，无法收回“${type_name}”`)
  const takenBack = value.plus(missing)
  const closed = await closeLot(shop.tx, row.id)
  const lots = await takeFromLots(shop.tx, purse, takenBack.neg().minus(closed))
  if (pointsAndRewards.has(field) && closed.lt(row.value)) await replaceLot(shop.tx, purse, row.id, lots)
  await writeEntry(shop, purse, {
    ...entry,
    value: takenBack,
    after: after.plus(missing),
    total: pointsAndRewards.has(field) ? takenBack.minus(lost) : value,
    lots,
  })
  if (!missing.gt(0) || field !== 'arrears') return 0
  await moveMember(shop, { users_id, field: 'money', value: missing, paid: missing.toFixed(2), type_name: repaidEntry })
  return missing
}

/** A repayment whose bill was undone first has become stored value: what is left of that pays the debt that is back. */
async function payFromRepaid(shop: Books, { id, users_id }: typeof member_log.$inferSelect, debt: Decimal) {
  const purse: Purse = { users_id, field: 'money', users_card_id: null, users_card_product_id: null }
  const lots = await takeFromLots(shop.tx, purse, debt, repaidSince(id))
  if (!lots.length) return
  const value = sum(lots.map(({ qty }) => qty)).neg()
  const before = new Decimal((await lockMember(shop, users_id)).money)
  await writeEntry(shop, purse, { type_name: repaidEntry, before, value, after: before.plus(value), total: new Decimal(0), lots })
  await moveMember(shop, { users_id, field: 'arrears', value, type_name: repaidEntry })
}

/** A count without limit stays so, whatever is used. */
function reckon(field: Field, before: Decimal, value: Decimal): Decimal {
  if (field === 'number' && value.gte(unlimited)) return new Decimal(unlimited)
  if (field === 'number' && before.eq(unlimited) && value.gt(-unlimited)) return before
  return before.plus(value)
}

interface Change extends Pick<
  Movement,
  'type_name' | 'type' | 'detail' | 'record_id' | 'remark' | 'from_id' | 'expire_time' | 'created_at'
> {
  before: Decimal
  value: Decimal
  after: Decimal
  /** What it adds to all that the member ever got. */
  total: Decimal
  lots?: Taken[]
  refund?: number
}

async function writeEntry(shop: Books, purse: Purse, change: Change): Promise<Id> {
  await setFigure(shop, purse, change)
  const { before, value, after, created_at = shop.now() } = change
  const [row] = await addedRows(shop.tx, member_log, [
    {
      ...change,
      ...purse,
      store_id: shop.store,
      admin_id: shop.admin.id,
      before: before.toFixed(2),
      value: value.toFixed(2),
      after: after.toFixed(2),
      created_at,
    },
  ])
  return row!.id
}

const lockById = prepared(tx =>
  tx
    .select()
    .from(users)
    .where(eq(users.id, placeholder('id')))
    .for('no key update')
    .prepare('lock_member'),
)

export async function lockMember({ tx }: Pick<Books, 'tx'>, id: Id) {
  const [member] = await lockById(tx, { id })
  return member ?? refuse(notFound)
}

async function lockFigure({ tx, now }: Books, member: typeof users.$inferSelect, purse: Purse): Promise<Decimal> {
  const { field, users_card_id, users_card_product_id } = purse
  if (field === 'number' || field === 'use_money' || field === 'days') {
    const [card] = await tx
      .select()
      .from(users_card)
      .where(and(eq(users_card.id, users_card_id ?? 0), eq(users_card.users_id, member.id)))
      .for('no key update')
    if (!card) refuse(notFound)
    if (field === 'use_money') return new Decimal(card.use_money)
    if (field === 'days') return daysLeft(card, now())
    if (!users_card_product_id) return new Decimal(card.surplus_number)
    const [item] = await tx.select().from(users_card_product).where(eq(users_card_product.id, users_card_product_id))
    return new Decimal(item!.number)
  }
  return new Decimal(member[field])
}

/** A card that has ended has no days left, however long ago that was; a paused one loses none. */
export function daysLeft(
  { end_time, suspend_time }: Pick<typeof users_card.$inferSelect, 'end_time' | 'suspend_time'>,
  now: Date,
): Decimal {
  const clock = suspend_time ?? now
  return above0(new Decimal((end_time ?? clock).getTime() - clock.getTime()))
    .div(day)
    .toDecimalPlaces(2)
}

/** What has ended goes on from the end of today: cards are good for whole days. */
const endAfter = ({ now }: Books, days: Decimal) =>
  days.isZero()
    ? sql`end_time`
    : sql`greatest(end_time, date_trunc('day', coalesce(suspend_time, ${now().toISOString()}::timestamptz)) + interval '1 day')
        + ${days.toFixed(2)}::float8 * interval '1 day'`

/** Sets a figure that the member himself keeps, and adds to all of it that he ever got. */
const prepareSetFigure = (figure: PgColumn, all?: PgColumn) =>
  prepared(tx =>
    tx
      .update(users)
      .set({
        [figure.name]: sql`${placeholder('after')}`,
        ...(all && { [all.name]: sql`${all} + ${placeholder('total')}` }),
        ...(figure === users.consume && { dissipate_date: sql`greatest(${users.dissipate_date}, ${placeholder('came')}::timestamptz)` }),
      })
      .where(eq(users.id, placeholder('id')))
      .prepare(`set_${figure.name}`),
  )
const setMemberFigure = {
  money: prepareSetFigure(users.money, users.total),
  money_reward: prepareSetFigure(users.money_reward, users.total_reward),
  integral: prepareSetFigure(users.integral, users.total_integral),
  arrears: prepareSetFigure(users.arrears),
  consume: prepareSetFigure(users.consume),
}

async function setFigure(shop: Books, purse: Purse, { value, after, total, created_at }: Change) {
  const { tx } = shop
  const { users_id, field, users_card_id, users_card_product_id } = purse
  if (field === 'number' || field === 'use_money' || field === 'days') {
    if (users_card_product_id) {
      await tx
        .update(users_card_product)
        .set({ number: after.toNumber(), number_type: after.eq(unlimited) ? CountLimit.endless : CountLimit.counted })
        .where(eq(users_card_product.id, users_card_product_id))
    }
    const sum = sql<number>`(select least(sum(number), ${unlimited}) from ${users_card_product} where users_card_id = ${users_card_id})`
    await tx
      .update(users_card)
      .set({
        ...(field === 'use_money' && { use_money: after.toFixed(2) }),
        ...(field === 'number' && { surplus_number: users_card_product_id ? sum : after.toNumber() }),
        ...(field === 'days' && { end_time: endAfter(shop, value) }),
        // A credit brings back a card that was thrown away.
        ...(value.gt(0) && { deleted_at: null }),
      })
      .where(eq(users_card.id, users_card_id!))
    return
  }
  await setMemberFigure[field](tx, {
    id: users_id,
    after: after.toString(),
    total: total.toString(),
    came: value.lt(0) ? null : (created_at ?? shop.now()),
  })
  // The phone offers a balance only to those who hold a card for it.
  if (field === 'money' && value.gt(0)) await sharedCard(shop, users_id, valueCard)
}

/** How the log names what comes on top of a card, and what is written off when a box set ends. */
export const giftEntry = '赠送'
export const usedUpEntry = '已用尽'
export const depositEntry = '定金转入余额'

/** Takes off what is left on a card. */
export async function emptyCard(shop: Shop, id: Id, entry: Pick<Movement, 'type_name' | 'type' | 'record_id' | 'remark' | 'created_at'>) {
  const [card] = await shop.tx.select().from(users_card).where(eq(users_card.id, id))
  const items = await shop.tx.select().from(users_card_product).where(eq(users_card_product.users_card_id, id))
  const { users_id, card_type, surplus_number, use_money } = card ?? refuse(notFound)
  const take = { ...entry, users_id, card: id }
  for (const { product_id, number } of items)
    if (number > 0 && card_type !== CardKind.choice) await moveMember(shop, { ...take, field: 'number', item: product_id, value: -number })
  if (card_type === CardKind.choice && surplus_number > 0) await moveMember(shop, { ...take, field: 'number', value: -surplus_number })
  if (Number(use_money) > 0) await moveMember(shop, { ...take, field: 'use_money', value: `-${use_money}` })
}

const lockServed = prepared(tx =>
  tx
    .select()
    .from(users)
    .where(
      and(
        eq(users.id, placeholder('id')),
        isNull(users.deleted_at),
        isVisible({ tx, store: placeholder('store') }, 'users', users.store_id),
        // It may have been closed while this bill waited.
        sql`exists (select from ${stores} where ${stores.id} = ${placeholder('store')} and ${stores.deleted_at} is null)`,
      ),
    )
    .for('no key update')
    .prepare('serve_member'),
)

/** A member whom this store may serve, locked until the call is done. */
export async function serveMember({ tx, store }: Shop, id: Id) {
  const [member] = await lockServed(tx, { id, store })
  return member ?? refuse(notFound)
}

/** Who pays for what was ordered earlier. Whom this store may not serve any more, deleted or no longer shared, does so as anybody. */
export async function buyerOf(shop: Shop, users_id: Id | null): Promise<Id | undefined> {
  if (!users_id) return
  const served = and(eq(users.id, users_id), isNull(users.deleted_at), isVisible(shop, 'users', users.store_id))
  return (await shop.tx.$count(users, served)) ? users_id : undefined
}

/** What this store and those that share with it wrote, and all that concerns a member whom it serves: the writer may share no more. */
export const isOpenTo = (shop: Shop, { store_id, users_id }: { store_id: PgColumn; users_id: PgColumn }) =>
  or(
    isVisible(shop, 'users', store_id),
    exists(
      shop.tx
        .select({ id: users.id })
        .from(users)
        .where(and(eq(users.id, users_id), isVisible(shop, 'users', users.store_id))),
    ),
  )

/** Refuses a balance whose time is over. */
export function checkBalance({ now }: Shop, { valid_date }: Pick<typeof users.$inferSelect, 'valid_date'>) {
  if (valid_date && valid_date <= now()) refuse('卡项已过期')
}

/** A member's cards may want his password. It was typed for this bill, however that is paid in the end. */
export async function checkConsent(
  shop: Shop,
  { id, password_open }: Pick<typeof users.$inferSelect, 'id' | 'password_open'>,
  pays: boolean,
) {
  if (password_open === 2 && !(await shop.passed(id)) && pays) refuse('请先验证扣卡密码', { reason: 'password' })
}

/** The card on which a member's single counts, or his stored value, stand. */
export async function sharedCard(shop: Books, users_id: Id, card_id: typeof countCard | typeof valueCard): Promise<Id> {
  const [card] = await shop.tx
    .insert(users_card)
    .values({ store_id: shop.store, users_id, card_id, card_type: card_id, created_at: shop.now() })
    .onConflictDoUpdate({
      target: [users_card.users_id, users_card.card_type],
      targetWhere: sql`card_type in (1, 2)`,
      set: { deleted_at: null },
    })
    .returning({ id: users_card.id })
  return card!.id
}

/** The item on a card, put there if it is not. */
export async function itemOnCard(shop: Books, users_card_id: Id, product_id: Id): Promise<Id> {
  const { tx, store } = shop
  await tx.insert(users_card_product).values({ store_id: store, users_card_id, product_id }).onConflictDoNothing()
  const [item] = await tx
    .select({ id: users_card_product.id })
    .from(users_card_product)
    .where(and(eq(users_card_product.users_card_id, users_card_id), eq(users_card_product.product_id, product_id)))
  return item!.id
}
