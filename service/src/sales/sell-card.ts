// Sells a card, or tops up a member's counts or stored value.
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, inArray, isNull, sql } from 'drizzle-orm'
import { countCard, valueCard } from '../built-in'
import { cardToSell, type SoldCard, type SoldItem } from '../cards/sold'
import { product } from '../items/schema'
import { giveCoupons } from '../marketing/coupons'
import { checkBalance, findMember, given, sharedCard } from '../members/ledger'
import { levels, unlimited, users, users_card, users_card_product } from '../members/schema'
import { asMoney, Decimal, sum } from '../platform/money'
import { need, refuse, unknown, type Shop } from '../platform/shop'
import { isVisible } from '../platform/visible'
import { commissionSettings } from '../staff/settings'
import { moveStock } from '../stock/ledger'
import { finishSale } from './after-sale'
import { currentGrade, giveGrade, givePoints } from './benefits'
import { bookEarnings, earnings } from './earnings'
import type { CardSale, Counted, Pay, Staff } from './types'
import { checkTime, entries, writeRecord, type RecordRow } from './write-record'

type Sale = Omit<Pay, 'sell' | 'sources'> & { users_id: Id; sell: CardSale; staffs: Staff[] }

export async function sellCard(shop: Shop, sale: Sale): Promise<{ id: Id }> {
  const { sell, users_id, staffs, use_balance } = sale
  checkTime(shop, { ...sale, from: 'card' })
  const member = await findMember(shop, users_id)
  // A card of the catalogue, counts, or stored value.
  const open_type = sell.card_id ? 1 : sell.items.length ? 2 : 3
  const sold = sell.card_id ? await cardToSell(shop, sell.card_id) : await topUp(shop, sell)
  const agreed = sell.real_collect

  if (!new Decimal(agreed).eq(sold.price)) need(shop, 'preferential')
  if (!staffs.length && (await commissionSettings(shop)).staff_switch) refuse('请选择员工')
  const grade = await currentGrade(shop, users_id)
  if (sold.type === 6 && grade) refuse('该客户已是其它等级会员，可在“会员管理”将该客户等级删除后操作')
  if (use_balance && ![1, 3, 5].includes(sold.type)) refuse('此卡项不支持余额支付')
  if (use_balance) checkBalance(shop, member)

  const work = { rule: ruleOf[open_type], id: sell.card_id, list: sold.price, price: agreed, number: '1', staffs }
  const served = await earnings(shop, [{ ...work, scene: 3, by_card: use_balance }])
  const card = await cardFor(shop, sale, sold)
  const valid_date = sell.valid_date ?? null
  const record = await writeRecord(shop, { ...sale, sources: [] }, agreed, {
    type: 1,
    type_name: '办卡充值',
    open_type,
    users_card_id: card,
    card: sold,
    money: sold.price,
    use_money: sold.usable,
    valid_date: sold.type === 2 ? { given: valid_date?.toJSON() ?? null, before: member.valid_date?.toJSON() ?? null } : null,
    send_money: sold.type === 6 ? '0' : asMoney(Decimal.max(0, new Decimal(sold.usable).minus(sold.price))),
  })
  await bookEarnings(shop, record, served)

  if (use_balance) await entries(shop, record)({ field: 'money', value: `-${agreed}` })
  await fillCard(shop, record, card, sold, agreed)
  if (sold.type === 5) await handOver(shop, record, record.type_name, sold.items.map(item => ({ ...item, number: 1 })))
  await giveGifts(shop, record, await itemsOf(shop, sell.gifts))
  await giveCoupons(shop, users_id, [...sold.coupons, ...sell.coupons], 'record', record.id, record.created_at)
  await givePoints(shop, record, { card: agreed })

  const { level_id } = sold
  if (sold.type === 6 && level_id) await giveGrade(shop, record, level_id, await endOf(shop, card))
  if (sold.type === 2 && level_id && (!grade || open_type === 3 || sell.level_type === 2)) await giveGrade(shop, record, level_id)
  await shop.tx
    .update(users)
    .set({ users_card_number: sql`${users.users_card_number} + 1`, ...(sold.type === 2 && { valid_date }) })
    .where(eq(users.id, users_id))
  await finishSale(shop, record)
  return { id: record.id }
}

const ruleOf = { 1: 3, 2: 4, 3: 5 } as const

const blank = { discount: 100, product_set: [], job_set: [], compute_mode: 1, number: 0, items: [], coupons: [], level_id: null, level_name: null, duration: 0, duration_unit: 1, duration_type: 1 }

/** A top-up is a card that holds just what was chosen. */
async function topUp(shop: Shop, { items, money = '0', send_money = '0', level_id }: CardSale): Promise<SoldCard> {
  if (items.length) return { ...blank, id: countCard, type: 1, name: '次卡', price: money, usable: '0.00', items: await itemsOf(shop, items) }
  const [level] = level_id
    ? await shop.tx.select().from(levels).where(and(eq(levels.id, level_id), isNull(levels.deleted_at), isVisible(shop, 'users', levels.store_id)))
    : []
  if (level_id && !level) refuse(unknown)
  return { ...blank, id: valueCard, type: 2, name: '储值卡', price: money, usable: asMoney(sum([money, send_money])), level_id: level?.id ?? null, level_name: level?.name ?? null }
}

async function itemsOf(shop: Shop, chosen: Counted[]): Promise<SoldItem[]> {
  if (!chosen.length) return []
  const found = await shop.tx
    .select({ id: product.id, name: product.name, type: product.type, price: product.price })
    .from(product)
    .where(and(inArray(product.id, chosen.map(({ id }) => id)), isNull(product.deleted_at), isVisible(shop, 'product', product.store_id)))
  return chosen.map(({ id, number }) => ({ ...(found.find(item => item.id === id) ?? refuse(unknown)), number, number_type: 1 }))
}

/** Single counts and stored value go to the member's one card for them, all else to a card of its own. */
async function cardFor(shop: Shop, { users_id, created_at }: Sale, sold: SoldCard): Promise<Id> {
  if (sold.type === 1) return sharedCard(shop, users_id, countCard)
  if (sold.type === 2) return sharedCard(shop, users_id, valueCard)
  const units = ['days', 'months', 'years']
  const ends = sold.type === 3 || (sold.type === 6 && sold.duration_type === 2)
  const length = `${sold.duration} ${units[sold.type === 6 ? 0 : sold.duration_unit - 1]}`
  const [card] = await shop.tx
    .insert(users_card)
    .values({
      store_id: shop.store,
      users_id,
      card_id: sold.id,
      card_type: sold.type,
      price: sold.price,
      level_id: sold.level_id,
      duration_type: ends ? 2 : 1,
      end_time: ends ? sql`${created_at.toISOString()}::timestamptz + ${length}::interval` : null,
      card: sold,
      created_at,
    })
    .returning({ id: users_card.id })
  return card!.id
}

const endOf = async ({ tx }: Shop, id: Id) => (await tx.select({ end_time: users_card.end_time }).from(users_card).where(eq(users_card.id, id)))[0]!.end_time

/** Credits what was sold, each part with its share of what was agreed on. */
async function fillCard(shop: Shop, record: RecordRow, card: Id, sold: SoldCard, agreed: Money) {
  const move = entries(shop, record)
  const { store_id, created_at } = record
  if (sold.type === 4) await move({ field: 'use_money', card, value: sold.usable, paid: agreed })
  if (sold.type === 2 || sold.type === 6) await move({ field: 'money', value: sold.usable, paid: agreed })
  if (sold.type === 7) {
    for (const { id } of sold.items) await shop.tx.insert(users_card_product).values({ store_id, users_card_id: card, product_id: id, created_at })
    await move({ field: 'number', card, value: sold.number, paid: agreed })
  }
  if (sold.type !== 1 && sold.type !== 3 && sold.type !== 5) return
  // By list prices. Counts without limit cost nothing each, but take their share as one.
  const endless = ({ number_type }: SoldItem) => number_type === 2
  const weight = (item: SoldItem) => new Decimal(item.price).times(endless(item) ? 1 : item.number)
  const whole = sum(sold.items.map(weight))
  for (const item of sold.items) {
    const share = whole.isZero() ? new Decimal(1).div(sold.items.length) : weight(item).div(whole)
    const value = endless(item) ? unlimited : item.number
    await move({ field: 'number', card, item: item.id, value, paid: endless(item) ? '0' : asMoney(share.times(agreed)) })
  }
}

/** Goods are handed over, services wait on the member's card for counts. */
async function giveGifts(shop: Shop, record: RecordRow, gifts: SoldItem[]) {
  const services = gifts.filter(({ type }) => type === 2)
  const card = services.length ? await sharedCard(shop, record.users_id!, countCard) : undefined
  for (const { id, number } of services) await entries(shop, record)({ type_name: given, field: 'number', card, item: id, value: number })
  await handOver(shop, record, given, gifts)
}

async function handOver(shop: Shop, { id: source_id, created_at }: RecordRow, type_name: string, items: SoldItem[]) {
  const goods = items.filter(({ type }) => type === 1)
  const about = { type_name, source: 'record', source_id }
  await moveStock(shop, goods.map(({ id, number }) => ({ ...about, product_id: id, num: `-${number}` })), { sale: true, created_at })
}
