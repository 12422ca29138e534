import type { Id } from '@velmora/contract/wire'
import { and, eq, isNull, or } from 'drizzle-orm'
import { store } from './schema'
import type { Shop } from './shop'

const switches = {
  users: store.users_switch,
  product: store.product_switch,
  card: store.card_switch,
  commission: store.commission_switch,
}

/** The stores whose rows this store may use: itself and, while it shares, the stores of its chain that share too. */
export async function visible(shop: Pick<Shop, 'tx' | 'store'>, what: keyof typeof switches): Promise<Id[]> {
  const [own] = await shop.tx.select({ parent_id: store.parent_id, shares: switches[what] }).from(store).where(eq(store.id, shop.store))
  if (!own?.shares) return [shop.store]
  const head = own.parent_id ?? shop.store
  const chain = await shop.tx
    .select({ id: store.id })
    .from(store)
    .where(and(or(eq(store.id, head), eq(store.parent_id, head)), eq(switches[what], 1), isNull(store.deleted_at)))
  return chain.map(row => row.id)
}
