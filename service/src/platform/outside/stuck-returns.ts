// Money that does not get back to the customers who paid it: they wait, and somebody has to see to an account.
import type { WaitingReturn } from '@velmora/contract/finance/online-balance'
import type { Money } from '@velmora/contract/wire'
import { and, desc, eq, inArray, isNotNull, sql, type SQLWrapper } from 'drizzle-orm'
import type { Database } from '../database/database'
import { sumOf } from '../database/sums'
import { store } from '../schema'
import type { Shop } from '../shop'
import { advance } from './payments'
import { payment } from './schema'

type Asking = Pick<Shop, 'tx' | 'store'>

const { id, number, store_id, payee, provider, money, stuck, state, created_at } = payment
const waits = and(isNotNull(stuck), eq(state, 'returning'))
/** Whether the store's own account was paid, not that of whoever runs the service. */
const own = sql<0 | 1>`case when ${payee} > 0 then 1 else 0 end`

/** Of all stores, for whoever runs the service. */
export const stuckReturns = (db: Pick<Database, 'select'>) =>
  db
    .select({ number, provider, money, stuck, created_at, own, store: store.nickname })
    .from(payment)
    .leftJoin(store, eq(store.id, store_id))
    .where(waits)
    .orderBy(desc(created_at))
    .limit(100)

/** The customer has got his money in another way. Answers nothing where the provider has given it back meanwhile. */
export const endReturn = async (db: Pick<Database, 'update'>, given: string) =>
  (await advance({ tx: db }, 'given otherwise', and(eq(number, given), waits)))[0]

/** How much a store's customers wait for, and why. */
export const waitingReturns = ({ tx, store }: Asking): Promise<WaitingReturn[]> =>
  tx
    .select({ money: sumOf(money), own, reason: sql<WaitingReturn['reason']>`${stuck}` })
    .from(payment)
    .where(and(eq(store_id, store), waits))
    .groupBy(own, stuck)

/** How much has not come back of these payments. */
export async function stuckOf({ tx }: Pick<Shop, 'tx'>, payments: SQLWrapper): Promise<Money> {
  const [row] = await tx
    .select({ money: sumOf(money) })
    .from(payment)
    .where(and(inArray(id, payments), waits))
  return row!.money
}
