// The grades of members: general rates, and items that have a rate or a price of their own.
import type { ProductQuery } from '@velmora/contract/items/products'
import type { LevelCalls, LevelForm, LevelItem, LevelItemOverride, MemberLevel } from '@velmora/contract/members/levels'
import type { Id } from '@velmora/contract/wire'
import { and, eq, inArray, isNull, sql } from 'drizzle-orm'
import { z } from 'zod'
import { listProducts, soldHere } from '../../items/catalogue'
import { kind } from '../../items/kind'
import { addRows } from '../../platform/database/prepared'
import { idsOf, ownRows, saveRow } from '../../platform/database/rows'
import { visible } from '../../platform/database/visible'
import { calls, type Read } from '../../platform/http/calls'
import { chosenIds, flag, id, json, lines, maybe, money, orNull, page, text } from '../../platform/input'
import { needRight, notFound, refuse, type Shop } from '../../platform/shop'
import { level_items, levels, member_log, users } from '../schema'
import { keepPaidGrades } from '../standing'
import { findMembers, recountMembers } from './list'
import { memberRecords } from './record'

const { id: levelId, name, goods_radio, service_radio, zd_radio, zk_switch, self_advance, money: reached } = levels

/** The store's grades, those reached first in front. */
async function levelsOf(shop: Shop, only?: Id): Promise<MemberLevel[]> {
  const rows = await shop.tx
    .select({
      id: levelId,
      name,
      goods_radio,
      service_radio,
      zd_radio,
      zk_switch,
      self_advance,
      money: reached,
      total: shop.tx.$count(level_items, eq(level_items.level_id, levelId)),
    })
    .from(levels)
    .where(and(ownRows(shop, levels, 'users'), only ? eq(levelId, only) : undefined))
    .orderBy(reached, levelId)
  return rows.map(row => ({ ...row, zk_switch: row.zk_switch ? 1 : 0, self_advance: row.self_advance ? 1 : 0 }))
}

/** What a grade has for single items, or for these of them. */
async function overridesOf({ tx }: Shop, level: Id, among?: Id[]): Promise<LevelItemOverride[]> {
  const { product_id, type, price, radio } = level_items
  const rows = await tx
    .select({ product_id, type, price, radio })
    .from(level_items)
    .where(and(eq(level_items.level_id, level), among && inArray(product_id, among)))
    .orderBy(level_items.id)
  return rows.map(row => ({ ...row, type: row.type ? 1 : 0 }))
}

async function levelInfo(shop: Shop, sent: { id: Id }) {
  const [level = refuse(notFound)] = await levelsOf(shop, sent.id)
  return { ...level, products: await overridesOf(shop, sent.id) }
}

async function saveLevel(
  shop: Shop,
  { level_id, product_ids, changed_products, users_ids = '', ...fields }: Read<LevelForm>,
): Promise<null> {
  if (!level_id && !fields.name) refuse(noName)
  const level = await saveRow(shop, levels, level_id, fields, 'users')
  const [saved] = await levelsOf(shop, level)
  if (saved!.self_advance && !Number(saved!.money)) refuse('请输入消费金额')
  if (product_ids) await replaceOverrides(shop, level, product_ids)
  if (changed_products) await replaceOverrides(shop, level, changed_products, true)
  const people = chosenIds.parse(users_ids.split(',').filter(Boolean))
  if (people.length) await giveLevel(shop, level, people)
  // Lists of members offer the grades to filter by.
  recountMembers(shop)
  return null
}

/** An override without a value would give the item away, so it is none. */
async function replaceOverrides(shop: Shop, level_id: Id, sent: LevelItemOverride[], othersStay = false) {
  const { tx, store: store_id } = shop
  const named = inArray(
    level_items.product_id,
    sent.map(row => row.product_id),
  )
  const before = await tx
    .delete(level_items)
    .where(and(eq(level_items.level_id, level_id), othersStay ? named : undefined))
    .returning({ id: level_items.product_id })
  const known = new Set([
    ...(await soldHere(
      shop,
      sent.map(row => row.product_id),
    )),
    ...before.map(row => row.id),
  ])
  const rows = new Map(
    sent
      .filter(({ product_id, type, price, radio }) => known.has(product_id) && Number(type ? price : radio) > 0)
      .map(({ product_id, type, price, radio }) => [
        product_id,
        { store_id, level_id, product_id, type, ...(type ? { price } : { radio }), created_at: shop.now() },
      ]),
  )
  if (rows.size) await tx.insert(level_items).values([...rows.values()])
}

async function giveLevel(shop: Shop, level_id: Id, people: Id[]) {
  needRight(shop, 'mydiscount')
  const chosen = and(inArray(users.id, people), ownRows(shop, users, 'users'))
  await keepPaidGrades(shop, chosen, level_id)
  const others = await shop.tx
    .select({ id: users.id })
    .from(users)
    .where(and(chosen, sql`${users.level_id} is distinct from ${level_id}`))
  await shop.tx.update(users).set({ level_id, level_finishtime: null, grades: [] }).where(chosen)
  await noteGrades(shop, idsOf(others))
}

/** A grade takes something off all that they buy: the log of adjustments says who gave it by hand. */
export async function noteGrades({ tx, store: store_id, admin, now }: Shop, people: Id[]) {
  const rows = await tx
    .select({ users_id: users.id, grade: name })
    .from(users)
    .leftJoin(levels, eq(levelId, users.level_id))
    .where(inArray(users.id, people))
  const entry = { store_id, admin_id: admin.id, field: 'days' as const, type: 35, type_name: '调整等级', created_at: now() }
  await addRows(
    tx,
    member_log,
    rows.map(({ users_id, grade }) => ({ ...entry, users_id, detail: grade ?? '无' })),
  )
}

/** Its members have no grade then. */
async function deleteLevel(shop: Shop, { id }: { id: Id }): Promise<null> {
  await saveRow(shop, levels, id, { deleted_at: shop.now() }, 'users')
  await shop.tx.update(users).set({ level_id: null, level_finishtime: null, grades: [] }).where(eq(users.level_id, id))
  recountMembers(shop)
  return null
}

async function itemsWithPrices(shop: Shop, { level_id, ...query }: ProductQuery & { level_id?: Id }) {
  const { list, ...page } = await listProducts(shop, query)
  const ids = idsOf(list)
  const overrides = level_id && ids.length ? await overridesOf(shop, level_id, ids) : []
  const data = list.map(({ id, type: kind, name, attr_name, image, price }): LevelItem => {
    const { type = null, radio = null, price: ownPrice = null } = overrides.find(row => row.product_id === id) ?? {}
    return { id, type: kind, name, attr_name, image, price, level_set: { type, radio, price: ownPrice } }
  })
  return { list: { data, ...page } }
}

async function membersOf(shop: Shop, query: { page?: number; limit?: number; name?: string }) {
  const stores = await visible(shop, 'users')
  const all = and(inArray(users.store_id, stores), isNull(users.deleted_at))
  const { ids, total = await shop.tx.$count(users, all) } = await findMembers(shop, stores, query)
  return { list: { data: await memberRecords(shop, ids), total, current_page: query.page ?? 1 } }
}

const rate = z.coerce.number('折扣有误').int('折扣最多保留一位小数').min(0, '折扣有误').max(100, '折扣力度不能大于10')
/** 0 would give everything away. */
const generalRate = rate.transform(rate => rate || 100)
const noName = '请输入等级名称'
const overrides = json(lines(z.object({ product_id: id, type: flag, price: orNull(money), radio: orNull(rate) }), 100_000), [])

export default calls<LevelCalls>({
  '/levelSet/levelList': { input: z.object(page), run: shop => levelsOf(shop) },
  '/levelSet/info': { input: z.object({ id }), run: levelInfo },
  '/levelSet/save': {
    writes: true,
    right: 'memberLevel',
    done: '保存成功',
    input: z
      .object({
        level_id: maybe(id),
        name: text(20, 1, noName),
        goods_radio: generalRate,
        service_radio: generalRate,
        zd_radio: generalRate,
        zk_switch: flag,
        self_advance: flag,
        money,
        product_ids: overrides,
        changed_products: overrides,
        users_ids: z.string(),
      })
      .partial(),
    run: saveLevel,
  },
  '/levelSet/del': { writes: true, right: 'memberLevel', input: z.object({ id }), run: deleteLevel },
  '/levelSet/list': {
    right: 'memberLevel',
    input: z.object({ ...page, type: kind, name: text(50).optional(), level_id: maybe(id) }),
    run: itemsWithPrices,
  },
  '/levelSet/usersList': { input: z.object({ ...page, name: text(50).optional() }), run: membersOf },
})
