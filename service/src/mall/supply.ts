// The shop window of the supply mall.
import type { SupplyCalls, SupplyGoodsPage } from '@velmora/contract/mall/supply'
import type { Id } from '@velmora/contract/wire'
import { and, asc, desc, eq, sql } from 'drizzle-orm'
import { z } from 'zod'
import { pageOf } from '../platform/database/lists'
import { calls } from '../platform/http/calls'
import { optionalId, page, text } from '../platform/input'
import type { Shop } from '../platform/shop'
import { supply_category, supply_goods } from './schema'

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

export async function supplyGoods(shop: Shop, { category_id, keyword = '', page = 1 }: GoodsSearch): Promise<SupplyGoodsPage> {
  const { id, name, title, image, price, code, sort } = supply_goods
  const wanted = and(
    onSale,
    category_id ? eq(supply_goods.category_id, category_id) : undefined,
    keyword ? sql`strpos(lower(${name} || ' ' || ${code}), ${keyword.toLowerCase()}) > 0` : undefined,
  )
  const { list, ...rest } = await pageOf(
    shop,
    supply_goods,
    wanted,
    { page, limit: 10 },
    { order: [asc(sort), desc(id)], rows: shop.tx.select({ id, name, title, image, price }).from(supply_goods) },
  )
  return { ...rest, data: list }
}

export default calls<SupplyCalls>({
  '/supplierIndex/goodsList': { input: z.object({ category_id: optionalId, keyword: text(100), page: page.page }), run: supplyGoods },
})
