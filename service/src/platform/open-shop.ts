// Stores in which nobody has signed in: customers, providers and the clock work there through the areas' own functions.
import type { Id } from '@velmora/contract/wire'
import { and, eq, isNull } from 'drizzle-orm'
import { transactThen, type Tx } from './database/database'
import type { Service } from './http/http'
import { store as stores } from './schema'
import { refuse, type Desk, type Shop } from './shop'

export const openShop = ({ now, outside, hooks }: Service, store: Id, tx: Tx, after: Desk['after']): Shop => ({
  tx,
  after,
  now,
  outside,
  hooks,
  store,
  admin: { id: null },
  can: () => true,
  passed: async () => true,
  session: '',
})

/** One transaction in a store, and what it asked for afterwards. */
export const inStore = <T>(service: Service, store: Id, task: string, run: (shop: Shop) => Promise<T>): Promise<T> =>
  transactThen(service.db, task, (tx, after) => run(openShop(service, store, tx, after)))

/** Of a store that is closed nobody gets what he pays for. */
export async function checkOpen({ tx, store }: Pick<Shop, 'tx' | 'store'>) {
  if (!(await tx.$count(stores, and(eq(stores.id, store), isNull(stores.deleted_at))))) refuse('门店已注销')
}
