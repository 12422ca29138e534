// The figures of the home screen's tabs, one function for each `type`.
import { PaymentMethodId } from '@velmora/contract/codes'
import type { Statistics, StatisticsCalls, StatisticsQuery } from '@velmora/contract/reports/statistics'
import type { Money } from '@velmora/contract/wire'
import { and, desc, eq, gt, gte, isNull, lt, ne, sql } from 'drizzle-orm'
import { z } from 'zod'
import { expend } from '../finance/schema'
import { member_log, users, users_card, users_card_product } from '../members/schema'
import { dateText } from '../platform/dates'
import { calls } from '../platform/http/calls'
import { asMoney, Decimal } from '../platform/money'
import type { Shop } from '../platform/shop'
import { record_pay, record_product, records } from '../sales/schema'
import { payment } from '../sales/settle/payment'
import { earned } from '../staff/pay/earned'
import { during, incomeOf, totalsOf } from './income'
import { periodOf, type Period, type PeriodName } from './period'

const reports: { [Type in keyof Statistics]: (shop: Shop) => Promise<Statistics[Type]> } = { index1_2: homeFigures, new_app: dayFigures }

const reportNames = Object.keys(reports) as (keyof Statistics)[]

const statistics = (shop: Shop, { type }: StatisticsQuery) => reports[type](shop)

const nothing = '0.00'

const homePeriods: PeriodName[] = ['tody', 'yesterday', 'week', 'month', 'lastMonth']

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
    status1: 0,
  }
}

async function dayFigures(shop: Shop): Promise<Statistics['new_app']> {
  if (!shop.can('shopCount')) {
    const money = {
      total: nothing,
      sk_price: nothing,
      kk_price: nothing,
      fkk_price: nothing,
      wsc_price: nothing,
      total_profit: nothing,
      total_money_reward: nothing,
      total_prize: nothing,
      total_money: nothing,
    }
    return { ...money, total_integral: 0, new_users: 0, total_num: 0, pay: [] }
  }
  const today = periodOf('tody', shop.now())
  const income = await incomeOf(shop, today)
  const { count: staff } = await earned(shop, { store: shop.store }, today)
  return {
    ...income,
    total_profit: asMoney(
      new Decimal(income.total)
        .minus(await costOf(shop, today))
        .minus(staff.money)
        .minus(await expensesOf(shop, today)),
    ),
    total_integral: Number(await given(shop, 'integral', today)),
    total_money_reward: await given(shop, 'money_reward', today),
    new_users: await newMembers(shop, today),
    total_prize: staff.achievement,
    ...(await unspent(shop)),
    pay: await payments(shop, today),
  }
}

const money = (amount: unknown) => sql<Money>`coalesce(sum(${amount}), 0)::numeric(14, 2)`

async function costOf(shop: Shop, period: Period): Promise<Money> {
  const [row] = await shop.tx
    .select({ cost: money(sql`${record_product.cost} * ${record_product.use_number}`) })
    .from(records)
    .innerJoin(record_product, eq(record_product.record_id, records.id))
    .where(during(shop, period))
  return row!.cost
}

/** What was spent on running the store. */
async function expensesOf({ tx, store }: Shop, { from, to }: Period): Promise<Money> {
  const [row] = await tx
    .select({ spent: money(expend.money) })
    .from(expend)
    .where(
      and(
        eq(expend.store_id, store),
        gte(expend.time_date, dateText(from)),
        lt(expend.time_date, dateText(to)),
        eq(expend.is_cost, 1),
        isNull(expend.deleted_at),
      ),
    )
  return row!.spent
}

/** Points or reward money that members got. */
async function given({ tx, store }: Shop, field: 'integral' | 'money_reward', { from, to }: Period): Promise<Money> {
  const [row] = await tx
    .select({ value: money(member_log.value) })
    .from(member_log)
    .where(
      and(
        eq(member_log.store_id, store),
        eq(member_log.field, field),
        gte(member_log.created_at, from),
        lt(member_log.created_at, to),
        gt(member_log.value, '0'),
        eq(member_log.refund, 0),
      ),
    )
  return row!.value
}

const newMembers = ({ tx, store }: Shop, { from, to }: Period) =>
  tx.$count(users, and(eq(users.store_id, store), isNull(users.deleted_at), gte(users.created_at, from), lt(users.created_at, to)))

/** Stored value and counts that members have not consumed; counts without limit are none. */
async function unspent({ tx, store }: Shop): Promise<{ total_money: Money; total_num: number }> {
  const member = and(eq(users.store_id, store), isNull(users.deleted_at))
  const [value] = await tx
    .select({ total_money: money(users.money) })
    .from(users)
    .where(member)
  const [counts] = await tx
    .select({ total_num: sql<number>`coalesce(sum(${users_card_product.number}), 0)::int` })
    .from(users_card_product)
    .innerJoin(users_card, eq(users_card.id, users_card_product.users_card_id))
    .innerJoin(users, eq(users.id, users_card.users_id))
    .where(and(member, isNull(users_card.deleted_at), eq(users_card_product.number_type, 1)))
  return { ...value!, ...counts! }
}

/** What came in by each method, the largest first. */
async function payments(shop: Shop, period: Period): Promise<Statistics['new_app']['pay']> {
  const value = money(record_pay.money)
  const rows = await shop.tx
    .select({ id: record_pay.payment_id, value })
    .from(records)
    .innerJoin(record_pay, eq(record_pay.record_id, records.id))
    .where(and(during(shop, period), ne(record_pay.payment_id, PaymentMethodId.arrears)))
    .groupBy(record_pay.payment_id)
    .orderBy(desc(value))
  return rows.map(({ id, value }) => {
    const { name, img } = payment.find(method => method.id === id)!
    return { id, name, icon: img, value }
  })
}

export default calls<StatisticsCalls>({
  '/tongji': { input: z.object({ type: z.enum(reportNames) }), run: statistics },
})
