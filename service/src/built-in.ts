// Rows that every database has and that all stores use.
import { CardKind, ProductKind } from '@velmora/contract/codes'
import { timeLine } from '@velmora/contract/rooms/orders'
import type { NodePgDatabase } from 'drizzle-orm/node-postgres'
import { card_types } from './cards/schema'
import { product } from './items/schema'

/** Counts are held on one card of this type, whatever was sold. */
export const countCard = 1
/** A member who got stored value holds one card of this type. */
export const valueCard = 2

export async function builtIn(db: NodePgDatabase) {
  await db
    .insert(card_types)
    .values([
      { id: countCard, store_id: 0, type: CardKind.count, name: '次卡' },
      { id: valueCard, store_id: 0, type: CardKind.value, name: '储值卡' },
    ])
    .onConflictDoNothing()
  await db
    .insert(product)
    .values({ id: timeLine, store_id: 0, uuid: 'time', type: ProductKind.service, name: '计时费' })
    .onConflictDoNothing()
}
