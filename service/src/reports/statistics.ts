// The figures of the home screen's tabs, and every report that is asked by its `type`.
import { PaymentMethodId } from '@velmora/contract/codes'
import { MallOrderStatus } from '@velmora/contract/mall/orders'
import type { Statistics, StatisticsCalls, StatisticsQuery } from '@velmora/contract/reports/statistics'
import { z } from 'zod'
import { openOrders } from '../mall/orders'
import { calls } from '../platform/http/calls'
import { code, flag, maybe, oneOrTwo, optionalId, page, text } from '../platform/input'
import { asMoney, Decimal } from '../platform/money'
import { periodAsked, periodInput, periodOf, type PeriodName } from '../platform/period'
import { needRight, type Shop } from '../platform/shop'
import { deductionReports } from './deductions'
import { incomeOf, incomeReports, totalsOf } from './income'
import { givenAndTaken, memberReports, newMembers } from './members'
import { paymentReports, payments } from './payments'
import { performanceReports } from './performance'
import { profitOf } from './profit'
import type { Reports } from './report'
import { unspent } from './unspent'

const guarded = { new_app: dayFigures, ...incomeReports, ...paymentReports, ...deductionReports, ...memberReports }

const reports: Reports<Statistics> = { index1_2: homeFigures, index2: mallFigures, ...guarded, ...performanceReports }

const reportNames = Object.keys(reports) as (keyof Statistics)[]

function statistics(shop: Shop, query: StatisticsQuery) {
  const { type } = query
  if (type in guarded) needRight(shop, 'shopCount')
  if (type in performanceReports) needRight(shop, 'seeAchievement')
  return reports[type](shop, query)
}

const nothing = '0.00'

const homePeriods: PeriodName[] = ['tody', 'yesterday', 'week', 'month', 'lastMonth']

/** Asked by everybody who signs in: who may not know the figures gets none. */
async function homeFigures(shop: Shop): Promise<Statistics['index1_2']> {
  const periods = homePeriods.map(name => periodOf(name, shop.now()))
  const totals = shop.can('shopCount') ? await totalsOf(shop, periods) : []
  const income = (name: PeriodName) => ({ total: totals[homePeriods.indexOf(name)] ?? nothing })
  return {
    today: income('tody'),
    yesterday: income('yesterday'),
    week: income('week'),
    month: income('month'),
    lastMonth: income('lastMonth'),
    status1: (await mallFigures(shop)).status1,
  }
}

async function mallFigures(shop: Shop): Promise<Statistics['index2']> {
  const open = await openOrders(shop)
  const count = (status: MallOrderStatus) => open.reduce((sum, row) => sum + (row.status === status ? row.count : 0), 0)
  return { status1: count(MallOrderStatus.toShip), status2: count(MallOrderStatus.toWriteOff) }
}

async function dayFigures(shop: Shop, query: StatisticsQuery): Promise<Statistics['new_app']> {
  const period = periodAsked(query, shop.now())
  const income = await incomeOf(shop, period)
  const [{ profit, achievement }, points, rewards, new_users, left, pay] = await Promise.all([
    profitOf(shop, period, income),
    givenAndTaken(shop, 'integral', period),
    givenAndTaken(shop, 'money_reward', period),
    newMembers(shop, period),
    unspent(shop),
    payments(shop, period, income),
  ])
  return {
    total: income.total,
    sk_price: income.cards,
    kk_price: income.on_top,
    fkk_price: asMoney(new Decimal(income.bills).plus(income.repaid)),
    wsc_price: income.mall,
    total_profit: shop.can('profitTg') ? profit : nothing,
    total_integral: Number(points.total),
    total_money_reward: rewards.total,
    new_users,
    total_prize: shop.can('seeAchievement') ? achievement : nothing,
    ...left,
    pay,
  }
}

const query = z.object({
  ...page,
  ...periodInput,
  type: z.enum(reportNames),
  search: text(50),
  payment_id: maybe(code(PaymentMethodId)),
  is_third_consume: flag,
  consume_type: maybe(oneOrTwo),
  third_store_id: optionalId,
  staff_id: optionalId,
  order: maybe(z.enum(['achievement asc', 'achievement desc'])),
})

export default calls<StatisticsCalls>({
  '/tongji': { input: query, run: statistics },
  '/stats/refresh': { right: 'shopCount', input: query, run: () => null, done: '刷新成功' },
})
