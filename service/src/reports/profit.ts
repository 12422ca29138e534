// What is left of the income once expenses, commissions and costs are paid.
import { ProductKind } from '@velmora/contract/codes'
import type { ProfitCalls } from '@velmora/contract/reports/profit'
import type { PeriodQuery } from '@velmora/contract/reports/report'
import type { Money } from '@velmora/contract/wire'
import { and, eq, gte, isNull, lt, sql } from 'drizzle-orm'
import { z } from 'zod'
import { expend } from '../finance/schema'
import { product } from '../items/schema'
import { sumOf } from '../platform/database/sums'
import { dateText } from '../platform/dates'
import { calls } from '../platform/http/calls'
import { asMoney, Decimal, sum } from '../platform/money'
import { periodAsked, periodInput, type Period } from '../platform/period'
import type { Shop } from '../platform/shop'
import { record_product } from '../sales/schema'
import { booked } from './books'
import { incomeOf, type Income } from './income'
import { earnedHere } from './performance'

async function costsOf(shop: Shop, period: Period): Promise<{ services: Money; goods: Money }> {
  const cost = (type: ProductKind) => sumOf(sql`round(${record_product.cost} * ${record_product.use_number}, 2)`, eq(product.type, type))
  const [costs] = await shop.tx
    .select({ services: cost(ProductKind.service), goods: cost(ProductKind.goods) })
    .from(record_product)
    .innerJoin(product, eq(product.id, record_product.product_id))
    .where(booked(shop, record_product, period))
  return costs!
}

/** What was spent on running the store. */
async function expensesOf({ tx, store }: Shop, { from, to }: Period): Promise<Money> {
  const [row] = await tx
    .select({ spent: sumOf(expend.money) })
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

/** The profit, and the amounts of which it is made. */
export async function profitOf(shop: Shop, period: Period, { total, mall, goods_cost }: Income) {
  const [costs, expenses, staff] = await Promise.all([costsOf(shop, period), expensesOf(shop, period), earnedHere(shop, period)])
  const spent = [expenses, staff.money, costs.services, asMoney(sum([costs.goods, goods_cost]))]
  return {
    profit: asMoney(new Decimal(total).minus(sum(spent))),
    parts: [asMoney(new Decimal(total).minus(mall)), mall, ...spent],
    achievement: staff.achievement,
  }
}

const names = ['店铺收入', '微商城收入', '记账支出', '提成支出', '项目成本', '商品成本']

async function profitReport(shop: Shop, query: PeriodQuery) {
  const period = periodAsked(query, shop.now())
  const { profit, parts } = await profitOf(shop, period, await incomeOf(shop, period))
  return { profit, value: parts, xAxis: names }
}

export default calls<ProfitCalls>({
  '/stats/profit': { right: 'profitTg', input: z.object(periodInput), run: profitReport },
})
