import { randomUUID } from 'node:crypto'
import type { Id } from '@velmora/contract/wire'
import { and, eq, inArray, isNotNull } from 'drizzle-orm'
import type { Shop } from '../platform/shop'
import { onSale } from './catalogue'
import { product } from './schema'

/** Goods that come back after they were deleted: unlisted, nobody could count or sell them. Each is an item of its own, whatever became of the old one. */
export async function listAgain(shop: Shop, ids: Id[]) {
  const deleted = await shop.tx
    .select()
    .from(product)
    .where(and(inArray(product.id, ids), isNotNull(product.deleted_at)))
  for (const { id, bar_code } of deleted) {
    const taken = await shop.tx.$count(product, and(await onSale(shop), eq(product.bar_code, bar_code)))
    await shop.tx
      .update(product)
      .set({ deleted_at: null, uuid: randomUUID(), place: 0, shop_on: 0, ...(taken && { bar_code: '' }) })
      .where(eq(product.id, id))
  }
}
