// What goods are counted in.
import type { ProductKind } from '@velmora/contract/codes'
import type { UnitCalls } from '@velmora/contract/items/units'
import { itemRights } from '@velmora/contract/rights'
import type { Id } from '@velmora/contract/wire'
import { and, eq, isNull, or } from 'drizzle-orm'
import { z } from 'zod'
import { deleteRow, ownRows, saveRow } from '../platform/database/rows'
import { calls } from '../platform/http/calls'
import { id, maybe, text } from '../platform/input'
import type { Shop } from '../platform/shop'
import { kind, kindOrBoth } from './kind'
import { product_unit } from './schema'

/** All units, or those in which items of one kind are counted. */
async function unitsOf(shop: Shop, { type }: { type?: ProductKind | 0 }) {
  const rows = await shop.tx
    .select({ id: product_unit.id, name: product_unit.name, type: product_unit.type })
    .from(product_unit)
    .where(and(ownRows(shop, product_unit, 'product'), type ? or(eq(product_unit.type, type), isNull(product_unit.type)) : undefined))
    .orderBy(product_unit.id)
  return { all: rows.map(row => ({ ...row, type: row.type ?? ('' as const) })) }
}

/** A new unit keeps the kind for which it was made; without one it measures both. */
async function saveUnit(shop: Shop, { id, name, type }: { id?: Id; name: string; type?: ProductKind }) {
  await saveRow(shop, product_unit, id, id ? { name } : { name, type }, 'product')
  return null
}

export default calls<UnitCalls>({
  '/unit/all': { input: z.object({ type: kindOrBoth }), run: unitsOf },
  '/unit/post': {
    writes: true,
    right: itemRights,
    input: z.object({ id: maybe(id), name: text(20, 1, '请输入单位名称'), type: maybe(kind) }),
    run: saveUnit,
  },
  '/unit/del': {
    writes: true,
    right: itemRights,
    input: z.object({ id }),
    run: (shop, unit) => deleteRow(shop, product_unit, unit.id, 'product'),
  },
})
