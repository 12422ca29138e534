// What came in during a period. Refunded bills, arrears and whatever cards and balances paid are no income.
import { ConsumptionRecordType } from '@velmora/contract/codes'
import type { Money } from '@velmora/contract/wire'
import { and, eq, gte, lt, sql } from 'drizzle-orm'
import { prepared } from '../platform/database/prepared'
import type { Shop } from '../platform/shop'
import { records } from '../sales/schema'
import type { Period } from './period'

export const during = ({ store }: Shop, { from, to }: Period) =>
  and(eq(records.store_id, store), gte(records.created_at, from), lt(records.created_at, to), eq(records.refund, 0))

const { cardSale, counts, storedValue, batch } = ConsumptionRecordType
const byCards = [counts, storedValue, batch]

export interface Income {
  total: Money
  /** Cards sold and topped up. */
  sk_price: Money
  /** Paid on top of what cards paid. */
  kk_price: Money
  fkk_price: Money
  /** The online mall. */
  wsc_price: Money
}

export async function incomeOf(shop: Shop, period: Period): Promise<Income> {
  const mall = sql`${records.is_wx_order} = 1`
  const amount = (what = sql`true`) => sql<Money>`coalesce(sum(${records.income}) filter (where ${what}), 0)::numeric(14, 2)`
  const [income] = await shop.tx
    .select({
      total: amount(),
      sk_price: amount(sql`not ${mall} and ${records.type} = ${cardSale}`),
      kk_price: amount(sql`not ${mall} and ${records.type} in ${byCards}`),
      fkk_price: amount(sql`not ${mall} and ${records.type} not in ${[cardSale, ...byCards]}`),
      wsc_price: amount(mall),
    })
    .from(records)
    .where(during(shop, period))
  return income!
}

const value = (name: string) => sql.placeholder(name)

/** An index holds all that it reads: the home screen asks it after every sale. */
const findTotals = prepared(tx => {
  const { store_id, created_at, income, refund } = records
  const total = tx
    .select({ total: sql`coalesce(sum(${income}), 0)::numeric(14, 2)` })
    .from(records)
    .where(sql`${store_id} = ${value('store')} and ${refund} = 0 and ${created_at} >= period.begins and ${created_at} < period.ends`)
  return tx
    .select({ total: sql<Money>`(${total})` })
    .from(sql`unnest(${value('from')}::timestamptz[], ${value('to')}::timestamptz[]) with ordinality as period (begins, ends, place)`)
    .orderBy(sql`place`)
    .prepare('takings')
})

/** All that came in during each of several periods. */
export async function totalsOf({ tx, store }: Shop, periods: Period[]): Promise<Money[]> {
  const rows = await findTotals(tx, { store, from: periods.map(({ from }) => from), to: periods.map(({ to }) => to) })
  return rows.map(({ total }) => total)
}
