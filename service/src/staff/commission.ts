// What those who served a bill earn, by the rules of their jobs, by what the customer paid for his cards, and by their month so far.
import { CardKind, CommissionScope, CountLimit, LadderKind } from '@velmora/contract/codes'
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, gt, gte, inArray, isNull, lt, sql } from 'drizzle-orm'
import { alias } from 'drizzle-orm/pg-core'
import { product } from '../items/schema'
import { lots, users_card, users_card_product } from '../members/schema'
import { placeholder, prepared } from '../platform/database/prepared'
import { isVisible, settingsStore } from '../platform/database/visible'
import { dateText } from '../platform/dates'
import { cents, Decimal, sum } from '../platform/money'
import { notFound, refuse, type Shop } from '../platform/shop'
import { records } from '../sales/schema'
import { earnings, type Rule, type Staff } from './earnings'
import { monthPeriod } from './month'
import { commission, commission_rule, commission_rule_job, job, ladder, staff } from './schema'
import { commissionSettings } from './settings'
import { scenesOf, workKinds, type WorkKind } from './work'

/** Something that staff are rewarded for. */
export interface Work {
  kind: WorkKind
  /** The item, or the card type. */
  id?: Id
  /** Of one unit: at the list price, and before coupons. */
  list: Money
  price: Money
  number: string
  /** The member's card that pays. */
  card?: Id
  staffs: Staff[]
}

/** Whoever is named twice for one work has done it once. */
const once = (staffs: Staff[]) => [...new Map(staffs.map(person => [person.staff_id, person])).values()]

/**
 * Answers the staff of each work, everybody once, with `money` and `achievement`. To be asked before cards are charged: what is left on them counts.
 * `booked`: when they earn it, which nobody can who has been deleted.
 */
export async function reckonCommissions(shop: Shop, work: Work[], booked?: Date): Promise<Staff[][]> {
  const people = work.flatMap(one => one.staffs.map(({ staff_id }) => staff_id))
  if (!people.length) return work.map(() => [])
  const settings = await commissionSettings(shop)
  const jobs = await jobsOf(shop, people, !!booked)
  const rules = await findRewards(shop, work)
  const stage = await stagesOf(shop, people, booked ?? shop.now())
  const cards = await cardsThatPay(shop, work)
  // A service of a box set has no other worth.
  const byPaid = [...cards.values()].filter(card => settings.royalty_method_cck || card.card_type === CardKind.boxSet)
  const paid = byPaid.length ? await pricesPaid(shop, byPaid) : () => undefined

  return work.map(one => {
    const card = cards.get(one.card ?? 0)
    const isCount = card && card.card_type !== CardKind.value && card.card_type !== CardKind.discount
    const byList = settings.royalty_method === 1 || (isCount && card.card_type !== CardKind.choice)
    const { scope, cash } = workKinds[one.kind]
    const found = rules.get(`${scope} ${one.id ?? 0}`)
    const rule = scope === null ? boxRule(card) : found
    return earnings(
      {
        base: (card && byPaid.includes(card) && paid(one, card)) || new Decimal(byList ? one.list : one.price),
        cost: found?.cost ?? '0',
        number: one.number,
        cash: cash && one.card === undefined,
        staffs: once(one.staffs).map(person => ({
          ...person,
          job_id: jobs.get(person.staff_id)!.find(id => rule?.jobs.has(id)) ?? null,
          stage: stage(person.staff_id, one.kind),
        })),
      },
      rule,
      settings,
    )
  })
}

const held = alias(job, 'held')

const findStaff = prepared(tx => {
  const shop = { tx, store: placeholder('store') }
  // Once a store stops or begins to share positions, its rules name others than its staff hold, of the same name.
  const namesakes = tx
    .select({ id: job.id })
    .from(job)
    .innerJoin(held, eq(held.name, job.name))
    .where(and(eq(held.id, staff.job_id), isNull(job.deleted_at), isVisible(shop, 'commission', job.store_id)))
    .orderBy(job.id)
  return tx
    .select({
      id: staff.id,
      jobs: sql<Id[]>`array(${namesakes})`.mapWith((ids: Id[]) => ids.map(Number)),
      job_id: staff.job_id,
      name: staff.name,
      deleted_at: staff.deleted_at,
    })
    .from(staff)
    .where(and(sql`${staff.id} = any(${placeholder('ids')})`, isVisible(shop, 'commission', staff.store_id)))
    .prepare('commission_staff')
})

/** The positions by whose rules each is paid: his own first. */
async function jobsOf({ tx, store }: Shop, ids: Id[], booked: boolean) {
  const found = await findStaff(tx, { store, ids })
  if (found.length < new Set(ids).size) refuse(notFound)
  const gone = found.filter(({ deleted_at }) => booked && deleted_at)
  if (gone.length) refuse(`员工${gone.map(({ name }) => name).join('、')}已删除，请重新选择`)
  return new Map(found.map(({ id, job_id, jobs }) => [id, job_id === null ? [] : [job_id, ...jobs]]))
}

const findRules = prepared(tx => {
  const { id, store_id, type_data, target_id } = commission_rule
  return tx
    .select({ rule: commission_rule, job: commission_rule_job, cost: product.cost })
    .from(commission_rule)
    .innerJoin(commission_rule_job, eq(commission_rule_job.rule_id, id))
    .leftJoin(product, and(eq(product.id, target_id), inArray(type_data, [CommissionScope.goods, CommissionScope.service])))
    .where(
      and(
        sql`(${type_data}, ${target_id}) in (select * from unnest(${placeholder('types')}::int[], ${placeholder('ids')}::bigint[]))`,
        isVisible({ tx, store: placeholder('store') }, 'commission', store_id),
      ),
    )
    .orderBy(sql`${store_id} <> ${placeholder('store')}`, id)
    .prepare('commission_rules')
})

/** The rules for goods, services, cards and amounts; of two for the same thing, this store's own holds. */
async function findRewards({ tx, store }: Shop, work: Work[]) {
  const wanted = work.filter(({ kind }) => workKinds[kind].scope !== null)
  const rows = await findRules(tx, { store, types: wanted.map(({ kind }) => workKinds[kind].scope), ids: wanted.map(({ id = 0 }) => id) })
  const rules = new Map<string, Rule & { id: Id; cost: Money | null }>()
  for (const { rule, job, cost } of rows) {
    const key = `${rule.type_data} ${rule.target_id}`
    if (!rules.has(key)) rules.set(key, { ...rule, cost, jobs: new Map() })
    if (rules.get(key)!.id === rule.id) rules.get(key)!.jobs.set(job.job_id, job)
  }
  return rules
}

type HeldCard = typeof users_card.$inferSelect

async function cardsThatPay({ tx }: Shop, work: Work[]): Promise<Map<Id, HeldCard>> {
  const ids = work.flatMap(({ card }) => card ?? [])
  const cards = ids.length ? await tx.select().from(users_card).where(inArray(users_card.id, ids)) : []
  return new Map(cards.map(card => [card.id, card]))
}

/** A box set brings amounts of its own for each job. */
function boxRule(card: HeldCard | undefined): Rule {
  const { compute_mode = 1, job_set = [] } = card?.card ?? {}
  return { compute_mode, deduct_data: 0, cost_ratio: null, jobs: new Map(job_set.map(job => [job.job_id, job])) }
}

/** What the customer once paid for what a card gives now. Each work uses up what the one before left. */
async function pricesPaid({ tx }: Shop, cards: HeldCard[]) {
  const rows = await tx
    .select({ lot: lots, item: users_card_product })
    .from(lots)
    .leftJoin(users_card_product, eq(users_card_product.id, lots.users_card_product_id))
    .where(
      and(
        gt(lots.left, '0'),
        inArray(
          lots.users_id,
          cards.map(card => card.users_id),
        ),
        inArray(lots.field, ['money', 'use_money', 'number']),
      ),
    )
    .orderBy(lots.expire_time, lots.id)
  const open = rows.map(({ lot, item }) => ({ ...lot, item, left: new Decimal(lot.left) }))
  // In whole cents: all uses together come to what was paid. What a card cost beyond its balance was paid for the grade that it gives.
  const paidUpTo = ({ qty, left, unit_paid, field }: (typeof open)[number]) =>
    cents(new Decimal(qty).minus(left).times(field === 'number' ? unit_paid : Decimal.min(unit_paid, 1)))

  return ({ id, price, number }: Work, card: HeldCard): Decimal | undefined => {
    const stored = card.card_type === CardKind.value || card.card_type === CardKind.discount
    const purse = open.filter(lot =>
      card.card_type === CardKind.value
        ? lot.field === 'money' && lot.users_id === card.users_id
        : lot.users_card_id === card.id && (stored || card.card_type === CardKind.choice || lot.item?.product_id === id),
    )
    if (!Number(number) || purse.some(lot => lot.item?.number_type === CountLimit.endless)) return
    let rest = new Decimal(number).times(stored ? price : 1)
    let paid = new Decimal(0)
    for (const lot of purse) {
      const used = Decimal.min(rest, lot.left)
      const before = paidUpTo(lot)
      lot.left = lot.left.minus(used)
      rest = rest.minus(used)
      paid = paid.plus(paidUpTo(lot).minus(before))
    }
    // What stored value does not cover is paid in full.
    return paid.plus(stored ? rest : rest.times(price)).div(number)
  }
}

const findLadder = prepared(tx =>
  tx
    .select()
    .from(ladder)
    .where(eq(ladder.store_id, settingsStore({ tx, store: placeholder('store') }, 'commission')))
    .prepare('commission_ladder'),
)

/** What a month's achievement so far adds to a commission, in percent. */
async function stagesOf({ tx, store }: Shop, people: Id[], date: Date) {
  const stages = await findLadder(tx, { store })
  const { from, to } = monthPeriod(dateText(date))
  const achieved = stages.length
    ? await tx
        .select({ staff_id: commission.staff_id, scene: commission.scene, sum: sql<string>`sum(${commission.achievement})` })
        .from(commission)
        .innerJoin(records, eq(records.id, commission.record_id))
        .where(
          and(inArray(commission.staff_id, people), gte(commission.created_at, from), lt(commission.created_at, to), eq(records.refund, 0)),
        )
        .groupBy(commission.staff_id, commission.scene)
    : []

  return (staff_id: Id, kind: WorkKind): Money => {
    const { scope, achievement } = workKinds[kind]
    if (scope === null) return '0'
    const stage = stages.find(({ ladder_type, type, start, end }) => {
      if (type !== (ladder_type === 1 ? LadderKind.all : achievement)) return false
      const counted = achieved.filter(row => row.staff_id === staff_id && scenesOf(type).includes(row.scene))
      const reached = sum(counted.map(row => row.sum))
      return reached.gte(start) && reached.lt(end)
    })
    return stage?.radio ?? '0'
  }
}
