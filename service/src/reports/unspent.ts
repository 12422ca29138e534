// What members hold and have not consumed yet: stored value, and counts on cards that have not ended.
import { CardKind } from '@velmora/contract/codes'
import type { UnspentCalls } from '@velmora/contract/reports/unspent'
import type { Id, Money, PageQuery } from '@velmora/contract/wire'
import { and, asc, desc, eq, gt, isNull, ne, or, sql } from 'drizzle-orm'
import { unionAll } from 'drizzle-orm/pg-core'
import { z } from 'zod'
import { card_types } from '../cards/schema'
import { product } from '../items/schema'
import { shownMobile } from '../members/profile/record'
import { users, users_card, users_card_product } from '../members/schema'
import { sumOf } from '../platform/database/sums'
import { calls } from '../platform/http/calls'
import { id, page } from '../platform/input'
import type { Shop } from '../platform/shop'

const member = ({ store }: Shop) => and(eq(users.store_id, store), isNull(users.deleted_at))
const { avatar, name, mobile } = users

const ownDiscount = and(eq(users_card.card_type, CardKind.discount), isNull(users_card.deleted_at))

/** Stored value of each member: his balance, and what is left on cards with a discount of their own. */
const balances = (shop: Shop) =>
  shop.tx
    .select({ id: users.id, money: users.money, total_zk: sumOf(users_card.use_money).as('total_zk') })
    .from(users)
    .leftJoin(users_card, and(eq(users_card.users_id, users.id), ownDiscount))
    .where(member(shop))
    .groupBy(users.id)
    .as('balances')

async function balanceTotal(shop: Shop) {
  const of = balances(shop)
  const [[all], zk] = await Promise.all([
    shop.tx
      .select({
        count: sql<number>`count(*) filter (where ${of.money} <> 0 or ${of.total_zk} > 0)`,
        total_money: sumOf(of.money),
        total_zk_money: sumOf(of.total_zk),
      })
      .from(of),
    shop.tx
      .select({ name: card_types.name, total_zk: sumOf(users_card.use_money) })
      .from(users_card)
      .innerJoin(users, eq(users.id, users_card.users_id))
      .innerJoin(card_types, eq(card_types.id, users_card.card_id))
      .where(and(member(shop), ownDiscount, gt(users_card.use_money, '0')))
      .groupBy(card_types.id)
      .orderBy(card_types.id),
  ])
  return { ...all!, zk }
}

/** The largest first. */
async function balanceList(shop: Shop, { page = 1, limit = 30 }: PageQuery) {
  const of = balances(shop)
  const rows = await shop.tx
    .select({
      ...{ id: users.id, avatar, name, mobile, money: of.money, total_zk: of.total_zk },
      total: sql<number>`count(*) over ()`,
    })
    .from(of)
    .innerJoin(users, eq(users.id, of.id))
    .where(or(ne(of.money, '0'), gt(of.total_zk, '0')))
    .orderBy(desc(sql`${of.money} + ${of.total_zk}`), users.id)
    .limit(limit)
    .offset((page - 1) * limit)
  return asList(shop, rows)
}

function asList<Row extends { mobile: string; total: number }>(shop: Shop, rows: Row[]) {
  return { data: rows.map(({ total: _, ...row }) => ({ ...row, mobile: shownMobile(shop, row.mobile) })), total: rows[0]?.total ?? 0 }
}

/** One row for each item of which something is left; items that share one count are one. */
function counts(shop: Shop) {
  const { users_id, card_id, card_type, end_time, suspend_time, surplus_number } = users_card
  const { product_id, number, number_type } = users_card_product
  // While its days do not run a card does not end.
  const lasts = sql`(${end_time} is null or ${end_time} > coalesce(${suspend_time}, ${shop.now().toISOString()}::timestamptz))`
  const held = and(member(shop), isNull(users_card.deleted_at), lasts)
  const own = { users_id, card_id, card_type }
  return unionAll(
    shop.tx
      .select({ ...own, product_id, number, number_type })
      .from(users)
      .innerJoin(users_card, eq(users_id, users.id))
      .innerJoin(users_card_product, eq(users_card_product.users_card_id, users_card.id))
      .where(and(held, ne(card_type, CardKind.choice), gt(number, 0))),
    shop.tx
      .select({ ...own, product_id: sql<Id>`null::bigint`, number: surplus_number, number_type: sql<number>`1` })
      .from(users)
      .innerJoin(users_card, eq(users_id, users.id))
      .where(and(held, eq(card_type, CardKind.choice), gt(surplus_number, 0))),
  ).as('counts')
}

/** All that members have not consumed. */
export async function unspent(shop: Shop): Promise<{ total_money: Money; total_num: number }> {
  const left = counts(shop)
  const [[value], [number]] = await Promise.all([
    shop.tx
      .select({ total_money: sumOf(users.money) })
      .from(users)
      .where(and(member(shop), ne(users.money, '0'))),
    shop.tx.select({ total_num: sql<number>`coalesce(sum(${left.number}) filter (where ${left.number_type} = 1), 0)` }).from(left),
  ])
  return { ...value!, ...number! }
}

async function countTotal(shop: Shop) {
  const left = counts(shop)
  const limited = eq(left.number_type, 1)
  const [{ total_num }, [members], cards] = await Promise.all([
    unspent(shop),
    shop.tx.select({ count: sql<number>`count(distinct ${left.users_id})` }).from(left),
    shop.tx
      .select({
        name: card_types.name,
        card_type: left.card_type,
        times: sql<number>`coalesce(sum(${left.number}) filter (where ${limited}), 0)`,
        endless: sql<number>`count(distinct ${left.users_id}) filter (where not ${limited})`,
      })
      .from(left)
      .innerJoin(card_types, eq(card_types.id, left.card_id))
      .groupBy(card_types.id, left.card_type)
      .orderBy(card_types.id),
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
  const left = counts(shop)
  const num = sql<number>`coalesce(sum(${left.number}) filter (where ${left.number_type} = 1), 0)`
  const rows = await shop.tx
    .select({ id: users.id, avatar, name, mobile, cc: sql<number>`count(*)`, num, total: sql<number>`count(*) over ()` })
    .from(left)
    .innerJoin(users, eq(users.id, left.users_id))
    .groupBy(users.id)
    .orderBy(desc(num), users.id)
    .limit(limit)
    .offset((page - 1) * limit)
  return asList(shop, rows)
}

async function countsOfMember(shop: Shop, { users_id }: { users_id: Id }) {
  const left = counts(shop)
  const { number, number_type, card_type } = left
  return shop.tx
    .select({ name: sql<string>`coalesce(${product.name}, ${card_types.name})`, number, number_type, card_type })
    .from(left)
    .innerJoin(card_types, eq(card_types.id, left.card_id))
    .leftJoin(product, eq(product.id, left.product_id))
    .where(eq(left.users_id, users_id))
    .orderBy(asc(card_type), card_types.id, left.product_id)
}

export default calls<UnspentCalls>({
  '/users/balanceTotal': { right: 'shopCount', input: z.object({}), run: balanceTotal },
  '/users/balanceList': { right: 'shopCount', input: z.object(page), run: balanceList },
  '/users/frequencyTotal': { right: 'shopCount', input: z.object({}), run: countTotal },
  '/users/frequencyList': { right: 'shopCount', input: z.object(page), run: countList },
  '/users/frequencyTc': { right: 'shopCount', input: z.object({ users_id: id }), run: countsOfMember },
})
