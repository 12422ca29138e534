// The shop window of the supply mall.
import type { SupplierCalls, SupplierGoodsPage } from '@velmora/contract/mall/supplier'
import type { Id } from '@velmora/contract/wire'
import { and, asc, desc, eq, sql } from 'drizzle-orm'
import { z } from 'zod'
import { pageOf } from '../platform/database/lists'
import { calls } from '../platform/http/calls'
import { optionalId, page, text } from '../platform/input'
import type { Shop } from '../platform/shop'
import { supplier_category, supplier_goods } from './schema'

const onSale = eq(supplier_goods.shop_on, 1)

export const supplierCategories = ({ tx }: Shop) =>
  tx
    .select({ id: supplier_category.id, name: supplier_category.name })
    .from(supplier_category)
    .orderBy(supplier_category.sort, supplier_category.id)

/** Whether there is anything to buy. */
export async function supplyMallOpen({ tx }: Shop): Promise<boolean> {
  return (await tx.select({ id: supplier_goods.id }).from(supplier_goods).where(onSale).limit(1)).length > 0
}

interface GoodsSearch {
  category_id?: Id | null
  keyword?: string
  page?: number
}

export async function supplierGoods({ tx }: Shop, { category_id, keyword = '', page = 1 }: GoodsSearch): Promise<SupplierGoodsPage> {
  const { id, name, title, image, price, code, sort } = supplier_goods
  const wanted = and(
    onSale,
    category_id ? eq(supplier_goods.category_id, category_id) : undefined,
    keyword ? sql`strpos(lower(${name} || ' ' || ${code}), ${keyword.toLowerCase()}) > 0` : undefined,
  )
  const { list, ...rest } = await pageOf(
    tx.select({ id, name, title, image, price }).from(supplier_goods).where(wanted).$dynamic(),
    tx.$count(supplier_goods, wanted),
    [asc(sort), desc(id)],
    { page, limit: 10 },
  )
  return { ...rest, data: list }
}

export default calls<SupplierCalls>({
  '/supplierIndex/goodsList': { input: z.object({ category_id: optionalId, keyword: text(100), page: page.page }), run: supplierGoods },
})
