// Which services and employees can be booked, and who does what.
import type { OfferCalls } from '@velmora/contract/bookings/offers'
import { ProductKind } from '@velmora/contract/codes'
import type { StaffRow } from '@velmora/contract/staff/staff'
import type { Flag, Id, Money } from '@velmora/contract/wire'
import { and, eq, inArray } from 'drizzle-orm'
import { z } from 'zod'
import { onSale } from '../items/catalogue'
import { product, shownName } from '../items/schema'
import { calls } from '../platform/http/calls'
import { flag, id, joinedIds, json, lines, money, readIds } from '../platform/input'
import { notFound, refuse, type Shop } from '../platform/shop'
import { setBookable, staffList } from '../staff/staff'
import { bookable_product, bookableIn, staff_product } from './schema'

type Store = Pick<Shop, 'tx' | 'store'>

/** Those of these services that can be booked here. */
export async function bookableServices(shop: Store, ids: Id[]) {
  return shop.tx
    .select({ id: product.id, name: shownName(), deposit: bookable_product.deposit })
    .from(product)
    .innerJoin(bookable_product, and(eq(bookable_product.product_id, product.id), bookableIn(shop.store)))
    .where(and(await onSale(shop), inArray(product.id, ids)))
}

/** The employees who do all of these services. */
export async function staffFor(shop: Store, services: Id[]): Promise<StaffRow[]> {
  const { list } = await staffList(shop, { is_subscribe: 1, limit: 1000 })
  return list
    .filter(
      ({ subscribe_all_product, staff_product }) =>
        subscribe_all_product || services.every(id => staff_product.some(({ product_id }) => product_id === id)),
    )
    .map(({ subscribe_all_product: _, staff_product: __, ...row }) => row)
}

async function offerServices(shop: Shop, { ids }: { ids: Id[] }) {
  const services = await shop.tx
    .select({ product_id: product.id })
    .from(product)
    .where(and(await onSale(shop), eq(product.type, ProductKind.service), inArray(product.id, ids)))
  if (services.length < new Set(ids).size) refuse(notFound)
  await shop.tx
    .insert(bookable_product)
    .values(services.map(service => ({ ...service, store_id: shop.store })))
    .onConflictDoUpdate({ target: [bookable_product.store_id, bookable_product.product_id], set: { deleted_at: null } })
  return null
}

const offered = (shop: Shop, product_id: Id) => and(bookableIn(shop.store), eq(bookable_product.product_id, product_id))

async function withdrawService(shop: Shop, { id }: { id: Id }) {
  await shop.tx.update(bookable_product).set({ deleted_at: shop.now() }).where(offered(shop, id))
  return null
}

async function setDeposits(shop: Shop, { products }: { products: { product_id: Id; deposit: Money }[] }) {
  for (const { product_id, deposit } of products) {
    const changed = await shop.tx.update(bookable_product).set({ deposit }).where(offered(shop, product_id)).returning()
    if (!changed.length) refuse('有项目已不可预约，请重新加载')
  }
  return null
}

async function chooseServices(shop: Shop, sent: { staff_id: Id; subscribe_all_product: Flag; subscribe_product?: string }) {
  const { staff_id, subscribe_all_product } = sent
  const services = subscribe_all_product ? [] : readIds(sent.subscribe_product)
  await setBookable(shop, [staff_id], { subscribe_all_product })
  if ((await bookableServices(shop, services)).length < services.length) refuse('有项目已不可预约，请重新加载')
  await shop.tx.delete(staff_product).where(eq(staff_product.staff_id, staff_id))
  if (services.length) await shop.tx.insert(staff_product).values(services.map(product_id => ({ staff_id, product_id })))
  return null
}

const ids = z.object({
  ids: json(
    lines(id, 5000).refine(ids => ids.length > 0, notFound),
    [],
  ),
})

export default calls<OfferCalls>({
  '/product/subscribe': { writes: true, right: 'reservationProduct', input: ids, run: offerServices },
  '/product/subscribe/del': { writes: true, right: 'reservationProduct', input: z.object({ id }), run: withdrawService },
  '/subscribe/setDeposit': {
    writes: true,
    right: 'reservationSetting',
    input: z.object({ products: json(lines(z.object({ product_id: id, deposit: money }), 1000), []) }),
    run: setDeposits,
  },
  '/subscribe/staffs': {
    input: z.object({ product_id: joinedIds }).partial(),
    run: (shop, { product_id }) => staffFor(shop, readIds(product_id)),
  },
  '/staff/subscribe': {
    writes: true,
    right: 'reservationStaff',
    input: ids,
    run: (shop, { ids }) => setBookable(shop, ids, { is_subscribe: 1 }),
  },
  '/staff/subscribe/del': {
    writes: true,
    right: 'reservationStaff',
    input: z.object({ id }),
    run: (shop, { id }) => setBookable(shop, [id], { is_subscribe: 0 }),
  },
  '/staff/subscribeProduct': {
    writes: true,
    right: 'reservationStaff',
    input: z.object({ staff_id: id, subscribe_all_product: flag, subscribe_product: joinedIds.optional() }),
    run: chooseServices,
  },
})
