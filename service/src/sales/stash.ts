// Bills put aside to be finished later. Settling one removes it.
import type { HeldForm, HeldOrder, HeldStaff, StashCalls } from '@velmora/contract/stash'
import type { Id, PagedList } from '@velmora/contract/wire'
import { and, desc, eq, inArray, isNull, sql } from 'drizzle-orm'
import { z } from 'zod'
import { labels, product } from '../items/schema'
import { memberRecords } from '../members/record'
import { users } from '../members/schema'
import { calls, type Read } from '../platform/calls'
import { timeText } from '../platform/dates'
import { flag, id, json, money, optionalId, page, text } from '../platform/input'
import { refuse, unknown, type Shop } from '../platform/shop'
import { isVisible } from '../platform/visible'
import { staff } from '../staff/schema'
import { record_source, stash } from './schema'

const staffs = json(z.array(z.object({ id, is_zd: flag, self: flag })), [])

export default calls<StashCalls>({
  '/stash/create': {
    writes: true,
    input: z.object({
      id: optionalId,
      type: z.coerce.number().pipe(z.union([z.literal(1), z.literal(2)])),
      user_id: optionalId,
      products: json(z.array(z.object({ product_id: id, number: money.transform(Number), addons: json(z.array(id), []), staffs })), []),
      money,
      staffs,
      order_no: text(50),
      car_number: text(20),
      remark: text(500),
      order_remark: text(500),
    }),
    run: hold,
  },
  '/stash/list': { input: z.object(page), run: heldOrders },
  '/stash/delete': { writes: true, input: z.object({ id }), run: throwAway },
})

const own = (shop: Shop, id: Id) => and(eq(stash.id, id), eq(stash.store_id, shop.store))

async function hold(shop: Shop, { id, user_id, products = [], ...about }: Read<HeldForm>) {
  const { tx, store, now } = shop
  if (!products.length && !(Number(about.money) > 0)) refuse('请先添加商品')
  if (user_id) {
    const [member] = await tx.select({ id: users.id }).from(users).where(and(eq(users.id, user_id), isNull(users.deleted_at), isVisible(shop, 'users', users.store_id)))
    if (!member) refuse(unknown)
  }
  const values = { ...about, products, type: about.type ?? 1, users_id: user_id }
  const again = id ? await tx.update(stash).set(values).where(own(shop, id)).returning({ id: stash.id }) : []
  if (again[0]) return again[0]
  const settled = id ? await tx.select().from(record_source).where(and(eq(record_source.source, 'stash'), eq(record_source.source_id, id))) : []
  if (settled.length) refuse('该订单已结账')
  const [made] = await tx.insert(stash).values({ ...values, store_id: store, created_at: now() }).returning({ id: stash.id })
  return made!
}

async function throwAway(shop: Shop, { id }: { id: Id }) {
  await shop.tx.delete(stash).where(own(shop, id))
  return null
}

async function heldOrders(shop: Shop, { page = 1, limit = 30 }: { page?: number; limit?: number }): Promise<PagedList<HeldOrder>> {
  const { tx, store } = shop
  const ours = eq(stash.store_id, store)
  const rows = await tx.select().from(stash).where(ours).orderBy(desc(stash.id)).limit(limit).offset((page - 1) * limit)
  const members = await memberRecords(shop, rows.flatMap(held => held.users_id ?? []))

  const lines = rows.flatMap(held => held.products)
  const people = rows.flatMap(held => [...held.staffs, ...held.products.flatMap(line => line.staffs)])
  const { id, uuid, type, name, attr_name, price } = product
  const items = await tx
    .select({ id, uuid, type: sql<1 | 2>`${type}`, name, attr_name, price, image: sql<string>`coalesce(${product.images} ->> 0, '')` })
    .from(product)
    .where(and(inArray(id, lines.map(line => line.product_id)), isNull(product.deleted_at), isVisible(shop, 'product', product.store_id)))
  const added = await tx
    .select({ id: labels.id, name: labels.name, price: labels.price })
    .from(labels)
    .where(and(inArray(labels.id, lines.flatMap(line => line.addons)), isNull(labels.deleted_at), isVisible(shop, 'product', labels.store_id)))
  const employees = await tx
    .select({ id: staff.id, name: staff.name, job_id: staff.job_id })
    .from(staff)
    .where(and(inArray(staff.id, people.map(({ id }) => id)), isNull(staff.deleted_at), isVisible(shop, 'commission', staff.store_id)))
  const served = (all: HeldStaff[]) =>
    all.flatMap(({ id, is_zd, self }) => {
      const staff = employees.find(one => one.id === id)
      return staff ? { is_zd, self, staff } : []
    })

  const list = rows.map((held): HeldOrder => ({
    id: held.id,
    type: held.type === 2 ? 2 : 1,
    order_no: held.order_no,
    car_number: held.car_number,
    remark: held.remark,
    order_remark: held.order_remark,
    created_at: timeText(held.created_at),
    money: held.money,
    user_id: held.users_id,
    user: members.find(member => member.id === held.users_id) ?? null,
    order_products: held.products.map(line => ({
      number: line.number,
      product: items.find(item => item.id === line.product_id) ?? null,
      addons: added.filter(label => line.addons.includes(label.id)),
      staffs: served(line.staffs).map(({ staff, is_zd, self }) => ({ staff_id: staff.id, name: staff.name, job_id: staff.job_id, is_zd, self })),
    })),
    staffs: served(held.staffs),
  }))
  return { list, total: await tx.$count(stash, ours), current_page: page }
}
