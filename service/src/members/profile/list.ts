// Finding members: by a part of what they are known by, by quick filters and by columns of choices.
import { cardKindNames, type CardKind } from '@velmora/contract/codes'
import type { MemberFilterColumn, MemberList, MemberQuery } from '@velmora/contract/members/profile'
import { day } from '@velmora/contract/time'
import type { Id } from '@velmora/contract/wire'
import { and, desc, eq, gt, inArray, isNotNull, isNull, lt, ne, not, or, sql, type SQL } from 'drizzle-orm'
import { z } from 'zod'
import { idsOf } from '../../platform/database/rows'
import { contains, searchPieces } from '../../platform/database/search'
import { visible } from '../../platform/database/visible'
import { flag, id, maybe, page, text, wrongNumber } from '../../platform/input'
import { readSetting } from '../../platform/settings'
import type { Shop } from '../../platform/shop'
import { levels, users, users_card, users_search } from '../schema'
import { gradeLasts } from '../standing'
import { bornWithin } from './birthdays'
import { memberRecords, platesOf } from './record'
import { withReferrals } from './referrers'

export async function listMembers(shop: Shop, query: MemberQuery): Promise<MemberList> {
  const { page = 1, limit = 30 } = query
  const stores = await visible(shop, 'users')
  const beside = await countsAndFilters(shop, stores)
  const { ids, total = beside.all_number } = await findMembers(shop, stores, query)
  const list = await withReferrals(shop, query, await memberRecords(shop, ids))
  const asleep = query.is_sleep && { sleep_days: (await sleepRule(shop)).days }
  return { list, total, current_page: page, last_page: Math.max(1, Math.ceil(total / limit)), ...beside, ...asleep }
}

export const sleepRule = (shop: Shop) => readSetting(shop, 'losswarning', { days: 90 })

export async function allMembers(shop: Shop, query: MemberQuery): Promise<{ ids: Id[] }> {
  const stores = await visible(shop, 'users')
  const matching = and(...(await conditions(shop, stores, query)), inArray(users.store_id, stores), isNull(users.deleted_at))
  return { ids: (await shop.tx.select({ id: users.id }).from(users).where(matching)).map(({ id }) => id) }
}

const holdsCard = sql`exists (select from ${users_card} where ${users_card.users_id} = ${users.id} and ${users_card.deleted_at} is null)`

/** One page of those who fit, the newest, the best customers or those with a card first, and how many they are unless all do. */
export async function findMembers(shop: Shop, stores: Id[], query: MemberQuery): Promise<{ ids: Id[]; total?: number }> {
  const { page = 1, limit = 30 } = query
  const offset = (page - 1) * limit
  const inStores = and(inArray(users.store_id, stores), query.is_delete ? isNotNull(users.deleted_at) : isNull(users.deleted_at))
  const narrower = (await conditions(shop, stores, query)).filter(condition => condition !== undefined)
  if (!narrower.length && !query.is_delete) {
    if (query.for_consume) return { ids: await holdersFirst(shop, inStores, limit, offset) }
    const rows = await shop.tx.select({ id: users.id }).from(users).where(inStores).orderBy(desc(users.id)).limit(limit).offset(offset)
    return { ids: idsOf(rows) }
  }
  // Whoever is found by his card has one.
  const first = query.for_consume && !query.card_type ? holdsCard : sql`true`
  const order = query.consume_ten ? sql`consume desc, id` : sql`first desc, id desc`
  // All who fit are found first: looking for them in order would read every member for a name that few have.
  const { rows } = await shop.tx.execute<{ ids: Id[]; total: number }>(sql`
    with found as materialized (select ${users.id}, ${users.consume}, ${first} as first from ${users} where ${and(inStores, ...narrower)})
    select
      to_json(array(select id from found order by ${order} limit ${limit} offset ${offset})) as ids,
      (select count(*) from found) as total`)
  return rows[0]!
}

/** Reads no more of them than the page needs: sorting a large store takes too long. */
async function holdersFirst({ tx }: Shop, inStores: SQL | undefined, limit: number, offset: number): Promise<Id[]> {
  const newest = (condition: SQL) =>
    sql`(select ${users.id}, ${holdsCard} as first from ${users} where ${and(inStores, condition)} order by ${users.id} desc limit ${offset + limit})`
  const { rows } = await tx.execute<{ ids: Id[] }>(sql`
    select to_json(array(
      select id from (${newest(holdsCard)} union all ${newest(not(holdsCard))}) as found
      order by first desc, id desc limit ${limit} offset ${offset}
    )) as ids`)
  return rows[0]!.ids
}

/** Notes what a search finds the member by. Whatever changes his plates calls it too. */
export async function indexForSearch({ tx }: Shop, users_id: Id) {
  const [known] = await tx
    .select({ words: sql<string>`concat_ws(' ', name, mobile, card_number, ${platesOf})` })
    .from(users)
    .where(eq(users.id, users_id))
  const index = { words: known!.words, search: searchPieces(known!.words) }
  await tx
    .insert(users_search)
    .values({ users_id, ...index })
    .onConflictDoUpdate({ target: users_search.users_id, set: index })
}

/**
 * The ids of those who are known by something that contains this. Whoever may not read phone numbers must not find them out figure by
 * figure either: he needs a whole one, or the last four, which he sees.
 */
export function membersFoundBy(shop: Shop, wanted: string) {
  const matches = contains(users_search.search, users_search.words, wanted)
  const ids = shop.tx.select({ id: users_search.users_id }).from(users_search)
  if (shop.can('mobile')) return ids.where(matches)
  const { mobile } = users
  const otherwise = sql`strpos(lower(replace(${users_search.words}, ${mobile}, '')), ${wanted.toLowerCase()}) > 0`
  return ids
    .innerJoin(users, eq(users.id, users_search.users_id))
    .where(and(matches, or(eq(mobile, wanted), sql`right(${mobile}, 4) = ${wanted}`, otherwise)))
}

async function conditions(shop: Shop, stores: Id[], query: MemberQuery): Promise<(SQL | undefined)[]> {
  const now = shop.now()
  const ago = (days: number) => new Date(now.getTime() - Math.min(days, 36_500) * day)
  const notSince = (days: number) =>
    or(lt(users.dissipate_date, ago(days)), and(isNull(users.dissipate_date), lt(users.created_at, ago(days))))
  const {
    name,
    is_plate,
    is_sleep,
    is_arrears,
    consume_ten,
    is_zero,
    is_son,
    is_parent,
    parent_id,
    card_type,
    user_level,
    birthday,
    money,
    consume,
    unconsume,
  } = query
  const kinds = (card_type ?? '').split(',').map(Number).filter(Boolean) as CardKind[]
  return [
    name ? inArray(users.id, membersFoundBy(shop, name)) : undefined,
    name && is_plate ? sql`${name.toUpperCase()} = any(string_to_array(${platesOf}, ','))` : undefined,
    is_sleep ? notSince((await sleepRule(shop)).days) : undefined,
    is_arrears ? or(gt(users.arrears, '0'), lt(users.money, '0')) : undefined,
    is_zero ? and(eq(users.consume, '0'), isNull(users.dissipate_date)) : undefined,
    consume_ten
      ? inArray(
          users.id,
          shop.tx
            .select({ id: users.id })
            .from(users)
            .where(and(inArray(users.store_id, stores), isNull(users.deleted_at), ne(users.consume, '0')))
            .orderBy(desc(users.consume), users.id)
            .limit(10),
        )
      : undefined,
    is_son ? isNotNull(users.parent_id) : undefined,
    is_parent
      ? sql`exists (select from ${users} as brought where brought.parent_id = ${users.id} and brought.deleted_at is null)`
      : undefined,
    parent_id ? eq(users.parent_id, parent_id) : undefined,
    kinds.length
      ? inArray(
          users.id,
          shop.tx
            .select({ id: users_card.users_id })
            .from(users_card)
            .where(and(inArray(users_card.card_type, kinds), isNull(users_card.deleted_at))),
        )
      : undefined,
    user_level ? and(eq(users.level_id, Number(user_level) || 0), gradeLasts(now)) : undefined,
    birthday ? birthdays[birthday]?.of(now) : undefined,
    money ? balances[money]?.of : undefined,
    consume ? gt(users.dissipate_date, ago(Number(consume) || 0)) : undefined,
    unconsume ? notSince(Number(unconsume) || 0) : undefined,
  ]
}

const monthFrom = (now: Date, ahead: number) => {
  const first = new Date(now.getFullYear(), now.getMonth() + ahead, 1)
  return bornWithin(first, new Date(now.getFullYear(), now.getMonth() + ahead + 1, 0).getDate())
}

const birthdays: Record<string, { text: string; of(now: Date): SQL }> = {
  1: { text: '今天', of: now => bornWithin(now, 1) },
  2: { text: '7天内', of: now => bornWithin(now, 7) },
  3: { text: '本月', of: now => monthFrom(now, 0) },
  4: { text: '下月', of: now => monthFrom(now, 1) },
}

const between = (from: number, below: number) => and(sql`${users.money} >= ${from}`, sql`${users.money} < ${below}`)!

const balances: Record<string, { text: string; of: SQL }> = {
  1: { text: '无余额', of: sql`${users.money} <= 0` },
  2: { text: '100元以下', of: and(gt(users.money, '0'), lt(users.money, '100'))! },
  3: { text: '100-500元', of: between(100, 500) },
  4: { text: '500-1000元', of: between(500, 1000) },
  5: { text: '1000元以上', of: sql`${users.money} >= 1000` },
}

const choiceTexts = (choices: Record<string, { text: string }>) =>
  Object.fromEntries(Object.entries(choices).map(([value, { text }]) => [value, text]))

/** The choices that phones offer beside the search. */
async function filterColumns(shop: Shop, stores: Id[]): Promise<MemberFilterColumn[]> {
  const grades = await shop.tx
    .select({ id: levels.id, name: levels.name })
    .from(levels)
    .where(and(inArray(levels.store_id, stores), isNull(levels.deleted_at)))
    .orderBy(levels.id)
  const result: MemberFilterColumn[] = [
    { key: 'card_type', name: '持有卡项', value: cardKindNames },
    { key: 'birthday', name: '会员生日', value: choiceTexts(birthdays) },
    { key: 'money', name: '储值余额', value: choiceTexts(balances) },
    { key: 'consume', name: '最近消费', value: { 7: '7天内', 30: '30天内', 90: '90天内' } },
    { key: 'unconsume', name: '多久未消费', value: { 30: '30天以上', 60: '60天以上', 90: '90天以上', 180: '180天以上' } },
    // Schools, whose classes are grades, pass over the first five.
    { key: 'user_level', name: '会员等级', value: Object.fromEntries(grades.map(({ id, name }) => [id, name])) },
  ]
  return result.filter(({ value }) => Object.keys(value).length)
}

type CountsAndFilters = Pick<MemberList, 'all_number' | 'card_number' | 'fit_number' | 'search'>

/** Counting a large store takes longer than a search, so what was counted holds for a moment, or until this service changes it. */
const recentCounts = new Map<string, { until: number; beside: CountsAndFilters }>()

export const forgetCounts = () => recentCounts.clear()

export function recountMembers(shop: Shop) {
  shop.after(async () => forgetCounts())
}

/** What phones show beside the list: how many members there are, and what to filter them by. */
async function countsAndFilters(shop: Shop, stores: Id[]): Promise<CountsAndFilters> {
  const key = String([...stores].sort())
  const known = recentCounts.get(key)
  if (known && known.until > Date.now()) return known.beside
  const ofStores = and(inArray(users.store_id, stores), isNull(users.deleted_at))
  const all_number = await shop.tx.$count(users, ofStores)
  const card_number = await shop.tx.$count(users, and(ofStores, holdsCard))
  const beside = { all_number, card_number, fit_number: all_number - card_number, search: await filterColumns(shop, stores) }
  recentCounts.set(key, { until: Date.now() + 10_000, beside })
  return beside
}

/** What a column of choices offered: a number, or several. */
const choice = text(50)
  .pipe(z.string().regex(/^(\d{1,9}(,\d{1,9})*)?$/, wrongNumber))
  .optional()

export const memberQuery = z.object({
  ...page,
  name: text(50).optional(),
  is_plate: flag.optional(),
  is_sleep: flag.optional(),
  is_arrears: flag.optional(),
  consume_ten: flag.optional(),
  is_zero: flag.optional(),
  is_delete: flag.optional(),
  for_consume: flag.optional(),
  is_son: flag.optional(),
  is_parent: flag.optional(),
  parent_id: maybe(id),
  card_type: choice,
  user_level: choice,
  birthday: choice,
  money: choice,
  consume: choice,
  unconsume: choice,
})
