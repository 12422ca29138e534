// Where a store has delivered what it buys.
import type { StoreAddress, SupplyAddressCalls } from '@velmora/contract/mall/supply-addresses'
import type { Id } from '@velmora/contract/wire'
import { and, desc, eq } from 'drizzle-orm'
import { z } from 'zod'
import { deleteRow, ownRows, saveRow } from '../platform/database/rows'
import { calls } from '../platform/http/calls'
import { flag, id, maybe, text } from '../platform/input'
import { notFound, refuse, type Shop } from '../platform/shop'
import { supply_address } from './schema'

/** The store's default address comes first. */
export function addressesOf(shop: Shop, id?: Id): Promise<StoreAddress[]> {
  const { name, mobile, province, city, area, address, is_default } = supply_address
  return shop.tx
    .select({ id: supply_address.id, name, mobile, province, city, area, address, is_default })
    .from(supply_address)
    .where(and(ownRows(shop, supply_address), id ? eq(supply_address.id, id) : undefined))
    .orderBy(desc(is_default), desc(supply_address.id))
}

async function saveAddress(shop: Shop, { id, ...address }: Omit<StoreAddress, 'id'> & { id?: Id }) {
  if (address.is_default) await shop.tx.update(supply_address).set({ is_default: 0 }).where(ownRows(shop, supply_address))
  await saveRow(shop, supply_address, id, address)
  return null
}

export default calls<SupplyAddressCalls>({
  '/storeAddress/list': { admin: true, input: z.object({}), run: async shop => ({ data: await addressesOf(shop) }) },
  '/storeAddress/info': {
    admin: true,
    input: z.object({ id }),
    run: async (shop, { id }) => (await addressesOf(shop, id))[0] ?? refuse(notFound),
  },
  '/storeAddress/post': {
    writes: true,
    admin: true,
    input: z.object({
      id: maybe(id),
      name: text(50, 1, '收件人姓名'),
      mobile: text(20),
      province: text(50),
      city: text(50),
      area: text(50),
      address: text(200, 1, '请填写详细地址'),
      is_default: flag,
    }),
    run: saveAddress,
  },
  '/storeAddress/del': { writes: true, admin: true, input: z.object({ id }), run: (shop, { id }) => deleteRow(shop, supply_address, id) },
})
