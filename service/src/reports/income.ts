// What came in during a period. Refunded bills, arrears and whatever cards and balances paid are no income.
import { ConsumptionRecordType } from '@velmora/contract/codes'
import { MallOrderType, MallRefundState } from '@velmora/contract/mall/orders'
import type { IncomeReports, IncomeTotals, MallIncome } from '@velmora/contract/reports/income'
import type { StatisticsQuery } from '@velmora/contract/reports/statistics'
import type { Money } from '@velmora/contract/wire'
import { and, eq, exists, gt, gte, inArray, isNotNull, isNull, lt, notInArray, or, sql, type SQL } from 'drizzle-orm'
import { bookings } from '../bookings/schema'
import { shownName } from '../items/schema'
import { findOrders } from '../mall/orders'
import { mall_order } from '../mall/schema'
import { membersFoundBy } from '../members/profile/list'
import { placeholder, prepared } from '../platform/database/prepared'
import { idsOf } from '../platform/database/rows'
import { sumOf } from '../platform/database/sums'
import { timeText } from '../platform/dates'
import { asMoney, Decimal, sum } from '../platform/money'
import { periodAsked, type Period } from '../platform/period'
import type { Shop } from '../platform/shop'
import { record_product, records } from '../sales/schema'
import { standingBills, within } from './books'
import { recordRows, type Reports } from './report'

const { cardSale, voided, counts, storedValue, batch, paid, repayment } = ConsumptionRecordType
const mall = eq(records.is_wx_order, 1)
const counterBills = eq(records.is_wx_order, 0)
/** The money of a card that was thrown away stays with the store. */
const soldCards = inArray(records.type, [cardSale, voided])
const byCards = inArray(records.type, [counts, storedValue, batch])
const paidBills = eq(records.type, paid)

export interface Income {
  total: Money
  /** Cards sold and topped up. */
  cards: Money
  bills: Money
  /** Paid on top of what cards paid. */
  on_top: Money
  /** Debts repaid. */
  repaid: Money
  mall: Money
  /** Cards sold by the online mall, which are part of that. */
  mall_cards: Money
  /** What the goods cost that went with cards: no income, but it stands in the same rows. */
  goods_cost: Money
}

export async function incomeOf(shop: Shop, period: Period): Promise<Income> {
  const amount = (...conditions: SQL[]) => sumOf(records.income, and(...conditions))
  const [income] = await shop.tx
    .select({
      total: amount(),
      cards: amount(counterBills, soldCards),
      bills: amount(counterBills, paidBills),
      on_top: amount(counterBills, byCards),
      repaid: amount(counterBills, eq(records.type, repayment)),
      mall: amount(mall),
      mall_cards: amount(mall, soldCards),
      goods_cost: sumOf(records.goods_cost),
    })
    .from(records)
    .where(standingBills(shop, period))
  return income!
}

/** An index holds all that it reads: the home screen asks it after every sale. */
const findTotals = prepared(tx => {
  const { store_id, created_at, income, refund } = records
  const total = tx
    .select({ total: sumOf(income) })
    .from(records)
    .where(sql`${store_id} = ${placeholder('store')} and ${refund} = 0 and ${created_at} >= period.begins and ${created_at} < period.ends`)
  return tx
    .select({ total: sql<Money>`(${total})` })
    .from(
      sql`unnest(${placeholder('from')}::timestamptz[], ${placeholder('to')}::timestamptz[]) with ordinality as period (begins, ends, place)`,
    )
    .orderBy(sql`place`)
    .prepare('takings')
})

/** All that came in during each of several periods. */
export async function totalsOf({ tx, store }: Shop, periods: Period[]): Promise<Money[]> {
  const rows = await findTotals(tx, { store, from: periods.map(({ from }) => from), to: periods.map(({ to }) => to) })
  return rows.map(({ total }) => total)
}

/** The records that make up the store's own income. Among the bills stand the debts repaid, as in their sum. */
const kinds = {
  sk: soldCards,
  ks: inArray(records.type, [paid, repayment]),
  kklf: and(byCards, gt(records.income, '0')),
}
const anyKind = or(...Object.values(kinds))

async function totals(shop: Shop, query: StatisticsQuery): Promise<IncomeTotals> {
  const period = periodAsked(query, shop.now())
  const deposits = shop.tx.select({ id: bookings.record_id }).from(bookings).where(isNotNull(bookings.record_id))
  const members = shop.tx
    .select({
      users_id: records.users_id,
      bills: sql<number>`count(*)`.as('bills'),
      // Whoever paid a deposit comes with the bill for what he has then, or not at all.
      visits: sql<number>`count(*) filter (where ${notInArray(records.id, deposits)})`.as('visits'),
    })
    .from(records)
    .where(and(standingBills(shop, period), counterBills, anyKind))
    .groupBy(records.users_id)
    .as('members')
  const [income, ofMall, [came]] = await Promise.all([
    incomeOf(shop, period),
    mallIncome(shop, period),
    shop.tx
      .select({
        order_count: sql<number>`coalesce(sum(${members.bills}), 0)`.mapWith(Number),
        // Whoever is no member came once for each bill.
        users_count:
          sql<number>`count(${members.users_id}) filter (where ${members.visits} > 0) + coalesce(sum(${members.visits}) filter (where ${members.users_id} is null), 0)`.mapWith(
            Number,
          ),
      })
      .from(members),
  ])
  return {
    total1: asMoney(new Decimal(income.total).minus(income.mall)),
    sk_price: income.cards,
    ks_price: income.bills,
    kklf_price: income.on_top,
    fkk_price: income.repaid,
    order_count: came!.order_count,
    users_count: came!.users_count,
    total2: income.mall,
    wsc_price1: ofMall('wsc1'),
    wsc_price2: ofMall('wsc2'),
    wsc_price3: ofMall('wsc3'),
    wsc_price4: ofMall('wsc4'),
    wsc_price7: ofMall('wsc7'),
  }
}

const billRows = (condition: SQL | undefined) => async (shop: Shop, query: StatisticsQuery) => {
  const { search } = query
  const searched = search ? matches(shop, search) : undefined
  const rows = await recordRows(
    shop,
    and(within(shop, records, periodAsked(query, shop.now())), counterBills, condition, searched, isNull(records.deleted_at))!,
    query,
  )
  // What the balance paid came in when it was topped up.
  return { ...rows, data: rows.data.map(record => (record.use_balance ? { ...record, real_collect: '0.00' } : record)) }
}

/** By what the member is known by, or by what stands on the bill: who brings something back is often no member. */
function matches(shop: Shop, search: string) {
  const has = (words: SQL | typeof records.remark) => sql`strpos(lower(${words}), ${search.toLowerCase()}) > 0`
  const sold = shop.tx
    .select({ id: record_product.id })
    .from(record_product)
    .where(and(eq(record_product.record_id, records.id), has(shownName(record_product))))
  return or(inArray(records.users_id, membersFoundBy(shop, search)), eq(records.order_no, search), has(records.remark), exists(sold))
}

const { goods, groupBuy, seckill, bargain, points, luckyDraw, card } = MallOrderType

/** Of what was had for points or won, customers pay the delivery. */
const mallKinds: Record<'wsc1' | 'wsc2' | 'wsc3' | 'wsc4' | 'wsc7', MallOrderType[]> = {
  wsc1: [goods, points, luckyDraw],
  wsc2: [groupBuy],
  wsc3: [seckill],
  wsc4: [bargain],
  wsc7: [card],
}

async function mallIncome(shop: Shop, period: Period) {
  const rows = await shop.tx
    .select({ type: mall_order.type, income: sumOf(records.income) })
    .from(records)
    .innerJoin(mall_order, eq(mall_order.record_id, records.id))
    .where(and(standingBills(shop, period), mall))
    .groupBy(mall_order.type)
  return (kind: keyof typeof mallKinds) => asMoney(sum(rows.filter(({ type }) => mallKinds[kind].includes(type)).map(row => row.income)))
}

/** Orders of these kinds that became bills during the period, or all that are found. */
const ordersOfKind = (kind?: keyof typeof mallKinds) => async (shop: Shop, query: StatisticsQuery) => {
  const { from, to } = periodAsked(query, shop.now())
  const during = and(eq(records.store_id, shop.store), gte(records.created_at, from), lt(records.created_at, to), mall)
  const { list, ...paging } = await findOrders(
    shop,
    query,
    and(
      inArray(mall_order.record_id, shop.tx.select({ id: records.id }).from(records).where(during)),
      kind ? inArray(mall_order.type, mallKinds[kind]) : undefined,
    ),
  )
  const billed = await shop.tx
    .select({ id: mall_order.id, at: records.created_at })
    .from(mall_order)
    .innerJoin(records, eq(records.id, mall_order.record_id))
    .where(inArray(mall_order.id, idsOf(list)))
  return {
    ...paging,
    list: list.map(({ id, order_status, pay_price, use_card, order_product, remark, user, refund }): MallIncome => ({
      id,
      order_status,
      order_product,
      // It was placed before, which may be in another month.
      created_at: timeText(billed.find(bill => bill.id === id)!.at),
      remark,
      user,
      // What the balance paid came in when it was topped up.
      pay_price: use_card ? '0.00' : pay_price,
      refund: refund === MallRefundState.agreed ? 1 : 0,
    })),
  }
}

export const incomeReports: Reports<IncomeReports> = {
  all: totals,
  sk: billRows(kinds.sk),
  ks: billRows(kinds.ks),
  kklf: billRows(kinds.kklf),
  store_all: billRows(anyKind),
  wsc1: ordersOfKind('wsc1'),
  wsc2: ordersOfKind('wsc2'),
  wsc3: ordersOfKind('wsc3'),
  wsc4: ordersOfKind('wsc4'),
  wsc7: ordersOfKind('wsc7'),
  wsc_all: ordersOfKind(),
}
