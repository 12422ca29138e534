// Goods that members leave in the store's keeping. They are theirs, so the stock does not change until another store hands them out.
import { ProductKind } from '@velmora/contract/codes'
import type { DepositBalance, DepositCalls, DepositHistoryEntry } from '@velmora/contract/members/deposits'
import type { Id, PagedList, PageQuery } from '@velmora/contract/wire'
import { and, eq, gt, inArray, ne, sql } from 'drizzle-orm'
import { z } from 'zod'
import { product } from '../../items/schema'
import { pageOf } from '../../platform/database/lists'
import { ownRows } from '../../platform/database/rows'
import { sumOf } from '../../platform/database/sums'
import { timeText } from '../../platform/dates'
import { calls } from '../../platform/http/calls'
import { id, json, lines, oneOrTwo, page, text } from '../../platform/input'
import { Decimal, sum } from '../../platform/money'
import { admin } from '../../platform/schema'
import { notFound, refuse, type Shop } from '../../platform/shop'
import { moveStock } from '../../stock/ledger'
import { lockMember } from '../ledger'
import { readMember } from '../profile/record'
import { deposit, deposit_log } from '../schema'

async function depositsOf(shop: Shop, { user_id }: { user_id: Id }): Promise<DepositBalance[]> {
  await readMember(shop, user_id)
  const rows = await shop.tx
    .select({ number: sumOf(deposit.number), product })
    .from(deposit)
    .innerJoin(product, eq(product.id, deposit.product_id))
    .where(and(eq(deposit.users_id, user_id), gt(deposit.number, '0')))
    .groupBy(product.id)
    .orderBy(product.name, product.id)
  return rows.map(({ number, product: { id, name, attr_name, images, price } }) => ({
    number: Number(number),
    product: { id, name, attr_name, image: images[0] ?? '', price },
  }))
}

interface Deposit {
  user_id: Id
  type: 1 | 2
  products: { id: Id; number: string }[]
  remark?: string
}

type Held = typeof deposit.$inferSelect

/** How much of what he fetches lies in which store. */
function partsOf({ product_id, number }: Held, held: Held[]): Held[] {
  let missing = new Decimal(number)
  const parts = held
    .filter(row => row.product_id === product_id)
    .map(row => {
      const taken = Decimal.min(missing, row.number)
      missing = missing.minus(taken)
      return { ...row, number: taken.toFixed(2) }
    })
  return missing.isZero() ? parts.filter(part => Number(part.number)) : refuse('剩余数量不足')
}

export async function bookDeposit(shop: Shop, { user_id, type, products, remark = '' }: Deposit): Promise<null> {
  const { tx, store, admin, now } = shop
  if (!products.length) refuse('请选择商品')
  await readMember(shop, user_id)
  await lockMember(shop, user_id)
  const numbers = new Map<Id, Decimal>()
  for (const { id, number } of products) numbers.set(id, sum([numbers.get(id) ?? 0, number]))

  const ids = [...numbers.keys()]
  // What lies here is handed out first.
  const held = await tx
    .select()
    .from(deposit)
    .where(and(eq(deposit.users_id, user_id), inArray(deposit.product_id, ids)))
    .orderBy(ne(deposit.store_id, store), deposit.store_id)
  const offered = and(inArray(product.id, ids), eq(product.type, ProductKind.goods), ownRows(shop, product, 'product'))
  // What he has left here he gets back, even if the store has given it up since.
  const known = type === 1 ? await tx.$count(product, offered) : new Set(held.map(row => row.product_id)).size
  if (known < ids.length) refuse(notFound)

  const rows = [...numbers].map(([product_id, number]) => ({ store_id: store, users_id: user_id, product_id, number: number.toFixed(2) }))
  const parts = type === 1 ? rows : rows.flatMap(row => partsOf(row, held))
  await tx
    .insert(deposit)
    .values(parts)
    .onConflictDoUpdate({
      target: [deposit.users_id, deposit.product_id, deposit.store_id],
      set: { number: type === 1 ? sql`${deposit.number} + excluded.number` : sql`${deposit.number} - excluded.number` },
    })
  for (const { store_id, product_id, number } of parts) {
    if (store_id === store) continue
    // He gets this store's own, and the other one keeps his.
    const movement = { product_id, type_name: '取商品', source: 'deposit', source_id: user_id }
    await moveStock({ ...shop, store: store_id }, [{ ...movement, num: number }])
    await moveStock(shop, [{ ...movement, num: `-${number}` }], { sale: true })
  }
  await tx.insert(deposit_log).values(rows.map(row => ({ ...row, type, remark, admin_id: admin.id, created_at: now() })))
  return null
}

async function depositHistory(shop: Shop, { user_id, ...page }: PageQuery & { user_id: Id }): Promise<PagedList<DepositHistoryEntry>> {
  await readMember(shop, user_id)
  const rows = shop.tx
    .select({
      log: deposit_log,
      product: { name: product.name, attr_name: product.attr_name },
      admin: { name: admin.name, is_admin: admin.is_admin },
    })
    .from(deposit_log)
    .leftJoin(admin, eq(admin.id, deposit_log.admin_id))
    .innerJoin(product, eq(product.id, deposit_log.product_id))
  const found = await pageOf(shop, deposit_log, eq(deposit_log.users_id, user_id), page, { rows })
  return {
    ...found,
    list: found.list.map(({ log, product, admin }) => ({
      type: log.type === 1 ? 1 : 2,
      product,
      number: Number(log.number),
      remark: log.remark,
      store_admin: admin && { name: admin.name, is_admin: admin.is_admin ? 1 : 0 },
      created_at: timeText(log.created_at),
    })),
  }
}

const quantity = z
  .preprocess(value => String(value ?? ''), z.string())
  .refine(text => /^\d{1,8}(\.\d{1,2})?$/.test(text) && new Decimal(text).gt(0), '请输入正确的数量')

export default calls<DepositCalls>({
  '/stash/index': { input: z.object({ user_id: id }), run: depositsOf },
  '/stash/form': {
    writes: true,
    anybody: 'everybody at the counter may',
    input: z.object({
      user_id: id,
      type: oneOrTwo,
      products: json(lines(z.object({ id, number: quantity })), []),
      remark: text(2000).optional(),
    }),
    run: bookDeposit,
  },
  '/stash/history': { input: z.object({ ...page, user_id: id }), run: depositHistory },
})
