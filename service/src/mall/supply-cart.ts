// What a store means to buy in the supply mall.
import type { SupplyCartCalls, SupplyCartRow } from '@velmora/contract/mall/supply-orders'
import type { Id } from '@velmora/contract/wire'
import { and, desc, eq, inArray, sql } from 'drizzle-orm'
import { z } from 'zod'
import { calls } from '../platform/http/calls'
import { chosenIds, id, text } from '../platform/input'
import { refuse, type Shop } from '../platform/shop'
import { supply_cart, supply_goods, supply_sku } from './schema'
import { findGoods, orderedNumber } from './supply-price'

const cartOf = ({ tx, store }: Shop): Promise<SupplyCartRow[]> =>
  tx
    .select({
      id: supply_cart.id,
      goods_id: supply_goods.id,
      sku_id: supply_sku.id,
      number: supply_cart.number,
      goods: { name: supply_goods.name, image: supply_goods.image },
      sku: { id: supply_sku.id, name: supply_sku.name, price: supply_sku.price },
    })
    .from(supply_cart)
    .innerJoin(supply_sku, eq(supply_sku.id, supply_cart.sku_id))
    .innerJoin(supply_goods, eq(supply_goods.id, supply_sku.goods_id))
    .where(eq(supply_cart.store_id, store))
    .orderBy(desc(supply_cart.id))

async function addToCart(shop: Shop, { goods_id, sku_id, number }: { goods_id: Id; sku_id: Id; number: number }) {
  await findGoods(shop, [{ id: goods_id, sku_id, number }])
  await shop.tx
    .insert(supply_cart)
    .values({ store_id: shop.store, sku_id, number })
    .onConflictDoUpdate({
      target: [supply_cart.store_id, supply_cart.sku_id],
      set: { number: sql`${supply_cart.number} + excluded.number` },
    })
  return null
}

async function removeFromCart({ tx, store }: Shop, { id }: { id: string }) {
  const ids = chosenIds.parse(id.split(',').filter(Boolean))
  if (!ids.length) refuse('请选择商品')
  await tx.delete(supply_cart).where(and(eq(supply_cart.store_id, store), inArray(supply_cart.id, ids)))
  return null
}

export default calls<SupplyCartCalls>({
  '/supplierCart/list': { admin: true, run: async shop => ({ list1: await cartOf(shop) }) },
  '/supplierCart/add': { writes: true, admin: true, input: z.object({ goods_id: id, sku_id: id, number: orderedNumber }), run: addToCart },
  '/supplierCart/del': { writes: true, admin: true, input: z.object({ id: text(10_000) }), run: removeFromCart },
})
