import { ProductKind } from '@velmora/contract/codes'
import type { Id } from '@velmora/contract/wire'
import { and, eq, inArray, isNull, type SQL } from 'drizzle-orm'
import { firstImage, product, shownName } from '../items/schema'
import { visible } from '../platform/database/visible'
import { refuse, type Shop } from '../platform/shop'

/** The goods that this store sells. */
export const soldGoods = async (shop: Pick<Shop, 'tx' | 'store'>): Promise<SQL> =>
  and(eq(product.type, ProductKind.goods), isNull(product.deleted_at), inArray(product.store_id, await visible(shop, 'product')))!

/** Those of these items, by their ids. */
export async function findGoods(shop: Pick<Shop, 'tx' | 'store'>, ids: Id[]) {
  const rows = await shop.tx
    .select()
    .from(product)
    .where(and(await soldGoods(shop), inArray(product.id, ids)))
  return new Map(rows.map(row => [row.id, row]))
}

/** The same where a document names them: all have to be sold here. */
export async function goodsOf(shop: Shop, ids: Id[]) {
  const goods = await findGoods(shop, ids)
  return ids.every(id => goods.has(id)) ? goods : refuse('所选商品已删除，请重新选择')
}

/** How documents name an item, whatever became of it since. */
export const shownItem = {
  id: product.id,
  name: shownName(),
  image: firstImage(),
}
