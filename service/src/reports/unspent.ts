// What members hold and have not consumed yet: stored value, and counts on cards that have not ended.
import { CardKind, CountLimit } from '@velmora/contract/codes'
import { timesOf } from '@velmora/contract/items/products'
import type { UnspentCalls } from '@velmora/contract/reports/unspent'
import type { Id, Money, PageQuery } from '@velmora/contract/wire'
import { and, asc, desc, eq, gt, isNull, min, ne, or, sql } from 'drizzle-orm'
import { unionAll } from 'drizzle-orm/pg-core'
import { z } from 'zod'
import { card_types } from '../cards/schema'
import { product, shownName } from '../items/schema'
import { shownMobile } from '../members/profile/record'
import { users, users_card, users_card_product } from '../members/schema'
import { lasts } from '../members/standing'
import { sumOf } from '../platform/database/sums'
import { answersFor } from '../platform/database/visible'
import { calls } from '../platform/http/calls'
import { id, page } from '../platform/input'
import type { Shop } from '../platform/shop'

type Caller = Pick<Shop, 'tx' | 'store' | 'now'>

const member = (shop: Caller) => and(answersFor(shop, users.store_id), isNull(users.deleted_at))
const { avatar, name, mobile } = users

const moment = ({ now }: Shop) => sql`${now().toISOString()}::timestamptz`

/** A balance whose time is over pays nothing any more. What was overdrawn stays so. */
const spendable = (shop: Shop) =>
  sql<Money>`case when ${users.valid_date} <= ${moment(shop)} then least(${users.money}, 0) else ${users.money} end`

const ownDiscount = (shop: Caller) => and(eq(users_card.card_type, CardKind.discount), isNull(users_card.deleted_at), lasts(shop))

/** Stored value of each member: his balance, and what is left on cards with a discount of their own. */
const balances = (shop: Shop) =>
  shop.tx
    .select({ id: users.id, money: spendable(shop).as('spendable'), total_zk: sumOf(users_card.use_money).as('total_zk') })
    .from(users)
    .leftJoin(users_card, and(eq(users_card.users_id, users.id), ownDiscount(shop)))
    .where(member(shop))
    .groupBy(users.id)
    .as('balances')

async function balanceTotal(shop: Shop) {
  const balance = balances(shop)
  const [[all], zk] = await Promise.all([
    shop.tx
      .select({
        count: sql<number>`count(*) filter (where ${balance.money} <> 0 or ${balance.total_zk} > 0)`,
        total_money: sumOf(balance.money),
        total_zk_money: sumOf(balance.total_zk),
      })
      .from(balance),
    shop.tx
      .select({ name: card_types.name, total_zk: sumOf(users_card.use_money) })
      .from(users_card)
      .innerJoin(users, eq(users.id, users_card.users_id))
      .innerJoin(card_types, eq(card_types.id, users_card.card_id))
      .where(and(member(shop), ownDiscount(shop), gt(users_card.use_money, '0')))
      .groupBy(card_types.id)
      .orderBy(card_types.id),
  ])
  return { ...all!, zk }
}

/** The largest first. */
async function balanceList(shop: Shop, { page = 1, limit = 30 }: PageQuery) {
  const balance = balances(shop)
  const rows = await shop.tx
    .select({
      id: users.id,
      avatar,
      name,
      mobile,
      money: balance.money,
      total_zk: balance.total_zk,
      total: sql<number>`count(*) over ()`,
    })
    .from(balance)
    .innerJoin(users, eq(users.id, balance.id))
    .where(or(ne(balance.money, '0'), gt(balance.total_zk, '0')))
    .orderBy(desc(sql`${balance.money} + ${balance.total_zk}`), users.id)
    .limit(limit)
    .offset((page - 1) * limit)
  return asList(shop, rows)
}

function asList<Row extends { mobile: string; total: number }>(shop: Shop, rows: Row[]) {
  return { data: rows.map(({ total: _, ...row }) => ({ ...row, mobile: shownMobile(shop, row.mobile) })), total: rows[0]?.total ?? 0 }
}

/** One row for each item of which something is left; items that share one count are one. */
function counts(shop: Caller) {
  const { users_id, card_id, card_type, surplus_number } = users_card
  const { product_id, number, number_type } = users_card_product
  const lastingCards = and(member(shop), isNull(users_card.deleted_at), lasts(shop))
  const holder = { users_id, card_id, card_type }
  return unionAll(
    shop.tx
      .select({ ...holder, product_id, number, number_type })
      .from(users)
      .innerJoin(users_card, eq(users_id, users.id))
      .innerJoin(users_card_product, eq(users_card_product.users_card_id, users_card.id))
      .where(and(lastingCards, ne(card_type, CardKind.choice), gt(number, 0))),
    shop.tx
      .select({
        ...holder,
        product_id: sql<Id>`null::bigint`,
        number: surplus_number,
        number_type: sql<CountLimit>`${CountLimit.counted}::int`,
      })
      .from(users)
      .innerJoin(users_card, eq(users_id, users.id))
      .where(and(lastingCards, eq(card_type, CardKind.choice), gt(surplus_number, 0))),
  ).as('counts')
}

const isCounted = ({ number_type }: ReturnType<typeof counts>) => eq(number_type, CountLimit.counted)

/** All that members have not consumed. */
export async function unspent(shop: Shop): Promise<{ total_money: Money; total_num: number }> {
  const unspentCounts = counts(shop)
  const stored = unionAll(
    shop.tx
      .select({ left: spendable(shop).as('left') })
      .from(users)
      .where(and(member(shop), ne(users.money, '0'))),
    shop.tx
      .select({ left: users_card.use_money })
      .from(users_card)
      .innerJoin(users, eq(users.id, users_card.users_id))
      .where(and(member(shop), ownDiscount(shop))),
  ).as('stored')
  const [[value], [number]] = await Promise.all([
    shop.tx.select({ total_money: sumOf(stored.left) }).from(stored),
    shop.tx
      .select({ total_num: sql<number>`coalesce(sum(${unspentCounts.number}) filter (where ${isCounted(unspentCounts)}), 0)` })
      .from(unspentCounts),
  ])
  return { ...value!, ...number! }
}

async function countTotal(shop: Shop) {
  const unspentCounts = counts(shop)
  const limited = isCounted(unspentCounts)
  const [{ total_num }, [members], cards] = await Promise.all([
    unspent(shop),
    shop.tx.select({ count: sql<number>`count(distinct ${unspentCounts.users_id})` }).from(unspentCounts),
    shop.tx
      .select({
        name: card_types.name,
        card_type: unspentCounts.card_type,
        times: sql<number>`coalesce(sum(${unspentCounts.number}) filter (where ${limited}), 0)`,
        endless: sql<number>`count(distinct ${unspentCounts.users_id}) filter (where not ${limited})`,
      })
      .from(unspentCounts)
      .innerJoin(card_types, eq(card_types.id, unspentCounts.card_id))
      .groupBy(card_types.name, unspentCounts.card_type)
      .orderBy(min(card_types.id)),
  ])
  const endless = cards.filter(card => card.endless)
  const asLeft = ({ name, endless: num }: (typeof cards)[number]) => ({ name, num })
  return {
    ...members!,
    total_num,
    card1: cards.filter(card => card.times).map(({ name, times: num }) => ({ name, num })),
    card2: endless.filter(card => card.card_type !== CardKind.boxSet).map(asLeft),
    card3: endless.filter(card => card.card_type === CardKind.boxSet).map(asLeft),
  }
}

/** Who has the most counts left comes first. */
async function countList(shop: Shop, { page = 1, limit = 20 }: PageQuery) {
  const unspentCounts = counts(shop)
  const num = sql<number>`coalesce(sum(${unspentCounts.number}) filter (where ${isCounted(unspentCounts)}), 0)`
  const rows = await shop.tx
    .select({ id: users.id, avatar, name, mobile, cc: sql<number>`count(*)`, num, total: sql<number>`count(*) over ()` })
    .from(unspentCounts)
    .innerJoin(users, eq(users.id, unspentCounts.users_id))
    .groupBy(users.id)
    .orderBy(desc(num), users.id)
    .limit(limit)
    .offset((page - 1) * limit)
  return asList(shop, rows)
}

/** By name, of one member or of all. */
function namedCounts(shop: Caller, whose?: Id) {
  const unspentCounts = counts(shop)
  const { users_id, number, number_type, card_type } = unspentCounts
  return shop.tx
    .select({ users_id, name: sql<string>`coalesce(${shownName()}, ${card_types.name})`, number, number_type, card_type })
    .from(unspentCounts)
    .innerJoin(card_types, eq(card_types.id, unspentCounts.card_id))
    .leftJoin(product, eq(product.id, unspentCounts.product_id))
    .where(whose === undefined ? undefined : eq(users_id, whose))
    .orderBy(asc(card_type), card_types.id, unspentCounts.product_id)
}

const countsOfMember = async (shop: Shop, { users_id }: { users_id: Id }) =>
  (await namedCounts(shop, users_id)).map(({ users_id: _, ...row }) => row)

/** What each member's cards still give beside his balance, in words. */
export async function leftOnCards(shop: Caller): Promise<Map<Id, string[]>> {
  const stored = await shop.tx
    .select({ users_id: users_card.users_id, name: card_types.name, left: users_card.use_money })
    .from(users_card)
    .innerJoin(users, eq(users.id, users_card.users_id))
    .innerJoin(card_types, eq(card_types.id, users_card.card_id))
    .where(and(member(shop), ownDiscount(shop), gt(users_card.use_money, '0')))
    .orderBy(users_card.id)
  const members = new Map<Id, string[]>()
  const add = (id: Id, words: string) => members.set(id, [...(members.get(id) ?? []), words])
  for (const { users_id, name, left } of stored) add(users_id, `${name}${left}元`)
  for (const { users_id, name, number, number_type } of await namedCounts(shop))
    add(users_id, number_type === CountLimit.counted ? timesOf(name, number) : `无限${name}`)
  return members
}

export default calls<UnspentCalls>({
  '/users/balanceTotal': { right: 'shopCount', input: z.object({}), run: balanceTotal },
  '/users/balanceList': { right: 'shopCount', input: z.object(page), run: balanceList },
  '/users/frequencyTotal': { right: 'shopCount', input: z.object({}), run: countTotal },
  '/users/frequencyList': { right: 'shopCount', input: z.object(page), run: countList },
  '/users/frequencyTc': { right: 'shopCount', input: z.object({ users_id: id }), run: countsOfMember },
})
