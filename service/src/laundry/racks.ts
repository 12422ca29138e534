// The racks on which garments wait, hanger by hanger.
import type { LaundrySettingCalls } from '@velmora/contract/laundry/settings'
import type { Id } from '@velmora/contract/wire'
import { and, between, desc, eq, isNotNull, sql } from 'drizzle-orm'
import { z } from 'zod'
import { product, product_class } from '../items/schema'
import { checkRow, deleteRow, ownRows, saveRow } from '../platform/database/rows'
import { calls } from '../platform/http/calls'
import { filled, id, maybe, optionalId, text, units } from '../platform/input'
import { needRight, refuse, type Shop } from '../platform/shop'
import { clothes_assignment, clothes_garment, clothes_hanger, clothes_stand, clothes_place } from './schema'

async function categoriesOf(shop: Shop) {
  const { id, name } = clothes_place
  const rows = await shop.tx.select({ id, name }).from(clothes_place).where(ownRows(shop, clothes_place)).orderBy(id)
  return rows.map(row => ({ ...row, image: '' }))
}

async function saveCategory(shop: Shop, { id, name }: { id?: Id; name: string }) {
  if (!id) needRight(shop, 'memberLevel')
  await saveRow(shop, clothes_place, id, { name })
  return null
}

async function deleteCategory(shop: Shop, { id }: { id: Id }) {
  const full = await shop.tx.$count(clothes_stand, and(ownRows(shop, clothes_stand), eq(clothes_stand.class_id, id)))
  if (full) refuse('请先删除该类别下的存放处')
  await shop.tx
    .delete(clothes_assignment)
    .where(and(eq(clothes_assignment.store_id, shop.store), eq(clothes_assignment.stand_class_id, id)))
  return deleteRow(shop, clothes_place, id)
}

/** Garments in the shop that hang there. */
const hanging = sql`exists (select from ${clothes_garment} where hanger_id = ${clothes_hanger.id} and status = 0)`

async function racksOf(shop: Shop, { class_id, product_id }: { class_id?: Id; product_id?: Id }) {
  const { tx, store } = shop
  const meant = sql`exists (
    select from ${clothes_assignment} join ${product} on ${product.class_id} = product_class_id
    where ${clothes_assignment.store_id} = ${store} and stand_class_id = ${clothes_stand.class_id} and ${product.id} = ${product_id ?? 0})`
  const { id, name, start, end } = clothes_stand
  const racks = await tx
    // A rack has all hangers of its range, and may have thousands.
    .select({ id, class_id: clothes_stand.class_id, name, start, end, hangers: sql<Id[]>`json_agg(${clothes_hanger.id} order by number)` })
    .from(clothes_stand)
    // Those that a shorter range has left behind keep their ids.
    .innerJoin(clothes_hanger, and(eq(clothes_hanger.stand_id, id), between(clothes_hanger.number, start, end)))
    .where(and(ownRows(shop, clothes_stand), class_id ? eq(clothes_stand.class_id, class_id) : undefined))
    .groupBy(id)
    .orderBy(desc(meant), id)
  const { hanger_id, status, store_id } = clothes_garment
  const inUse = await tx
    .select({ hanger_id })
    .from(clothes_garment)
    .where(and(eq(store_id, store), eq(status, 0), isNotNull(hanger_id)))
  const taken = new Set(inUse.map(garment => garment.hanger_id))
  return racks.map(({ hangers, ...rack }) => ({
    ...rack,
    image: '',
    numbers: hangers.map((id, place) => ({ id, number: rack.start + place, free: !taken.has(id) })),
  }))
}

async function saveRack(shop: Shop, { id, ...rack }: { id?: Id; class_id: Id; name: string; start: number; end: number }) {
  const { tx } = shop
  const { start, end } = rack
  if (!id) needRight(shop, 'memberLevel')
  if (end < start) refuse('终止挂衣号不能小于起始挂衣号')
  if (end - start >= 10_000) refuse('一个存放处最多10000个衣架')
  await checkRow(shop, clothes_place, rack.class_id)
  const stand_id = await saveRow(shop, clothes_stand, id, rack)
  await refuseHanging(shop, stand_id, sql`number not between ${start} and ${end}`)
  await tx.execute(sql`
    insert into ${clothes_hanger} (stand_id, number) select ${stand_id}, number from generate_series(${start}::int, ${end}::int) as number
    on conflict do nothing`)
  return null
}

async function refuseHanging({ tx }: Shop, stand_id: Id, condition = sql`true`) {
  const [taken] = await tx
    .select({ number: clothes_hanger.number })
    .from(clothes_hanger)
    .where(and(eq(clothes_hanger.stand_id, stand_id), condition, hanging))
    .orderBy(clothes_hanger.number)
    .limit(1)
  if (taken) refuse(`${taken.number}号衣架上还有衣物`)
}

async function deleteRack(shop: Shop, { id }: { id: Id }) {
  await deleteRow(shop, clothes_stand, id)
  await refuseHanging(shop, id)
  return null
}

async function assignmentsOf(shop: Shop) {
  const { id, name } = product_class
  return shop.tx
    .select({ id, name, stand_class_id: sql<Id>`coalesce(${clothes_assignment.stand_class_id}, 0)` })
    .from(product_class)
    .leftJoin(clothes_assignment, and(eq(clothes_assignment.product_class_id, id), eq(clothes_assignment.store_id, shop.store)))
    .where(ownRows(shop, product_class, 'product'))
    .orderBy(product_class.sort, id)
}

async function assign(shop: Shop, { product_class_id, stand_class_id }: { product_class_id: Id; stand_class_id: Id | null }) {
  const { tx, store: store_id } = shop
  await checkRow(shop, product_class, product_class_id, 'product')
  await checkRow(shop, clothes_place, stand_class_id)
  const { store_id: store, product_class_id: category } = clothes_assignment
  if (stand_class_id)
    await tx
      .insert(clothes_assignment)
      .values({ store_id, product_class_id, stand_class_id })
      .onConflictDoUpdate({ target: [store, category], set: { stand_class_id } })
  else await tx.delete(clothes_assignment).where(and(eq(store, store_id), eq(category, product_class_id)))
  return null
}

const corrects = 'whoever hangs garments may put the racks right; to add one takes a right'
const hanger = (message: string) => filled(units, message)

type RackCalls = Pick<LaundrySettingCalls, Extract<keyof LaundrySettingCalls, `/clothes/stand/${string}`>>

export default calls<RackCalls>({
  '/clothes/stand/standClassList': { run: categoriesOf },
  '/clothes/stand/standClassForm': {
    writes: true,
    anybody: corrects,
    done: '保存成功',
    input: z.object({ id: maybe(id), name: text(50, 1, '请输入类别名称') }),
    run: saveCategory,
  },
  '/clothes/stand/standClassDelete': { writes: true, anybody: corrects, done: '删除成功', input: z.object({ id }), run: deleteCategory },
  '/clothes/stand/list': { input: z.object({ class_id: maybe(id), product_id: maybe(id) }), run: racksOf },
  '/clothes/stand/form': {
    writes: true,
    anybody: corrects,
    done: '保存成功',
    input: z.object({
      id: maybe(id),
      class_id: filled(id, '请选择所属类别'),
      name: text(50, 1, '请输入名称'),
      start: hanger('请输入起始挂衣号'),
      end: hanger('请输入终止挂衣号'),
    }),
    run: saveRack,
  },
  '/clothes/stand/delete': { writes: true, anybody: corrects, done: '删除成功', input: z.object({ id }), run: deleteRack },
  '/clothes/stand/clothesStandList': { run: assignmentsOf },
  '/clothes/stand/clothesStandForm': {
    writes: true,
    anybody: corrects,
    input: z.object({ product_class_id: id, stand_class_id: optionalId }),
    run: assign,
  },
})
