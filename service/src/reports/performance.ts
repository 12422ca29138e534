// What the store's employees achieved and earned, all together and one by one.
import { AchievementType, CommissionScene } from '@velmora/contract/codes'
import type { PerformanceEntry, PerformanceReports, StaffPerformanceRow } from '@velmora/contract/reports/performance'
import type { StatisticsQuery } from '@velmora/contract/reports/statistics'
import type { Earned } from '@velmora/contract/staff/pay'
import { and, desc, eq, inArray, or, sql } from 'drizzle-orm'
import { product, shownName } from '../items/schema'
import { shownMobile } from '../members/profile/record'
import { users } from '../members/schema'
import { ownRows } from '../platform/database/rows'
import { timeText } from '../platform/dates'
import { Decimal } from '../platform/money'
import { periodAsked, type Period } from '../platform/period'
import type { Shop } from '../platform/shop'
import { records } from '../sales/schema'
import { earnedSums, soldCard, sumsWhere } from '../staff/pay/earned'
import { commission, staff } from '../staff/schema'
import { booked } from './books'
import type { Reports } from './report'

const byCard = sumsWhere(eq(commission.achievement_type, AchievementType.card))
const byMoney = sumsWhere(eq(commission.achievement_type, AchievementType.money))

const called = (search: string) => sql`strpos(lower(${staff.name}), ${search.toLowerCase()}) > 0`

/** What the store's bills earned all employees together. */
export async function earnedHere(shop: Shop, period: Period): Promise<Earned> {
  const [row] = await shop.tx
    .select(sumsWhere())
    .from(commission)
    .where(booked(shop, commission, period))
  return row!
}

/** The same by employees of this name only. */
const sought = (shop: Shop, query: StatisticsQuery) =>
  and(
    booked(shop, commission, periodAsked(query, shop.now())),
    query.search ? inArray(commission.staff_id, shop.tx.select({ id: staff.id }).from(staff).where(called(query.search))) : undefined,
  )

type Sums = Record<keyof typeof earnedSums, Earned>

const kinds = ({ card, service, goods, all, count }: Sums) => ({
  total: count.money,
  achievement: count.achievement,
  card: card.money,
  card_achievement: card.achievement,
  services: service.money,
  services_achievement: service.achievement,
  goods: goods.money,
  goods_achievement: goods.achievement,
  zd: all.money,
  zd_achievement: all.achievement,
})

async function totals(shop: Shop, query: StatisticsQuery): Promise<PerformanceReports['staff_commission_total']> {
  const [row] = await shop.tx
    .select({ ...earnedSums, byCard, byMoney })
    .from(commission)
    .where(sought(shop, query))
  return {
    ...kinds(row!),
    by_card: row!.byCard.money,
    by_card_achievement: row!.byCard.achievement,
    by_money: row!.byMoney.money,
    by_money_achievement: row!.byMoney.achievement,
  }
}

const nothing = { money: '0.00', achievement: '0.00' }
const idle = { card: nothing, service: nothing, goods: nothing, all: nothing, count: nothing }

/** Everybody who works here, and whoever has left but earned something in the period. */
async function employees(shop: Shop, query: StatisticsQuery): Promise<PerformanceReports['staff_commission1']> {
  const { search, order = 'achievement asc', page = 1, limit = 20 } = query
  const sums = await shop.tx
    .select({ staff_id: commission.staff_id, ...earnedSums })
    .from(commission)
    .where(sought(shop, query))
    .groupBy(commission.staff_id)
  const { id, avatar, name, mobile } = staff
  const working = and(ownRows(shop, staff), search ? called(search) : undefined)
  const earners = sums.map(({ staff_id }) => staff_id)
  const people = await shop.tx
    .select({ id, avatar, name, mobile })
    .from(staff)
    .where(or(working, inArray(id, earners)))
    .orderBy(id)
  const rows = people.map((one): StaffPerformanceRow => ({
    ...one,
    mobile: shownMobile(shop, one.mobile),
    ...kinds(sums.find(({ staff_id }) => staff_id === one.id) ?? idle),
  }))
  const direction = order === 'achievement asc' ? 1 : -1
  rows.sort((a, b) => direction * new Decimal(a.achievement).cmp(b.achievement))
  return { data: rows.slice((page - 1) * limit, page * limit), total: rows.length }
}

async function entries(shop: Shop, query: StatisticsQuery): Promise<PerformanceReports['staff_commission2']> {
  const { staff_id, page = 1, limit = 10 } = query
  const condition = and(booked(shop, commission, periodAsked(query, shop.now())), eq(commission.staff_id, staff_id ?? 0))
  const askedFor = eq(commission.is_zd, 1)
  const [[sums], rows] = await Promise.all([
    shop.tx
      .select({
        total: sql<number>`count(*)`,
        // Whoever is no member came once for each bill.
        user_count: sql<number>`count(distinct ${records.users_id}) + count(distinct ${records.id}) filter (where ${records.users_id} is null)`,
        zd_count: sql<number>`count(*) filter (where ${askedFor})`,
        asked: sumsWhere(askedFor),
        byCard,
        byMoney,
      })
      .from(commission)
      .innerJoin(records, eq(records.id, commission.record_id))
      .where(condition),
    shop.tx
      .select({ commission, record: records, item: shownName(), user: { name: users.name } })
      .from(commission)
      .innerJoin(records, eq(records.id, commission.record_id))
      .leftJoin(users, eq(users.id, records.users_id))
      .leftJoin(product, eq(product.id, commission.product_id))
      .where(condition)
      .orderBy(desc(commission.created_at), desc(commission.id))
      .limit(limit)
      .offset((page - 1) * limit),
  ])
  const data = rows.map(({ commission: earned, record, item, user }): PerformanceEntry => ({
    id: earned.id,
    record_id: record.id,
    record: { id: record.id, type: record.type },
    scene: earned.scene,
    achievement_type: earned.achievement_type,
    is_zd: earned.is_zd ? 1 : 0,
    achievement: earned.achievement,
    money: earned.money,
    user,
    staff_log: earned.scene === CommissionScene.card ? soldCard(record) : { content: item ?? '', money: record.money },
    number: Number(earned.number),
    created_at: timeText(earned.created_at),
  }))
  const { total, user_count, zd_count, asked: wanted, byCard: card, byMoney: cash } = sums!
  return {
    results: { data, total },
    count: {
      user_count,
      by_card_achievement: card.achievement,
      by_money_achievement: cash.achievement,
      zd_count,
      zd_achievement: wanted.achievement,
      zd_money: wanted.money,
    },
  }
}

export const performanceReports: Reports<PerformanceReports> = {
  staff_commission1: employees,
  staff_commission_total: totals,
  staff_commission2: entries,
}
