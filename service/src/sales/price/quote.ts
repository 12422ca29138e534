// Prices a bill by what the shop has on record.
import { CardKind, CouponType } from '@velmora/contract/codes'
import type { Id, Money } from '@velmora/contract/wire'
import { notFound, refuse, type Shop } from '../../platform/shop'
import { rulesOf } from '../rules'
import { couponScope } from '../settings'
import type { Bill, Line, MemberCoupon, Quote } from '../types'
import type { Facts, Card, Member, OwnPrice } from './facts'
import { findCards, findCoupons, findItems, findLabels, findBuyer, findOffers } from './look-up'
import { priceBill } from './price'

/** Changes nothing. Refuses a chosen card that cannot pay, and counts that do not suffice. */
export async function quote(shop: Shop, bill: Bill): Promise<Quote> {
  const { tx, store } = shop
  const countsOnly = rulesOf(bill).cards === 'counts'
  const id = bill.guest ? undefined : bill.users_id
  const now = shop.now()
  const came = bill.came_at ?? now
  // What was valid when the bill was opened still counts.
  const params = {
    store,
    id,
    ids: itemsOn(bill.lines),
    chosen: chosenCards(bill),
    kinds: kinds(bill.card),
    now,
    came,
    opened: bill.ordered_at ?? bill.came_at ?? bill.created_at ?? now,
  }
  // No question waits for the answer of another.
  const [catalogue, member, cards, coupons, offers, coupon_scope] = await Promise.all([
    catalogueOf(shop, bill.lines, countsOnly ? id : undefined, rulesOf(bill).ordered),
    id ? findBuyer(tx, params) : [],
    id && (params.kinds.length || params.chosen.length) ? findCards(tx, params) : [],
    id && !countsOnly ? findCoupons(tx, params) : [],
    bill.ordered_offers ?? (countsOnly ? [] : findOffers(tx, params)),
    bill.card === 'none' || countsOnly || couponScope(shop),
  ])
  const quote = priceBill(bill, {
    ...catalogue,
    member: id ? memberOf(bill, came, member, cards, coupons) : undefined,
    offers,
    coupon_scope,
  })
  // Nothing but its counts can pay these, a box set anywhere.
  const unpaid = quote.lines.some(line => (countsOnly || line.box) && !line.use_card && Number(line.number))
  if (unpaid) refuse(lackOf(cards, came), { reason: 'too few counts' })
  return quote
}

const itemsOn = (lines: Pick<Line, 'product_id'>[]) => lines.flatMap(line => line.product_id ?? [])
const chosenCards = ({ card, lines }: Bill) => [typeof card === 'number' ? card : [], lines.flatMap(line => line.box ?? [])].flat()
const byThemselves = [CardKind.count, CardKind.value, CardKind.duration, CardKind.discount, CardKind.choice]
/** The kinds of card that pay without being chosen. */
const kinds = (card: Bill['card']) => (card === 'auto' ? byThemselves : card === 'balance' ? [CardKind.value] : [])

/** What the catalogue says of these lines, and of items of which this member holds counts. What has been ordered is good in any case. */
export async function catalogueOf(
  { tx, store }: Shop,
  lines: Pick<Line, 'product_id' | 'addons'>[],
  holder: Id = 0,
  ordered = false,
): Promise<Pick<Facts, 'items' | 'labels'>> {
  const ids = itemsOn(lines)
  const addons = lines.flatMap(line => line.addons)
  const [items, labels] = await Promise.all([
    ids.length ? findItems(tx, { store, ids, holder, ordered }) : [],
    addons.length ? findLabels(tx, { store, ids: addons, ordered }) : [],
  ])
  if (items.length < new Set(ids).size || labels.length < new Set(addons).size) refuse(notFound)
  return { items: new Map(items.map(item => [item.id, item])), labels: new Map(labels.map(label => [label.id, label])) }
}

type Rows<Find extends (...asked: never[]) => Promise<unknown>> = Awaited<ReturnType<Find>>

function memberOf(
  bill: Bill,
  now: Date,
  rows: Rows<typeof findBuyer>,
  cards: Rows<typeof findCards>,
  coupons: Rows<typeof findCoupons>,
): Member {
  const [member] = rows
  if (!member) refuse(notFound)
  const { money, valid_date, money_reward, grade } = member
  const expired = valid_date !== null && valid_date <= now
  if (expired && bill.card === 'balance') refuse('卡项已过期')
  return {
    money_reward,
    grade: grade ? { ...grade, items: pricesOf(rows.flatMap(row => row.own ?? [])) } : undefined,
    cards: cardsOf(bill, now, cards, expired || money.startsWith('-') ? '0.00' : money),
    coupons: couponsOf(coupons),
  }
}

const pricesOf = (prices: (OwnPrice & { product_id: Id })[]) => new Map(prices.map(one => [one.product_id, one]))

function cardsOf(bill: Bill, now: Date, rows: Rows<typeof findCards>, balance: Money): Card[] {
  const chosen = chosenCards(bill)
  const rules = rulesOf(bill)
  const cards = new Map<Id, Card>()
  for (const { card, item } of rows) {
    const ended = card.end_time !== null && card.end_time <= now
    if (chosen.includes(card.id)) {
      if (ended) refuse('该会员会员卡已到期')
      if (card.suspend_time) refuse('该会员会员卡已暂停计时')
      if (rules.cards === 'counts' && !card.surplus_number) refuse('卡项项目已用尽')
      if (rules.cards === 'whole' && card.card_type !== CardKind.value && card.card_type !== CardKind.discount) refuse(notFound)
    } else if (ended || card.suspend_time || bill.shown?.includes(card.id) === false) continue
    const { discount = 100, product_set = [], apply_product } = card.card
    const only = apply_product === 2 ? card.card.items?.map(({ id }) => id) : undefined
    const use_money = card.card_type === CardKind.value ? balance : card.use_money
    if (!cards.has(card.id)) cards.set(card.id, { ...card, use_money, discount, prices: pricesOf(product_set), only, items: [] })
    if (item) cards.get(card.id)!.items.push(item)
  }
  if (chosen.some(id => !cards.has(id))) refuse(notFound)
  return [...cards.values()]
}

/** Why counts do not suffice: those that are left may be on cards that are over or paused. */
function lackOf(rows: Rows<typeof findCards>, now: Date): string {
  const held = rows.filter(({ card, item }) => item && (card.card_type === CardKind.choice ? card.surplus_number : item.number) > 0)
  const isOver = ({ card }: (typeof rows)[number]) => card.end_time !== null && card.end_time <= now
  if (!held.length || held.some(row => !row.card.suspend_time && !isOver(row))) return '剩余次数不足'
  return held.some(({ card }) => card.suspend_time) ? '会员卡已暂停计时' : '会员卡已到期'
}

function couponsOf(rows: Rows<typeof findCoupons>): MemberCoupon[] {
  const coupons = new Map<Id, MemberCoupon>()
  for (const { held, coupon, product } of rows) {
    const { id, coupon_id, start_time, expire_time } = held
    if (!coupons.has(id)) coupons.set(id, { ...coupon, id, coupon_id, start_time, expire_time, products: [] })
    if (product && !(coupon.type === CouponType.discount && coupon.product_use === 2)) coupons.get(id)!.products.push(product)
  }
  return [...coupons.values()]
}
