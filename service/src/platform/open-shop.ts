// Stores in which nobody has signed in: customers, providers and the clock work there through the areas' own functions.
import type { Id } from '@velmora/contract/wire'
import { transactThen, type Tx } from './database/database'
import type { Service } from './http/http'
import type { Desk, Shop } from './shop'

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
