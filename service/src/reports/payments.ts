// What came in by each method of payment.
import { readHandWritten } from '@velmora/contract/cars/orders'
import { ConsumptionRecordType, PaymentMethodId } from '@velmora/contract/codes'
import type { PaymentReports } from '@velmora/contract/reports/payments'
import type { Statistics, StatisticsQuery } from '@velmora/contract/reports/statistics'
import { and, desc, eq, ne, type SQL } from 'drizzle-orm'
import { pageOf } from '../platform/database/lists'
import { sumOf } from '../platform/database/sums'
import { asMoney, Decimal, sum } from '../platform/money'
import { periodAsked, type Period } from '../platform/period'
import type { Shop } from '../platform/shop'
import { record_pay } from '../sales/schema'
import { payment } from '../sales/settle/payment'
import { booked, removed } from './books'
import type { Income } from './income'
import { inOrder, type Reports } from './report'

const { cardSale, voided } = ConsumptionRecordType

/** The sum of each of these methods, the largest first. */
function paidBy(shop: Shop, period: Period, condition: SQL) {
  const value = sumOf(record_pay.money)
  return shop.tx
    .select({ id: record_pay.payment_id, value })
    .from(record_pay)
    .where(and(booked(shop, record_pay, period), condition))
    .groupBy(record_pay.payment_id)
    .orderBy(desc(value))
}

/** They come to the income: the last is what was collected by bills that name no method. */
export async function payments(shop: Shop, period: Period, income: Pick<Income, 'total'>): Promise<Statistics['new_app']['pay']> {
  const rows = await paidBy(shop, period, ne(record_pay.payment_id, PaymentMethodId.arrears))
  const named = rows.map(({ id, value }) => {
    const { name, img } = payment.find(method => method.id === id)!
    return { id, name, icon: img, value }
  })
  const rest = new Decimal(income.total).minus(sum(named.map(({ value }) => value)))
  return rest.isZero() ? named : [...named, { id: 0, name: '未记录方式', icon: '/static/payment/6.svg', value: asMoney(rest) }]
}

async function paidWith(shop: Shop, query: StatisticsQuery): Promise<PaymentReports['pay_method']> {
  const { payment_id = PaymentMethodId.wechat, page = 1, limit = 20 } = query
  const period = periodAsked(query, shop.now())
  const method = eq(record_pay.payment_id, payment_id)
  const condition = and(booked(shop, record_pay, period, removed), method)
  const { id, record_id, money, created_at } = record_pay
  const rows = shop.tx.select({ id, record_id, money }).from(record_pay)
  const [[paid], { list, total, current_page }] = await Promise.all([
    paidBy(shop, period, method),
    pageOf(shop, record_pay, condition, { page, limit }, { order: [desc(created_at), desc(id)], rows }),
  ])
  const found = await inOrder(
    shop,
    list.map(({ record_id }) => record_id),
  )
  const data = list.map((row, place) => {
    const { type, users_id, user, refund, created_at, product, car_order, card } = found[place]!
    return {
      ...row,
      record: { type, users_id },
      user: users_id ? user : null,
      refund,
      created_at,
      uproduct: [
        ...product.map(({ product, use_number }) => ({ uproduct: { product, use_number } })),
        ...readHandWritten(car_order?.custom).map(({ name }) => ({ uproduct: { product: { name }, use_number: 1 } })),
      ],
      card: type === cardSale || type === voided ? card : null,
    }
  })
  return { total: paid?.value ?? '0.00', result: { data, total, current_page } }
}

export const paymentReports: Reports<PaymentReports> = { pay_method: paidWith }
