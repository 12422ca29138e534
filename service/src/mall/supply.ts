// The shop window of the supply mall.
import type { SupplyGoods, SupplyGoodsCalls, SupplyGoodsPage } from '@velmora/contract/mall/supply'
import type { Id } from '@velmora/contract/wire'
import { and, asc, desc, eq, sql, type SQL } from 'drizzle-orm'
import { z } from 'zod'
import { pageOf } from '../platform/database/lists'
import { calls } from '../platform/http/calls'
import { id, optionalId, page, text } from '../platform/input'
import { refuse, type Shop } from '../platform/shop'
import { supply_category, supply_goods, supply_sku } from './schema'

const onSale = eq(supply_goods.shop_on, 1)

export const supplyCategories = ({ tx }: Shop) =>
  tx.select({ id: supply_category.id, name: supply_category.name }).from(supply_category).orderBy(supply_category.sort, supply_category.id)

/** Whether there is anything to buy. */
export async function supplyMallOpen({ tx }: Shop): Promise<boolean> {
  return (await tx.select({ id: supply_goods.id }).from(supply_goods).where(onSale).limit(1)).length > 0
}

interface GoodsSearch {
  category_id?: Id | null
  keyword?: string
  page?: number
}

export function supplyGoods(shop: Shop, { category_id, keyword = '', page = 1 }: GoodsSearch) {
  const { id, name, code, sort } = supply_goods
  const condition = and(
    category_id ? eq(supply_goods.category_id, category_id) : undefined,
    keyword ? sql`strpos(lower(${name} || ' ' || ${code}), ${keyword.toLowerCase()}) > 0` : undefined,
  )
  return tiles(shop, condition, { page, limit: 10 }, [asc(sort), desc(id)])
}

async function tiles(
  shop: Shop,
  condition: SQL | undefined,
  paging: { page: number; limit: number },
  order: SQL[],
): Promise<SupplyGoodsPage> {
  const { id, name, title, image, price } = supply_goods
  const rows = shop.tx.select({ id, name, title, image, price }).from(supply_goods)
  const { list, ...rest } = await pageOf(shop, supply_goods, and(onSale, condition), paging, { order, rows })
  return { ...rest, data: list }
}

async function goodsDetail({ tx }: Shop, { id }: { id: Id }): Promise<SupplyGoods> {
  const [found] = await tx
    .select()
    .from(supply_goods)
    .where(and(eq(supply_goods.id, id), onSale))
  const { name, title, image, images, price, brand, content, spu } = found ?? refuse('商品已下架')
  const sku = await tx
    .select({ id: supply_sku.id, name: supply_sku.name, price: supply_sku.price })
    .from(supply_sku)
    .where(eq(supply_sku.goods_id, id))
    .orderBy(supply_sku.id)
  const is_multi_props = spu.length ? 1 : 0
  return {
    id,
    name,
    title,
    image,
    price,
    content,
    spu,
    sku,
    is_multi_props,
    images: images || image,
    brand: brand ? { name: brand } : null,
  }
}

export default calls<SupplyGoodsCalls>({
  '/supplierIndex/goodsList': { input: z.object({ category_id: optionalId, keyword: text(100), page: page.page }), run: supplyGoods },
  '/supplierIndex/likeGoodsList': {
    input: z.object(page),
    run: (shop, paging) => tiles(shop, undefined, paging, [desc(supply_goods.sold), desc(supply_goods.id)]),
  },
  '/supplierIndex/goodsDetail': { input: z.object({ id }), run: goodsDetail },
})
