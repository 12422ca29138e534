// What an order in the supply mall costs. The phone names the goods, never their prices.
import { SupplyFreight } from '@velmora/contract/codes'
import type { SupplyGoodsLine, SupplyOrderQuote, SupplyQuoteLine } from '@velmora/contract/mall/supply-orders'
import type { Flag, Id } from '@velmora/contract/wire'
import { eq, inArray } from 'drizzle-orm'
import { z } from 'zod'
import { flag, id, json, lines, optionalId, units } from '../platform/input'
import { asMoney, Decimal, sum } from '../platform/money'
import { readSetting, saveSetting } from '../platform/settings'
import { notFound, refuse, type Shop } from '../platform/shop'
import { supply_goods, supply_sku } from './schema'
import { addressesOf } from './supply-addresses'

export const orderedNumber = units.refine(Boolean, '请输入数量')

export const wantedInput = {
  goods: json(lines(z.object({ id, sku_id: id, number: orderedNumber })), []),
  address_id: optionalId,
  selling_data: flag,
}

export interface Wanted {
  goods: SupplyGoodsLine[]
  address_id?: Id | null
  selling_data?: Flag
}

/** Whether couriers collect the payment when they deliver to this store: the platform says so. */
export const courierCollects = async (shop: Pick<Shop, 'tx' | 'store'>): Promise<Flag> =>
  (await readSetting(shop, 'supply_mall', { selling_switch: 0 as Flag })).selling_switch

export const letCourierCollect = (shop: Shop, selling_switch: Flag) => saveSetting(shop, 'supply_mall', { selling_switch })

/** The goods behind the lines, each in a combination that exists and is for sale. */
export async function findGoods({ tx }: Pick<Shop, 'tx'>, sent: SupplyGoodsLine[]): Promise<(SupplyQuoteLine & { freight: string })[]> {
  const { id, name, image, freight_type, freight, shop_on } = supply_goods
  const found = await tx
    .select({ id, name, image, freight_type, freight, shop_on, price: supply_sku.price, sku: { id: supply_sku.id, name: supply_sku.name } })
    .from(supply_sku)
    .innerJoin(supply_goods, eq(supply_goods.id, supply_sku.goods_id))
    .where(
      inArray(
        supply_sku.id,
        sent.map(({ sku_id }) => sku_id),
      ),
    )
  return sent.map(({ id, sku_id, number }) => {
    const { shop_on, ...goods } = found.find(({ sku, ...goods }) => goods.id === id && sku.id === sku_id) ?? refuse(notFound)
    return shop_on ? { ...goods, number } : refuse(`${goods.name}已下架`)
  })
}

/** The freight of one thing is the same for any number of it. */
export async function priceOrder(shop: Shop, { goods, address_id, selling_data }: Wanted): Promise<SupplyOrderQuote> {
  if (!goods.length) refuse('请选择商品')
  if (selling_data && !(await courierCollects(shop))) refuse('本店暂不支持货到付款')
  const found = await findGoods(shop, goods)
  const freights = new Map(found.map(({ id, freight, freight_type }) => [id, freight_type === SupplyFreight.withOrder ? freight : 0]))
  const goods_price = sum(found.map(({ price, number }) => new Decimal(price).times(number)))
  const freight_price = sum([...freights.values()])
  const [address = null] = await addressesOf(shop, address_id ?? undefined)
  return {
    goodsList: found.map(({ freight: _, ...line }) => line),
    goods_price: asMoney(goods_price),
    freight_price: asMoney(freight_price),
    total: asMoney(goods_price.plus(freight_price)),
    address,
  }
}
