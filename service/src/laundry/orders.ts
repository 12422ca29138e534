// Clothes in the shop: whose they are, and how they are handed back.
import type { GarmentAddon, LaundryGarment, LaundryOrder, LaundryOrderCalls, LaundryOrderStatus } from '@velmora/contract/laundry/orders'
import type { Id, Money } from '@velmora/contract/wire'
import { and, asc, eq, exists, inArray, or, sql } from 'drizzle-orm'
import { z } from 'zod'
import { product } from '../items/schema'
import { membersFoundBy } from '../members/profile/list'
import { shownMobile } from '../members/profile/record'
import { users } from '../members/schema'
import { inChain } from '../platform/chain'
import { pageOf } from '../platform/database/lists'
import { timeText } from '../platform/dates'
import { calls } from '../platform/http/calls'
import { id, joinedIds, oneOrTwo, page, readIds, text } from '../platform/input'
import { asMoney, Decimal, sum } from '../platform/money'
import { store } from '../platform/schema'
import { notFound, refuse, type Shop } from '../platform/shop'
import { hangerName } from './hangers'
import { clothes_garment, clothes_hanger, clothes_order, clothes_stand } from './schema'

export const source = 'clothes_order'
const takenBack = 2

type Garment = typeof clothes_garment.$inferSelect

export const priceOf = (addons: GarmentAddon[]): Money => asMoney(sum(addons.map(({ price }) => price)))

export const ownOrder = ({ store }: Shop, id: Id) => and(eq(clothes_order.id, id), eq(clothes_order.store_id, store))

/** Waits for whoever has the same order open. */
export async function lockOrder(shop: Shop, id: Id) {
  const [order] = await shop.tx.select().from(clothes_order).where(ownOrder(shop, id)).for('no key update')
  return order ?? refuse(notFound)
}

const member = { id: users.id, name: users.name, mobile: users.mobile }

type Row = { order: typeof clothes_order.$inferSelect; user: LaundryOrder['user']; total: Money }

const shown = (shop: Shop, { order, user, total }: Row): LaundryOrder => ({
  id: order.id,
  total,
  clothes_count: order.clothes_count,
  took_number: order.took_number,
  created_at: timeText(order.created_at),
  old_price: order.old_price,
  real_price: order.real_price,
  payment_status: order.payment_status ? 1 : 0,
  status: order.status,
  user: user && { ...user, mobile: shownMobile(shop, user.mobile) },
})

const addonsPrice = sql`(select coalesce(sum((addon->>'price')::numeric), 0) from jsonb_array_elements(addons) addon)`
const total = sql<Money>`(select sum(price + ${addonsPrice}) from ${clothes_garment} where order_id = ${clothes_order.id})`

const selectOrders = ({ tx }: Shop) =>
  tx.select({ order: clothes_order, user: member, total }).from(clothes_order).leftJoin(users, eq(users.id, clothes_order.users_id))

async function ordersOf(
  shop: Shop,
  { status, search, ...page }: { status: LaundryOrderStatus; search: string; page: number; limit: number },
) {
  const { tx } = shop
  // Hangers have short numbers, and every other phone number contains them: those are looked for in names alone.
  const short = /^\d{1,3}$/.test(search)
  const called = short
    ? tx
        .select({ id: users.id })
        .from(users)
        .innerJoin(store, eq(store.id, users.store_id))
        .where(and(inChain(shop), sql`strpos(${users.name}, ${search}) > 0`))
    : membersFoundBy(shop, search)
  // Others of a family, and whoever is no member, are named in what is noted of their clothes.
  const noted = tx
    .select({ id: clothes_garment.id })
    .from(clothes_garment)
    .where(and(eq(clothes_garment.order_id, clothes_order.id), sql`strpos(${clothes_garment.remark}, ${search}) > 0`))
  // Or they have a hanger: "20" or "A架-20".
  const hanging = tx
    .select({ id: clothes_garment.order_id })
    .from(clothes_garment)
    .innerJoin(clothes_hanger, eq(clothes_hanger.id, clothes_garment.hanger_id))
    .innerJoin(clothes_stand, eq(clothes_stand.id, clothes_hanger.stand_id))
    .where(
      and(
        eq(clothes_stand.store_id, shop.store),
        // As the index has it.
        sql`${clothes_garment.status} = 0`,
        sql`${search} in (${clothes_hanger.number}::text, ${hangerName})`,
      ),
    )
  const condition = and(
    eq(clothes_order.store_id, shop.store),
    eq(clothes_order.status, status),
    search
      ? or(inArray(clothes_order.users_id, called), inArray(clothes_order.id, hanging), status === 1 && !short ? exists(noted) : undefined)
      : undefined,
  )
  const found = await pageOf(shop, clothes_order, condition, page, { rows: selectOrders(shop) })
  return { ...found, list: found.list.map(row => shown(shop, row)) }
}

async function details(shop: Shop, { id }: { id: Id }) {
  const [order] = await selectOrders(shop).where(ownOrder(shop, id))
  if (!order) refuse(notFound)
  const rows = await shop.tx
    .select({ garment: clothes_garment, type: product.type, hanger: sql<string>`coalesce(${hangerName}, '')` })
    .from(clothes_garment)
    .innerJoin(product, eq(product.id, clothes_garment.product_id))
    .leftJoin(clothes_hanger, eq(clothes_hanger.id, clothes_garment.hanger_id))
    .leftJoin(clothes_stand, eq(clothes_stand.id, clothes_hanger.stand_id))
    .where(eq(clothes_garment.order_id, id))
    .orderBy(asc(clothes_garment.id))
  return { ...shown(shop, order), products: rows.map(({ garment, type, hanger }) => garmentRecord({ ...garment, type }, hanger)) }
}

function garmentRecord(garment: Garment & Pick<LaundryGarment, 'type'>, stand_number_text: string): LaundryGarment {
  const { store_id: _, order_id: __, agreed: ___, hanger_id, price, addons, ...record } = garment
  const addon_price = priceOf(addons)
  return {
    ...record,
    addons,
    addon_price,
    stand_number_text,
    number: 1,
    price: asMoney(new Decimal(price).plus(addon_price)),
    stand_number: hanger_id ?? '',
  }
}

/** Hands garments back. The last ones of an order that has not been paid stay. */
async function handBack(shop: Shop, { products_id, order_id }: { products_id: string; order_id: Id }) {
  const { tx } = shop
  const order = await lockOrder(shop, order_id)
  const given = await tx
    .update(clothes_garment)
    .set({ status: takenBack })
    .where(and(eq(clothes_garment.order_id, order_id), inArray(clothes_garment.id, readIds(products_id)), eq(clothes_garment.status, 0)))
    .returning({ id: clothes_garment.id })
  if (!given.length) refuse('衣物已被取走')
  const took_number = order.took_number + given.length
  const all = took_number === order.clothes_count
  if (all && !order.payment_status) refuse('订单未支付，请先结账')
  await tx
    .update(clothes_order)
    .set({ took_number, status: all ? 2 : 1 })
    .where(eq(clothes_order.id, order_id))
  return null
}

export default calls<LaundryOrderCalls>({
  '/clothes/list': {
    right: 'deductCard',
    input: z.object({ ...page, status: oneOrTwo, search: text(50) }),
    run: ordersOf,
  },
  '/clothes/detail': { right: 'deductCard', input: z.object({ id }), run: details },
  '/clothes/takeClothes': {
    writes: true,
    right: 'deductCard',
    input: z.object({
      order_id: id,
      products_id: joinedIds,
    }),
    run: handBack,
  },
})
