// What the delivery of an order costs, and who brings it.
import { FreightId, type CourierCompany, type FreightCalls, type FreightTemplate } from '@velmora/contract/mall/freight'
import type { Right } from '@velmora/contract/rights'
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, getTableColumns, inArray, isNull } from 'drizzle-orm'
import { z } from 'zod'
import { product } from '../items/schema'
import { pageOf } from '../platform/database/lists'
import { deleteRow, ownRows, saveRow } from '../platform/database/rows'
import { calls } from '../platform/http/calls'
import { id, maybe, money, page, text, units } from '../platform/input'
import { asMoney, Decimal, sum } from '../platform/money'
import { notFound, refuse, type Shop } from '../platform/shop'
import { mall_courier, mall_freight } from './schema'

const { store_id: _store, created_at: _made, deleted_at: _gone, ...template } = getTableColumns(mall_freight)
const { store_id, created_at, deleted_at, ...courier } = getTableColumns(mall_courier)

const nothing = { first_piece: 0, first_money: '0.00', add_piece: 1, add_money: '0.00', free_num: 0 }
/** Every store has these two. */
const builtIn: FreightTemplate[] = [
  { id: FreightId.free, name: '包邮', ...nothing },
  { id: FreightId.fetched, name: '到店核销', ...nothing },
]

type Rates = Omit<FreightTemplate, 'id' | 'name'>

function freightFor({ first_piece, first_money, add_piece, add_money, free_num }: Rates, pieces: number): Money {
  if (free_num && pieces >= free_num) return '0.00'
  const steps = Math.ceil(Math.max(0, pieces - first_piece) / add_piece)
  return asMoney(new Decimal(first_money).plus(new Decimal(add_money).times(steps)))
}

/** What goods cost together that are sent at once: those with the same template are counted as one. */
export async function freightOf({ tx }: Shop, goods: { freight_id: Id | null; number: number }[]): Promise<Money> {
  const ids = [...new Set(goods.flatMap(({ freight_id }) => freight_id || []))]
  const templates = ids.length ? await tx.select().from(mall_freight).where(inArray(mall_freight.id, ids)) : []
  const pieces = (id: Id) => goods.reduce((pieces, { freight_id, number }) => pieces + (freight_id === id ? number : 0), 0)
  return asMoney(sum(templates.map(template => freightFor(template, pieces(template.id)))))
}

async function listFreight(shop: Shop, query: { page: number; limit: number }) {
  const rows = shop.tx.select(template).from(mall_freight)
  const { list, ...paging } = await pageOf(shop, mall_freight, ownRows(shop, mall_freight), query, { rows })
  return { list: { ...paging, data: query.page === 1 ? [...builtIn, ...list] : list } }
}

/** Items that a chain shares keep the template of the store that chose it. */
async function freightInfo(shop: Shop, sent: { id: Id }) {
  const [info] = await shop.tx
    .select(template)
    .from(mall_freight)
    .where(and(ownRows(shop, mall_freight, 'product'), eq(mall_freight.id, sent.id)))
  return { info: info ?? refuse(notFound) }
}

async function saveFreight(shop: Shop, { id, ...fields }: Rates & { id?: Id; name: string }): Promise<null> {
  await saveRow(shop, mall_freight, id, fields)
  return null
}

async function deleteFreight(shop: Shop, sent: { id: Id }): Promise<null> {
  // First, so that nobody learns which of the other stores' templates are used.
  await deleteRow(shop, mall_freight, sent.id)
  const used = await shop.tx.$count(product, and(eq(product.freight_id, sent.id), isNull(product.deleted_at)))
  if (used) refuse(`删除失败，有${used}个商品正在使用该模板`)
  return null
}

async function courierInfo(shop: Shop, sent: { id: Id }) {
  const [info] = await shop.tx
    .select(courier)
    .from(mall_courier)
    .where(and(ownRows(shop, mall_courier), eq(mall_courier.id, sent.id)))
  return { info: info ?? refuse(notFound) }
}

async function saveCourier(shop: Shop, { id, ...fields }: Omit<CourierCompany, 'id'> & { id?: Id }): Promise<null> {
  await saveRow(shop, mall_courier, id, fields)
  return null
}

/** The mall's goods are sent at these rates, and those of activities. */
const sells: Right[] = ['dealSetting', 'productShelves', 'haggleEvent', 'groupBuyEvent', 'secondKillEvent']

export default calls<FreightCalls>({
  '/shop/freight': { input: z.object(page), run: listFreight },
  '/shop/freight/info': { input: z.object({ id }), run: freightInfo },
  '/shop/freight/post': {
    writes: true,
    right: sells,
    input: z.object({
      id: maybe(id),
      name: text(50, 1, '请输入模板名称'),
      first_piece: units,
      first_money: money,
      add_piece: units.transform(steps => steps || 1),
      add_money: money,
      free_num: units,
    }),
    run: saveFreight,
  },
  '/shop/freight/del': { writes: true, right: ['dealSetting', 'productShelves'], input: z.object({ id }), run: deleteFreight },
  '/store/logistics/all': {
    run: async shop => ({
      all: await shop.tx.select(courier).from(mall_courier).where(ownRows(shop, mall_courier)).orderBy(mall_courier.id),
    }),
  },
  '/store/logistics/info': { input: z.object({ id }), run: courierInfo },
  '/store/logistics/post': {
    writes: true,
    right: ['logistics', 'shipment'],
    input: z.object({ id: maybe(id), name: text(50, 1, '请输入物流名称'), contact: text(50), mobile: text(20), remark: text(200) }),
    run: saveCourier,
  },
  '/store/logistics/del': {
    writes: true,
    right: ['logistics', 'shipment'],
    input: z.object({ id }),
    run: (shop, { id }) => deleteRow(shop, mall_courier, id),
  },
})
