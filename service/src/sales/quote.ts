// Prices a bill by what the shop has on record.
import type { Id } from '@velmora/contract/wire'
import { refuse, unknown, type Shop } from '../platform/shop'
import type { Book, Card, Member, OwnPrice } from './book'
import { findCards, findCoupons, findItems, findLabels, findMember, findOffers } from './look-up'
import { priceBill } from './price'
import { couponScope } from './settings'
import type { Bill, Line, MemberCoupon, Quote } from './types'

/** Changes nothing. Refuses a chosen card that cannot pay, and counts that do not suffice. */
export async function quote(shop: Shop, bill: Bill): Promise<Quote> {
  const byCounts = bill.from === 'count' || bill.from === 'batch'
  const catalogue = await catalogueOf(shop, bill.lines)
  const quote = priceBill(bill, {
    ...catalogue,
    member: bill.users_id && !bill.guest ? await memberOf(shop, bill, bill.users_id, [...catalogue.items.keys()]) : undefined,
    offers: byCounts ? [] : await findOffers(shop.tx, { store: shop.store, ...moments(shop, bill) }),
    coupon_scope: bill.card === 'none' || byCounts || (await couponScope(shop)),
  })
  if (byCounts && quote.lines.some(line => !line.use_card && Number(line.number))) refuse('剩余次数不足')
  return quote
}

/** What was valid when the bill was opened still counts. */
const moments = (shop: Shop, { created_at }: Bill) => ({ now: shop.now(), opened: created_at ?? shop.now() })

/** What the catalogue says of these lines. */
export async function catalogueOf({ tx, store }: Shop, lines: Pick<Line, 'product_id' | 'addons'>[]): Promise<Pick<Book, 'items' | 'labels'>> {
  const find = async <T extends { id: Id }>(ids: Id[], query: (tx: Shop['tx'], values: Record<string, unknown>) => Promise<T[]>) => {
    const found = ids.length ? await query(tx, { store, ids }) : []
    if (found.length < new Set(ids).size) refuse(unknown)
    return new Map(found.map(row => [row.id, row]))
  }
  return {
    items: await find(lines.flatMap(line => line.product_id ?? []), findItems),
    labels: await find(lines.flatMap(line => line.addons), findLabels),
  }
}

async function memberOf(shop: Shop, bill: Bill, id: Id, ids: Id[]): Promise<Member> {
  const rows = await findMember(shop.tx, { store: shop.store, id, ids, now: shop.now() })
  const [member] = rows
  if (!member) refuse(unknown)
  const { money, valid_date, money_reward, grade } = member
  const expired = valid_date !== null && valid_date <= shop.now()
  if (expired && bill.card === 'balance') refuse('卡项已过期')
  const balance = expired || money.startsWith('-') ? '0.00' : money
  return {
    money_reward,
    grade: grade ? { ...grade, items: pricesOf(rows.flatMap(row => row.own ?? [])) } : undefined,
    cards: bill.card === 'none' ? [] : await cardsOf(shop, bill, id, ids, balance),
    coupons: bill.from === 'count' || bill.from === 'batch' ? [] : await couponsOf(shop, bill, id),
  }
}

const pricesOf = (own: (OwnPrice & { product_id: Id })[]) => new Map(own.map(one => [one.product_id, one]))

/** The kinds of card that pay unless one was chosen. */
const kinds = (card: Bill['card']) => (card === 'auto' ? [1, 2, 3, 4, 7] : card === 'balance' ? [2] : [])

async function cardsOf({ tx, now }: Shop, bill: Bill, id: Id, ids: Id[], balance: string): Promise<Card[]> {
  const chosen = [typeof bill.card === 'number' ? bill.card : [], bill.lines.flatMap(line => line.box ?? [])].flat()
  const cards = new Map<Id, Card>()
  for (const { card, item } of await findCards(tx, { id, ids, chosen, kinds: kinds(bill.card) })) {
    const ended = card.end_time !== null && card.end_time <= now()
    if (chosen.includes(card.id)) {
      if (ended) refuse('该会员会员卡已到期')
      if (card.suspend_time) refuse('该会员会员卡已暂停计时')
      if (bill.from === 'count' && !card.surplus_number) refuse('卡项项目已用尽')
      if (bill.from === 'stored' && card.card_type !== 2 && card.card_type !== 4) refuse(unknown)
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
  const coupons = new Map<Id, MemberCoupon>()
  for (const { held, coupon, product } of await findCoupons(shop.tx, { id: users_id, ...moments(shop, bill) })) {
    const { id, coupon_id, start_time, expire_time } = held
    if (!coupons.has(id)) coupons.set(id, { ...coupon, id, coupon_id, start_time, expire_time, products: [] })
    if (product && !(coupon.type === 3 && coupon.product_use === 2)) coupons.get(id)!.products.push(product)
  }
  return [...coupons.values()]
}
