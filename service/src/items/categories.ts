// The categories by which items are listed.
import type { ProductKind } from '@velmora/contract/codes'
import type { CategoryCalls, ProductCategory } from '@velmora/contract/items/categories'
import { itemRights } from '@velmora/contract/rights'
import type { Id } from '@velmora/contract/wire'
import { and, eq } from 'drizzle-orm'
import { z } from 'zod'
import { deleteRow, ownRows, saveRow } from '../platform/database/rows'
import { calls } from '../platform/http/calls'
import { count, id, maybe, text } from '../platform/input'
import type { Shop } from '../platform/shop'
import { kind, kindOrBoth } from './kind'
import { product_class } from './schema'

async function categoriesOf(shop: Shop, { type }: { type?: ProductKind | 0 }) {
  const { id, name, sort } = product_class
  const all = await shop.tx
    .select({ id, name, sort, type: product_class.type })
    .from(product_class)
    .where(and(ownRows(shop, product_class, 'product'), type ? eq(product_class.type, type) : undefined))
    .orderBy(sort, id)
  return { all: all as ProductCategory[] }
}

async function saveCategory(shop: Shop, { id, ...category }: { id?: Id; name: string; sort?: number; type: ProductKind }) {
  await saveRow(shop, product_class, id, category, 'product')
  return null
}

export default calls<CategoryCalls>({
  '/class/all': { input: z.object({ type: kindOrBoth }), run: categoriesOf },
  '/class/post': {
    writes: true,
    right: itemRights,
    input: z.object({ id: maybe(id), name: text(20, 1, '请输入分类名称'), sort: count, type: kind }),
    run: saveCategory,
  },
  '/class/del': {
    writes: true,
    right: itemRights,
    input: z.object({ id }),
    run: (shop, category) => deleteRow(shop, product_class, category.id, 'product'),
  },
})
