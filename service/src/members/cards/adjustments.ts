// Changes by hand of what a member owns. Each goes through the ledger, which the adjustment records show.
import { CardKind, CountLimit, GradeTerm } from '@velmora/contract/codes'
import type { AdjustmentCalls } from '@velmora/contract/members/adjustments'
import type { Id, Money } from '@velmora/contract/wire'
import { eq, sql } from 'drizzle-orm'
import { z } from 'zod'
import { readTime, timeText } from '../../platform/dates'
import { calls } from '../../platform/http/calls'
import { code, count, filled, id, maybe, money, moment, optionalId, text, units } from '../../platform/input'
import { Decimal } from '../../platform/money'
import { needRight, refuse, type Shop } from '../../platform/shop'
import { daysLeft, moveMember, type Movement } from '../ledger'
import { findLevel, readMember } from '../profile/record'
import { users, users_card, users_card_product } from '../schema'
import { gradesOf, setGrades } from '../standing'
import { findCard, lockCard } from './cards'
import { keepWaiting } from './new-card'

export const byHand = '手动调整'
/** What the ledger calls it where it is about reward money. */
export const rewardByHand = '调节返利金'

interface Change {
  add?: Money | number
  reduce?: Money | number
  remark?: string
}

/** What is added counts as gained, even where as much is taken. */
async function adjust(shop: Shop, { add = 0, reduce = 0, remark }: Change, movement: Omit<Movement, 'value'>) {
  for (const value of [new Decimal(add), new Decimal(reduce).neg()]) {
    // Points that come back would end when they once should have.
    if (!value.isZero()) await moveMember(shop, { ...movement, value, remark, corrects: movement.field !== 'integral' })
  }
}

async function adjustBalance(
  shop: Shop,
  sent: Change & { users_id: Id; field: 'money' | 'money_reward'; valid_date?: string | null },
): Promise<null> {
  const { users_id, field, valid_date } = sent
  needRight(shop, field === 'money' ? 'changeMoneyRemaining' : 'changeBounty')
  const before = await readMember(shop, users_id)
  await adjust(shop, sent, { users_id, field, type_name: field === 'money' ? byHand : rewardByHand })
  if (field === 'money' && valid_date !== undefined && (valid_date ?? '') !== timeText(before.valid_date)) {
    const movement = { type_name: '调整有效期', detail: valid_date ?? '永久', remark: sent.remark }
    await moveMember(shop, { ...movement, users_id, field, value: 0 })
    await shop.tx
      .update(users)
      .set({ valid_date: readTime(valid_date) })
      .where(eq(users.id, users_id))
  }
  return null
}

async function adjustPoints(shop: Shop, sent: Change & { user_id: Id }): Promise<null> {
  await readMember(shop, sent.user_id)
  await adjust(shop, sent, { users_id: sent.user_id, field: 'integral', type_name: byHand })
  return null
}

/** The money on a card that has a discount of its own. */
async function adjustCardMoney(shop: Shop, sent: Change & { users_id: Id; users_card_id: Id }): Promise<null> {
  const { id, users_id } = await lockCard(shop, sent.users_card_id, [CardKind.discount])
  await adjust(shop, sent, { users_id, card: id, field: 'use_money', type_name: byHand })
  return null
}

/** A card's item, and the card. */
async function lockItem(shop: Shop, id: Id) {
  const read = async () => (await shop.tx.select().from(users_card_product).where(eq(users_card_product.id, id)))[0]
  const card = await lockCard(shop, (await read())?.users_card_id ?? 0, [CardKind.count, CardKind.duration, CardKind.boxSet])
  return { ...(await read())!, card }
}

async function adjustItem(shop: Shop, { id, number, remark }: { id: Id; number: number; remark?: string }): Promise<null> {
  const { card, product_id, number_type, number: left } = await lockItem(shop, id)
  if (number_type === CountLimit.endless) refuse('暂不支持无限次修改')
  if (number === left) return null
  const movement = { users_id: card.users_id, card: card.id, item: product_id, remark, corrects: true }
  await moveMember(shop, { ...movement, field: 'number', value: number - left, type_name: '调节用户项目次数' })
  return null
}

async function removeItem(shop: Shop, { id }: { id: Id }): Promise<null> {
  const { number } = await lockItem(shop, id)
  if (number > 0) refuse('该项目还有剩余次数')
  await shop.tx.update(users_card_product).set({ hidden: 1 }).where(eq(users_card_product.id, id))
  return null
}

async function adjustCount(shop: Shop, { id, number, remark }: { id: Id; number: number; remark?: string }): Promise<null> {
  const { users_id, surplus_number } = await lockCard(shop, id, [CardKind.choice])
  const movement = { users_id, card: id, remark, corrects: true }
  if (number !== surplus_number) await moveMember(shop, { ...movement, field: 'number', value: number - surplus_number, type_name: byHand })
  return null
}

async function adjustDays(shop: Shop, { id, days, remark }: { id: Id; days: number; remark?: string }): Promise<null> {
  const card = await lockCard(shop, id, [CardKind.duration])
  await moveMember(shop, { users_id: card.users_id, card: id, field: 'days', value: days, type_name: '调整时长', remark })
  await keepWaiting(shop, card)
  return null
}

/** Stops the days of a card, or lets them run again: it ends so many days later. One that has not begun has none to lose. */
async function pause(shop: Shop, { id }: { id: Id }): Promise<null> {
  const now = shop.now()
  const card = await lockCard(shop, id, [CardKind.duration])
  const { users_id, end_time, suspend_time } = card
  if (!suspend_time && end_time && end_time <= now) refuse('该会员会员卡已到期')
  const stood = sql`greatest(date_trunc('day', ${now.toISOString()}::timestamptz) - date_trunc('day', greatest(suspend_time, created_at)), interval '0')`
  await moveMember(shop, { users_id, card: id, field: 'days', value: 0, type_name: suspend_time ? '开始计时' : '暂停计时' })
  await shop.tx
    .update(users_card)
    .set(
      suspend_time
        ? { suspend_time: null, created_at: sql`created_at + ${stood}`, end_time: sql`end_time + ${stood}` }
        : { suspend_time: now },
    )
    .where(eq(users_card.id, id))
  await keepWaiting(shop, card)
  return null
}

interface Grade {
  id: Id
  level_id?: Id | null
  duration_type: GradeTerm
  /** Left from now on; not sent: as before. */
  days?: number
}

/** The grade that a card gives, and how long. The member follows, unless his grade comes from elsewhere. */
async function adjustGrade(shop: Shop, { id, level_id, duration_type, days }: Grade): Promise<null> {
  const { tx, now } = shop
  const card = await lockCard(shop, id, [CardKind.equity])
  const movement = { users_id: card.users_id, card: id, field: 'days' as const }
  if (duration_type === GradeTerm.days && card.duration_type === GradeTerm.forever && !days) refuse('请输入剩余时效')

  if (level_id && level_id !== card.level_id) {
    const { name } = await findLevel(shop, level_id)
    await moveMember(shop, { ...movement, value: 0, type: 35, type_name: '调整等级', detail: name })
    await tx.update(users_card).set({ level_id }).where(eq(users_card.id, id))
  }
  if (duration_type === GradeTerm.forever && card.duration_type === GradeTerm.days) {
    await moveMember(shop, { ...movement, value: 0, type: 36, type_name: '改为永久' })
    await tx.update(users_card).set({ duration_type, end_time: null }).where(eq(users_card.id, id))
  }
  const left = daysLeft(card, now())
  const addedDays = days === undefined && card.duration_type === GradeTerm.days ? 0 : (days ?? 0) - left.floor().toNumber()
  if (duration_type === GradeTerm.days && (card.duration_type === GradeTerm.forever || addedDays !== 0)) {
    await moveMember(shop, { ...movement, value: addedDays, type: 34, type_name: '调整时长' })
    await tx.update(users_card).set({ duration_type }).where(eq(users_card.id, id))
  }
  const after = await findCard(shop, id)
  const given = { level_id: after.level_id!, until: after.end_time?.toJSON() ?? null }
  const grades = await gradesOf(tx, card.users_id)
  await setGrades(
    tx,
    card.users_id,
    grades.map(grade => (grade.card === id ? { ...grade, ...given } : grade)),
  )
  return null
}

const remark = text(2000).optional()
const change = { add: money.optional(), reduce: money.optional(), remark }
const counted = z.object({ id, number: filled(units, '请输入剩余次数'), remark })
const days = z.coerce.number('请输入正确的数值').int('请输入正确的天数').min(-36_500).max(36_500)
/** What most of them need, and say. */
const byCard = { writes: true, right: 'changeMoneyRemaining', done: '调整成功' } as const

export default calls<AdjustmentCalls>({
  '/users/adjust': {
    writes: true,
    anybody: 'what was sent says which right it takes',
    done: '调整成功',
    input: z.object({ ...change, users_id: id, field: z.enum(['money', 'money_reward']), valid_date: moment.optional() }),
    run: adjustBalance,
  },
  '/users/adjustZkMoney': { ...byCard, input: z.object({ ...change, users_id: id, users_card_id: id }), run: adjustCardMoney },
  '/users/product/adjust': { ...byCard, input: counted, run: adjustItem },
  '/users/product/del': { writes: true, anybody: 'takes off only what is used up', input: z.object({ id }), run: removeItem },
  '/users/card/adjust/number': { ...byCard, input: counted, run: adjustCount },
  '/users/card/adjust/duration': { ...byCard, input: z.object({ id, days, remark }), run: adjustDays },
  '/users/card/suspend': {
    writes: true,
    anybody: 'the card is worth nothing while its days stand still',
    input: z.object({ id }),
    run: pause,
  },
  '/users/card/adjust/level': {
    ...byCard,
    input: z.object({ id, level_id: optionalId.optional(), duration_type: code(GradeTerm), days: maybe(days.min(0)) }),
    run: adjustGrade,
  },
  '/users/integral/modify': {
    writes: true,
    right: 'changePoints',
    done: '调整成功',
    input: z.object({ user_id: id, add: count.optional(), reduce: count.optional(), remark }),
    run: adjustPoints,
  },
})
