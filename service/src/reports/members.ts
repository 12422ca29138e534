// Who joined, and what members got in points and reward money.
import type { Given, GivenRow, MemberReports } from '@velmora/contract/reports/members'
import type { Report } from '@velmora/contract/reports/report'
import type { StatisticsQuery } from '@velmora/contract/reports/statistics'
import { and, desc, eq, gt, isNull, lt } from 'drizzle-orm'
import { byHand, rewardByHand } from '../members/cards/adjustments'
import { shownMobile } from '../members/profile/record'
import { member_log, users } from '../members/schema'
import { pageOf } from '../platform/database/lists'
import { sumOf } from '../platform/database/sums'
import { answersFor } from '../platform/database/visible'
import { timeText } from '../platform/dates'
import { periodAsked, type Period } from '../platform/period'
import type { Shop } from '../platform/shop'
import { within } from './books'
import type { Reports } from './report'

const ofStore = (shop: Shop) => and(answersFor(shop, users.store_id), isNull(users.deleted_at))
const joined = (shop: Shop, period: Period) => and(within(shop, users, period), isNull(users.deleted_at))

export const newMembers = (shop: Shop, period: Period) => shop.tx.$count(users, joined(shop, period))

async function members(shop: Shop, query: StatisticsQuery): Promise<MemberReports['xzhy']> {
  const condition = joined(shop, periodAsked(query, shop.now()))
  const { id, name, mobile, created_at } = users
  const rows = shop.tx.select({ id, name, mobile, created_at }).from(users)
  const { list, total, current_page } = await pageOf(shop, users, condition, query, { order: [desc(created_at), desc(id)], rows })
  const data = list.map(row => ({ ...row, mobile: shownMobile(shop, row.mobile), created_at: timeText(row.created_at) }))
  return { total, result: { data, total, current_page } }
}

type Field = 'integral' | 'money_reward'

const moved = (shop: Shop, field: Field, period: Period) => and(within(shop, member_log, period), eq(member_log.field, field))

/** What members got, and what was taken from them. */
export async function givenAndTaken(shop: Shop, field: Field, period: Period): Promise<Omit<Given, 'surplus'>> {
  const { value, refund } = member_log
  const [row] = await shop.tx
    .select({
      total: sumOf(value, gt(value, '0')),
      dec: sumOf(value, lt(value, '0')),
    })
    .from(member_log)
    .where(and(moved(shop, field, period), eq(refund, 0)))
  return row!
}

const movements =
  (field: Field) =>
  async (shop: Shop, query: StatisticsQuery): Promise<Report<Given, GivenRow>> => {
    const period = periodAsked(query, shop.now())
    const condition = moved(shop, field, period)
    const { id, type_name, value, refund, created_at, remark } = member_log
    const rows = shop.tx
      .select({ id, type_name, user: { name: users.name }, value, refund, created_at, remark })
      .from(member_log)
      .innerJoin(users, eq(users.id, member_log.users_id))
    const [figures, [held], { list, total, current_page }] = await Promise.all([
      givenAndTaken(shop, field, period),
      shop.tx
        .select({ surplus: sumOf(users[field]) })
        .from(users)
        .where(ofStore(shop)),
      pageOf(shop, member_log, condition, query, { order: [desc(created_at), desc(id)], rows }),
    ])
    const data = list.map((row): GivenRow => ({
      ...row,
      type_name: row.type_name === rewardByHand ? byHand : row.type_name,
      refund: row.refund ? 1 : 0,
      created_at: timeText(row.created_at),
    }))
    return { ...figures, ...held!, result: { data, total, current_page } }
  }

export const memberReports: Reports<MemberReports> = { xzhy: members, jfzs: movements('integral'), jljzs: movements('money_reward') }
