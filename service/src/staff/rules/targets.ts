// What commission rules can be made for: the items and cards that a store sells.
import { CommissionScope, type ProductKind } from '@velmora/contract/codes'
import type { AllIds, RuleCalls, RuledCard, RuledItem } from '@velmora/contract/staff/rules'
import type { Id } from '@velmora/contract/wire'
import { and, asc, desc, eq, inArray, isNull, sql, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { z } from 'zod'
import { card_items, card_types } from '../../cards/schema'
import { onSale } from '../../items/catalogue'
import { kind } from '../../items/kind'
import { firstImage, isCalled, product, shownName } from '../../items/schema'
import { levels } from '../../members/schema'
import { pageOf } from '../../platform/database/lists'
import { idsOf } from '../../platform/database/rows'
import { visible } from '../../platform/database/visible'
import { calls } from '../../platform/http/calls'
import { page, text } from '../../platform/input'
import type { Shop } from '../../platform/shop'
import { commission_rule } from '../schema'

/** Whether there is a rule for a row, of this store or one that it shares with. */
const hasRule = (shop: Shop, type_data: CommissionScope, target: PgColumn, stores: Id[]) =>
  sql<boolean>`exists (${shop.tx
    .select({ id: commission_rule.id })
    .from(commission_rule)
    .where(
      and(eq(commission_rule.type_data, type_data), eq(commission_rule.target_id, target), inArray(commission_rule.store_id, stores)),
    )})`

const allIds = (rows: { id: Id; set: boolean }[]): AllIds => ({
  all_ids: idsOf(rows),
  set_ids: rows.filter(({ set }) => set).map(({ id }) => id),
})

/** Goods or services; each specification has a rule of its own. */
export const isOnSale = async (shop: Shop, kind: ProductKind): Promise<SQL> => and(await onSale(shop), eq(product.type, kind))!

export const isCardOnSale = async (shop: Shop): Promise<SQL> =>
  and(isNull(card_types.deleted_at), inArray(card_types.store_id, await visible(shop, 'card')))!

async function items(shop: Shop, { type_data, name, ...paging }: { type_data: ProductKind; name: string; page?: number; limit?: number }) {
  const all = await isOnSale(shop, type_data)
  const condition = name ? and(all, isCalled(name)) : all
  const set = hasRule(shop, type_data, product.id, await visible(shop, 'commission'))
  const rows = shop.tx
    .select({
      id: product.id,
      image: firstImage(),
      name: product.name,
      attr_name: product.attr_name,
      price: product.price,
      set,
    })
    .from(product)
  const order = [desc(product.created_at), asc(product.uuid), asc(product.place)]
  const { list, ...rest } = await pageOf(shop, product, condition, paging, { order, rows })
  return {
    list: { data: list as RuledItem[], ...rest },
    // Once is enough: there may be many.
    ...(!name && rest.current_page === 1 && allIds(await shop.tx.select({ id: product.id, set }).from(product).where(all))),
  }
}

async function cards(shop: Shop, { name }: { name?: string }) {
  const found = await shop.tx
    .select({
      id: card_types.id,
      type: card_types.type,
      name: card_types.name,
      price: card_types.price,
      number_type: card_types.number_type,
      number: card_types.number,
      usable: card_types.usable,
      level: { name: levels.name },
      set: hasRule(shop, CommissionScope.card, card_types.id, await visible(shop, 'commission')),
    })
    .from(card_types)
    .leftJoin(levels, eq(levels.id, card_types.level_id))
    .where(and(await isCardOnSale(shop), name ? sql`strpos(lower(${card_types.name}), ${name.toLowerCase()}) > 0` : undefined))
    .orderBy(asc(card_types.sort), asc(card_types.id))
  const ids = idsOf(found)
  const contents = ids.length
    ? await shop.tx
        .select({ card_id: card_items.card_id, number: card_items.number, number_type: card_items.number_type, name: shownName() })
        .from(card_items)
        .innerJoin(product, eq(product.id, card_items.product_id))
        .where(inArray(card_items.card_id, ids))
        .orderBy(card_items.product_id)
    : []
  const list = found.map(card => ({
    ...card,
    products: contents
      .filter(({ card_id }) => card_id === card.id)
      .map(({ name, number, number_type }) => ({ product: { name }, number, number_type })),
  })) as RuledCard[]
  return { list, ...(!name && allIds(found)) }
}

export default calls<Pick<RuleCalls, '/productSet/list' | '/productSet/list1'>>({
  '/productSet/list': {
    right: 'commissionSetting',
    input: z.object({
      ...page,
      type: kind,
      type_data: kind,
      name: text(100),
    }),
    run: items,
  },
  '/productSet/list1': { right: 'commissionSetting', input: z.object({ name: text(100) }), run: cards },
})
