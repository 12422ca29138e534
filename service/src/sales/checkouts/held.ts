// Bills put aside to be finished later. Settling one removes it.
import type { HeldBillCalls, HeldForm, HeldOrder, HeldStaff } from '@velmora/contract/sales/held'
import type { Id, PagedList } from '@velmora/contract/wire'
import { and, eq, inArray, sql } from 'drizzle-orm'
import { z } from 'zod'
import { firstImage, labels, product } from '../../items/schema'
import { memberRecords } from '../../members/profile/record'
import { users } from '../../members/schema'
import { pageOf } from '../../platform/database/lists'
import { idsOf, ownRows } from '../../platform/database/rows'
import { timeText } from '../../platform/dates'
import { calls, type Read } from '../../platform/http/calls'
import { flag, id, json, lines, money, oneOrTwo, optionalId, page, text } from '../../platform/input'
import { notFound, refuse, type Shop } from '../../platform/shop'
import { staff } from '../../staff/schema'
import { stash } from '../schema'
import { isSettled } from '../settle/write-record'

const staffs = json(lines(z.object({ id, is_zd: flag, self: flag })), [])

export default calls<HeldBillCalls>({
  '/stash/create': {
    writes: true,
    right: ['consume', 'cash'],
    input: z.object({
      id: optionalId,
      type: oneOrTwo,
      user_id: optionalId,
      products: json(lines(z.object({ product_id: id, number: money.transform(Number), addons: json(lines(id), []), staffs })), []),
      money,
      staffs,
      deposits: json(lines(id), []),
      order_no: text(50),
      car_number: text(20),
      remark: text(500),
      order_remark: text(500),
    }),
    run: hold,
  },
  '/stash/list': { input: z.object(page), run: heldOrders },
  '/stash/delete': { writes: true, right: ['consume', 'cash'], input: z.object({ id }), run: throwAway },
})

const ownHeld = (shop: Shop) => ownRows(shop, stash)

async function hold(shop: Shop, { id, user_id, products = [], ...fields }: Read<HeldForm>) {
  const { tx, store, now } = shop
  if (!products.length && !(Number(fields.money) > 0)) refuse('请先添加商品')
  if (user_id) {
    const [member] = await tx
      .select({ id: users.id })
      .from(users)
      .where(and(eq(users.id, user_id), ownRows(shop, users, 'users')))
    if (!member) refuse(notFound)
  }
  const values = { ...fields, products, type: fields.type ?? 1, users_id: user_id }
  const updated = id
    ? await tx
        .update(stash)
        .set(values)
        .where(and(eq(stash.id, id), ownHeld(shop)))
        .returning({ id: stash.id })
    : []
  if (updated[0]) return updated[0]
  const existing = id && (await tx.$count(stash, and(eq(stash.id, id), eq(stash.store_id, store))))
  if (existing && (await isSettled(tx, 'stash', id))) refuse('该订单已结账')
  const [made] = await tx
    .insert(stash)
    .values({ ...values, store_id: store, created_at: now() })
    .returning({ id: stash.id })
  return made!
}

async function throwAway(shop: Shop, { id }: { id: Id }) {
  await shop.tx
    .update(stash)
    .set({ deleted_at: shop.now() })
    .where(and(eq(stash.id, id), ownHeld(shop)))
  return null
}

/** Takes a bill off the list to settle it. One that was thrown away can still be paid: a phone had it open. */
export async function takeHeld({ tx, store, now }: Shop, id: Id): Promise<Id | undefined> {
  const [taken] = await tx
    .update(stash)
    .set({ deleted_at: now() })
    .where(and(eq(stash.id, id), eq(stash.store_id, store)))
    .returning({ id: stash.id })
  return taken?.id
}

async function heldOrders(shop: Shop, sent: { page?: number; limit?: number }): Promise<PagedList<HeldOrder>> {
  const { tx } = shop
  const { list: rows, ...paging } = await pageOf(shop, stash, ownHeld(shop), sent)
  const members = await memberRecords(
    shop,
    rows.flatMap(row => row.users_id ?? []),
  )

  const lines = rows.flatMap(row => row.products)
  const people = rows.flatMap(row => [...row.staffs, ...row.products.flatMap(line => line.staffs)])
  const { id, uuid, type, name, attr_name, price } = product
  const items = await tx
    .select({ id, uuid, type: sql<1 | 2>`${type}`, name, attr_name, price, image: firstImage() })
    .from(product)
    .where(
      and(
        inArray(
          id,
          lines.map(line => line.product_id),
        ),
        ownRows(shop, product, 'product'),
      ),
    )
  const added = await tx
    .select({ id: labels.id, name: labels.name, price: labels.price })
    .from(labels)
    .where(
      and(
        inArray(
          labels.id,
          lines.flatMap(line => line.addons),
        ),
        ownRows(shop, labels, 'product'),
      ),
    )
  const employees = await tx
    .select({ id: staff.id, name: staff.name, job_id: staff.job_id })
    .from(staff)
    .where(and(inArray(staff.id, idsOf(people)), ownRows(shop, staff, 'commission')))
  const shownStaff = (all: HeldStaff[]) =>
    all.flatMap(({ id, is_zd, self }) => {
      const staff = employees.find(one => one.id === id)
      return staff ? { is_zd, self, staff } : []
    })

  const list = rows.map((row): HeldOrder => ({
    id: row.id,
    type: row.type === 2 ? 2 : 1,
    order_no: row.order_no,
    car_number: row.car_number,
    remark: row.remark,
    order_remark: row.order_remark,
    created_at: timeText(row.created_at),
    money: row.money,
    deposits: row.deposits,
    user_id: row.users_id,
    user: members.find(member => member.id === row.users_id) ?? null,
    order_products: row.products.map(line => ({
      number: line.number,
      product: items.find(item => item.id === line.product_id) ?? null,
      addons: added.filter(label => line.addons.includes(label.id)),
      staffs: shownStaff(line.staffs).map(({ staff, is_zd, self }) => ({
        staff_id: staff.id,
        name: staff.name,
        job_id: staff.job_id,
        is_zd,
        self,
      })),
    })),
    staffs: shownStaff(row.staffs),
  }))
  return { ...paging, list }
}
