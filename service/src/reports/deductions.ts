// What members' cards and balances paid, by the ledger: whatever kind of bill it was.
import { CardKind, cardKindNames } from '@velmora/contract/codes'
import type { Deduction, DeductionReports } from '@velmora/contract/reports/deductions'
import type { StatisticsQuery } from '@velmora/contract/reports/statistics'
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, exists, gte, inArray, isNotNull, isNull, lt, ne, notInArray, or, sql, type SQL } from 'drizzle-orm'
import { card_types } from '../cards/schema'
import { shownName } from '../items/schema'
import { usedUpEntry } from '../members/ledger'
import { member_log, users, users_card } from '../members/schema'
import { inChain } from '../platform/chain'
import { idsOf } from '../platform/database/rows'
import { answersFor } from '../platform/database/visible'
import { sum } from '../platform/money'
import { periodAsked } from '../platform/period'
import { store } from '../platform/schema'
import { notFound, refuse, type Shop } from '../platform/shop'
import { record_product, records } from '../sales/schema'
import { inOrder, type Reports } from './report'

const deducted = and(
  inArray(member_log.field, ['number', 'use_money', 'money']),
  lt(member_log.value, '0'),
  isNotNull(member_log.record_id),
  ne(member_log.type_name, usedUpEntry),
)

interface Found extends Record<string, unknown> {
  ids: Id[]
  rows: number
  total: number
  kkje: Money
  kccs: number
  user_count: number
}

async function deductions(shop: Shop, query: StatisticsQuery): Promise<DeductionReports['kk']> {
  const { page = 1, limit = 30 } = query
  const { from, to } = periodAsked(query, shop.now())
  const chains = query.is_third_consume ? await otherStores(shop) : undefined
  const condition = and(deducted, chains ? between(shop, chains, query) : eq(member_log.store_id, shop.store))
  // What was refunded stays in the list until somebody removes it, but counts no more.
  const { rows } = await shop.tx.execute<Found>(sql`
    with bills as materialized (
      select record_id, users_id, created_at, refund,
        sum(-value) filter (where field <> 'number') as money, sum(-value) filter (where field = 'number') as counts
      from ${member_log}
      where ${condition} and ${gte(member_log.created_at, from)} and ${lt(member_log.created_at, to)}
      group by record_id, users_id, created_at, refund
      having refund = 0 or not exists (select from ${records} where id = record_id and deleted_at is not null)
    )
    select
      to_json(array(select record_id from bills order by created_at desc, record_id desc limit ${limit} offset ${(page - 1) * limit})) as ids,
      count(*) as rows,
      count(*) filter (where refund = 0) as total,
      round(coalesce(sum(money) filter (where refund = 0), 0), 2) as kkje,
      coalesce(sum(counts) filter (where refund = 0), 0)::int as kccs,
      (select count(*) from (select from bills where refund = 0 group by users_id) as served) as user_count
    from bills`)
  const { ids, rows: all, ...figures } = rows[0]!
  return { ...figures, ...(chains && { chains }), result: { data: await readDeductions(shop, ids), total: all, current_page: page } }
}

/** The members of a closed branch go on to the others. */
const goesOn = ({ tx }: Shop) =>
  and(eq(store.users_switch, 1), exists(tx.select({ id: users.id }).from(users).where(eq(users.store_id, store.id))))

const otherStores = (shop: Shop) =>
  shop.tx
    .select({ id: store.id, nickname: store.nickname })
    .from(store)
    .where(and(inChain(shop), ne(store.id, shop.store), or(isNull(store.deleted_at), goesOn(shop))))
    .orderBy(store.id)

/** What this store took from members of the others, or the others from members for whom this one answers. */
function between(shop: Shop, chains: { id: Id }[], { consume_type = 1, third_store_id }: StatisticsQuery): SQL | undefined {
  const others = idsOf(chains).filter(id => !third_store_id || id === third_store_id)
  if (third_store_id && !others.length) refuse(notFound)
  const taken = consume_type === 2
  const members = shop.tx
    .select({ id: users.id })
    .from(users)
    .where(
      and(
        eq(users.id, member_log.users_id),
        taken ? answersFor(shop, users.store_id) : inArray(users.store_id, others),
        ne(users.store_id, member_log.store_id),
      ),
    )
  return and(inArray(member_log.store_id, taken ? others : [shop.store]), exists(members))
}

async function readDeductions(shop: Shop, ids: Id[]): Promise<Deduction[]> {
  if (!ids.length) return []
  const [bills, counted, taken] = await Promise.all([
    inOrder(shop, ids),
    shop.tx
      .select({ record_id: record_product.record_id, name: shownName(record_product), number: record_product.use_number })
      .from(record_product)
      .innerJoin(users_card, eq(users_card.id, record_product.users_card_id))
      .where(and(inArray(record_product.record_id, ids), notInArray(users_card.card_type, [CardKind.value, CardKind.discount])))
      .orderBy(record_product.id),
    shop.tx
      .select({ log: member_log, number: store.number, card: users_card, type: card_types })
      .from(member_log)
      .innerJoin(users, eq(users.id, member_log.users_id))
      .innerJoin(store, eq(store.id, users.store_id))
      .leftJoin(users_card, eq(users_card.id, member_log.users_card_id))
      .leftJoin(card_types, eq(card_types.id, users_card.card_id))
      .where(and(inArray(member_log.record_id, ids), deducted))
      .orderBy(member_log.id),
  ])
  return bills.map(({ id, store_id, type, user, refund, product, created_at }) => {
    const billEntries = taken.filter(({ log }) => log.record_id === id)
    const money = billEntries.filter(({ log }) => log.field !== 'number')
    // Where counts and money paid together, the money is what the row shows.
    const { card, type: sold, number } = (money[0] ?? billEntries[0])!
    const card_type = card?.card_type ?? CardKind.value
    return {
      id,
      store_id,
      type,
      user,
      refund,
      product,
      created_at,
      user_store: { number },
      card: card && { card: { name: card.card.name ?? sold!.name, type_name: cardKindNames[card_type] } },
      card_type,
      use_money: sum(money.map(({ log }) => log.value))
        .neg()
        .toFixed(2),
      log: counted.filter(({ record_id }) => record_id === id).map(({ name, number }) => ({ field: name, value: `-${number}` })),
    }
  })
}

export const deductionReports: Reports<DeductionReports> = { kk: deductions }
