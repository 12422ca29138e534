// Prices a bill by what the shop has on record: a few queries, however long the bill is.
import type { Id } from '@velmora/contract/wire'
import { and, eq, gt, inArray, isNull, lte, ne, or, sql } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { labels, product } from '../items/schema'
import { coupon, coupon_product, full_minus, users_coupon } from '../marketing/schema'
import { level_items, levels, users, users_card, users_card_product } from '../members/schema'
import { refuse, unknown, type Shop } from '../platform/shop'
import { isVisible } from '../platform/visible'
import type { Card, Grade, Member, OwnPrice } from './book'
import { priceBill } from './price'
import { couponScope } from './settings'
import type { Bill, Item, Label, MemberCoupon, Offer, Quote } from './types'

/** Changes nothing. Refuses a chosen card that cannot pay, and counts that do not suffice. */
export async function quote(shop: Shop, bill: Bill): Promise<Quote> {
  const byCounts = bill.from === 'count' || bill.from === 'batch'
  const ids = bill.lines.flatMap(line => line.product_id ?? [])
  const addons = bill.lines.flatMap(line => line.addons)
  const quote = priceBill(bill, {
    items: new Map(ids.length ? await itemsOf(shop, ids) : []),
    labels: new Map(addons.length ? await labelsOf(shop, addons) : []),
    member: bill.users_id && !bill.guest ? await memberOf(shop, bill, bill.users_id, ids) : undefined,
    offers: byCounts ? [] : await offersOf(shop, bill),
    coupon_scope: bill.card === 'none' || byCounts || (await couponScope(shop)),
  })
  if (byCounts && quote.lines.some(line => !line.use_card)) refuse('剩余次数不足')
  return quote
}

async function itemsOf(shop: Shop, ids: Id[]): Promise<[Id, Item][]> {
  const { id, type, name, attr_name, price, vip_price, cost } = product
  const found = await shop.tx
    .select({ id, type, name, attr_name, image: sql<string>`coalesce(${product.images} ->> 0, '')`, price, vip_price, cost })
    .from(product)
    .where(and(inArray(id, ids), isVisible(shop, 'product', product.store_id)))
  if (found.length < new Set(ids).size) refuse(unknown)
  return found.map(item => [item.id, item])
}

async function labelsOf(shop: Shop, ids: Id[]): Promise<[Id, Label][]> {
  const { id, name, price } = labels
  const found = await shop.tx
    .select({ id, name, price })
    .from(labels)
    .where(and(inArray(id, ids), isVisible(shop, 'product', labels.store_id)))
  if (found.length < new Set(ids).size) refuse(unknown)
  return found.map(label => [label.id, label])
}

async function memberOf(shop: Shop, bill: Bill, id: Id, ids: Id[]): Promise<Member> {
  const now = shop.now()
  const { money, valid_date, money_reward } = users
  const [member] = await shop.tx
    .select({ money, valid_date, money_reward, grade: levels })
    .from(users)
    .leftJoin(levels, and(eq(levels.id, users.level_id), isNull(levels.deleted_at), or(isNull(users.level_finishtime), gt(users.level_finishtime, now))))
    .where(and(eq(users.id, id), isNull(users.deleted_at), isVisible(shop, 'users', users.store_id)))
  if (!member) refuse(unknown)
  const expired = member.valid_date !== null && member.valid_date <= now
  if (expired && bill.card === 'balance') refuse('卡项已过期')
  return {
    money_reward: member.money_reward,
    grade: member.grade ? await gradeOf(shop, member.grade, ids) : undefined,
    cards: bill.card === 'none' ? [] : await cardsOf(shop, bill, id, ids, expired || member.money.startsWith('-') ? '0.00' : member.money),
    coupons: bill.from === 'count' || bill.from === 'batch' ? [] : await couponsOf(shop, bill, id),
  }
}

async function gradeOf(shop: Shop, grade: typeof levels.$inferSelect, ids: Id[]): Promise<Grade> {
  const own = await shop.tx.select().from(level_items).where(and(eq(level_items.level_id, grade.id), inArray(level_items.product_id, ids)))
  return { ...grade, items: pricesOf(own) }
}

const pricesOf = (own: (OwnPrice & { product_id: Id })[]) => new Map(own.map(one => [one.product_id, one]))

/** The cards that may pay the bill. */
async function cardsOf({ tx, now }: Shop, bill: Bill, users_id: Id, ids: Id[], balance: string): Promise<Card[]> {
  const boxes = bill.lines.flatMap(line => line.box ?? [])
  const chosen = typeof bill.card === 'number' ? [bill.card, ...boxes] : boxes
  const kinds = bill.card === 'auto' ? [1, 2, 3, 4, 7] : bill.card === 'balance' ? [2] : []
  const rows = await tx
    .select({ card: users_card, item: users_card_product })
    .from(users_card)
    .leftJoin(
      users_card_product,
      and(eq(users_card_product.users_card_id, users_card.id), or(inArray(users_card_product.product_id, ids), inArray(users_card.id, boxes))),
    )
    .where(and(eq(users_card.users_id, users_id), isNull(users_card.deleted_at), or(inArray(users_card.card_type, kinds), inArray(users_card.id, chosen))))
    .orderBy(users_card.id, users_card_product.id)

  const cards = new Map<Id, Card>()
  for (const { card, item } of rows) {
    const ended = card.end_time !== null && card.end_time <= now()
    if (chosen.includes(card.id)) {
      if (ended) refuse('该会员会员卡已到期')
      if (card.suspend_time) refuse('该会员会员卡已暂停计时')
    } else if (ended || card.suspend_time) continue
    const { discount = 100, product_set = [] } = card.card
    const use_money = card.card_type === 2 ? balance : card.use_money
    if (!cards.has(card.id)) cards.set(card.id, { ...card, use_money, discount, prices: pricesOf(product_set), items: [] })
    if (item) cards.get(card.id)!.items.push(item)
  }
  if (chosen.some(id => !cards.has(id))) refuse(unknown)
  return [...cards.values()]
}

async function couponsOf(shop: Shop, bill: Bill, users_id: Id): Promise<MemberCoupon[]> {
  const rows = await shop.tx
    .select({ held: users_coupon, coupon, product: { id: product.id, name: product.name } })
    .from(users_coupon)
    .innerJoin(coupon, eq(coupon.id, users_coupon.coupon_id))
    .leftJoin(coupon_product, eq(coupon_product.coupon_id, coupon.id))
    .leftJoin(product, eq(product.id, coupon_product.product_id))
    .where(
      and(
        eq(users_coupon.users_id, users_id),
        isNull(users_coupon.used_at),
        isNull(users_coupon.deleted_at),
        holds(shop, bill, users_coupon.start_time, users_coupon.expire_time),
      ),
    )
    .orderBy(users_coupon.id)
  const coupons = new Map<Id, MemberCoupon>()
  for (const { held, coupon, product } of rows) {
    if (!coupons.has(held.id)) {
      const { id, coupon_id, start_time, expire_time } = held
      coupons.set(id, { ...coupon, id, coupon_id, start_time, expire_time, products: [] })
    }
    if (product && !(coupon.type === 3 && coupon.product_use === 2)) coupons.get(held.id)!.products.push(product)
  }
  return [...coupons.values()]
}

async function offersOf(shop: Shop, bill: Bill): Promise<Offer[]> {
  const { id, full, minus, start_time, end_time } = full_minus
  return shop.tx
    .select({ id, full, minus, start_time, end_time })
    .from(full_minus)
    .where(and(eq(full_minus.store_id, shop.store), ne(full_minus.status, 2), isNull(full_minus.deleted_at), holds(shop, bill, start_time, end_time)))
    .orderBy(id)
}

/** What was valid when the bill was opened still counts. */
function holds(shop: Shop, bill: Bill, start: PgColumn, end: PgColumn) {
  const moments = [shop.now(), bill.created_at ?? []].flat()
  return or(...moments.map(moment => and(or(isNull(start), lte(start, moment)), or(isNull(end), gt(end, moment)))))
}
