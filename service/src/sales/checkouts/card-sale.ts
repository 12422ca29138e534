// Sells a card, or tops up a member's counts or stored value.
import { CardKind, CardSaleKind, ConsumptionRecordType, CountLimit, GradeTerm, ProductKind } from '@velmora/contract/codes'
import type { CardSaleCalls } from '@velmora/contract/sales/card-sale'
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, inArray } from 'drizzle-orm'
import { z } from 'zod'
import { countCard, valueCard } from '../../built-in'
import { cardToSell, type SoldCard, type SoldItem } from '../../cards/sold-card'
import { product, shownName } from '../../items/schema'
import { cardFor } from '../../members/cards/new-card'
import { giveCoupons } from '../../members/coupons'
import { checkBalance, checkConsent, giftEntry, itemOnCard, serveMember, sharedCard } from '../../members/ledger'
import { recountMembers } from '../../members/profile/list'
import { noteAtCounter } from '../../members/profile/save'
import { levels, unlimited } from '../../members/schema'
import { countCardSale, endOf, setBalanceEnd, type BalanceEnd } from '../../members/standing'
import { idsOf, ownRows } from '../../platform/database/rows'
import { follow } from '../../platform/followers'
import { calls } from '../../platform/http/calls'
import { code, count, flag, id, json, moment, money, optionalId, text } from '../../platform/input'
import { asMoney, cents, Decimal, sum } from '../../platform/money'
import { needRight, notFound, refuse, type Shop } from '../../platform/shop'
import type { Staff } from '../../staff/earnings'
import { commissionSettings } from '../../staff/settings'
import { cardSales } from '../../staff/work'
import { moveStock } from '../../stock/ledger'
import { records } from '../schema'
import { currentGrade, giveGrade, givePoints } from '../settle/benefits'
import { bookCommissions, commissionsOf } from '../settle/commissions'
import { checkTime, moveForBill, writeRecord, type RecordRow } from '../settle/write-record'
import type { CardSale, Counted, Pay } from '../types'
import { paidBill, payOf, sentCounts, sentInfo, sentPayment, sentStaff, staffOf, timeOf, type Sent } from './input'

const payableFromBalance: CardKind[] = [CardKind.count, CardKind.duration, CardKind.boxSet]

type Sale = Omit<Pay, 'sell' | 'sources'> & {
  users_id: Id
  sell: CardSale
  staffs: Staff[]
  /** A customer buys it in the online mall: nobody sells it to him. */
  online?: boolean
}

/** A card may begin later, but its money has come in by now. */
const soldAt = (shop: Shop, opened: Date) => (opened > shop.now() ? shop.now() : opened)

export async function sellCard(shop: Shop, sale: Sale): Promise<{ id: Id }> {
  const { sell, users_id, staffs, use_balance } = sale
  checkTime(shop, sale.created_at)
  const member = await serveMember(shop, users_id)
  const open_type = sell.card_id ? CardSaleKind.card : sell.items.length ? CardSaleKind.counts : CardSaleKind.storedValue
  const sold = sell.card_id ? await cardToSell(shop, sell.card_id) : await topUp(shop, sell)
  const agreed = sell.real_collect

  if (!new Decimal(agreed).eq(sold.price)) needRight(shop, 'preferential')
  if (!sale.online && !staffs.length && (await commissionSettings(shop)).staff_switch) refuse('请选择员工')
  const grade = await gradeBefore(shop, users_id, sold)
  if (use_balance && !payableFromBalance.includes(sold.type)) refuse('此卡项不支持余额支付')
  if (use_balance) checkBalance(shop, member)
  await checkConsent(shop, member, use_balance)
  if (sell.valid_date && sell.valid_date <= shop.now()) refuse('过期时间应晚于当前时间')

  const work = { kind: cardSales[open_type], id: sell.card_id, list: sold.price, price: agreed, number: '1', staffs }
  const served = await commissionsOf(shop, [{ ...work, paidBy: use_balance ? 'storedValue' : 'money' }], soldAt(shop, sale.created_at))
  const gifts = await itemsNamed(shop, sell.gifts)
  const record = await bookCard(shop, { ...sale, open_type, sold, member, grade, gifts })
  await bookCommissions(shop, record, served)
  await follow(shop, shop.hooks.afterSale, record)
  await handOver(shop, record, sold, gifts)
  return { id: record.id }
}

/** Gives a member a card of the catalogue, as if he had bought it for nothing. */
export async function giveCard(shop: Shop, users_id: Id, card_id: Id, remark: string): Promise<{ id: Id }> {
  const member = await serveMember(shop, users_id)
  const sold = await cardToSell(shop, card_id)
  const grade = await gradeBefore(shop, users_id, sold)
  const sell = { card_id, real_collect: '0.00', items: [], gifts: [], coupons: [] }
  const unpaid = { pay: [], use_balance: false, created_at: shop.now(), info: { remark }, staffs: [] }
  const record = await bookCard(shop, { ...unpaid, users_id, sell, open_type: CardSaleKind.card, sold, member, grade, gifts: [] })
  await handOver(shop, record, sold, [])
  return { id: record.id }
}

/** A card for a grade is no use to whoever has one. */
async function gradeBefore(shop: Shop, users_id: Id, { type }: SoldCard) {
  const grade = await currentGrade(shop, users_id)
  if (type === CardKind.equity && grade) refuse('该客户已是其它等级会员，可在“会员管理”将该客户等级删除后操作')
  return grade
}

interface CardBooking extends Sale {
  open_type: CardSaleKind
  sold: SoldCard
  /** As he was before, with his grade. */
  member: Awaited<ReturnType<typeof serveMember>>
  grade: Awaited<ReturnType<typeof currentGrade>>
  gifts: SoldItem[]
}

/** Writes down what was sold, and credits the member with it. Goods are handed over last. */
async function bookCard(shop: Shop, sale: CardBooking): Promise<RecordRow> {
  const { sell, users_id, use_balance, open_type, sold, member, grade, gifts } = sale
  const agreed = sell.real_collect
  const { id: card, end_time } = await cardFor(shop, users_id, sold, sale.created_at)
  const fillsBalance = (sold.type === CardKind.value || sold.type === CardKind.equity) && Number(sold.usable) > 0
  const valid_date = fillsBalance ? endAfterSale(member, sell) : null
  const record = await writeRecord(shop, { ...sale, created_at: soldAt(shop, sale.created_at), sources: [] }, agreed, {
    type: ConsumptionRecordType.cardSale,
    type_name: '办卡充值',
    open_type,
    is_wx_order: sale.online ? 1 : 0,
    users_card_id: card,
    card: sold,
    money: sold.price,
    use_money: sold.usable,
    valid_date,
    send_money: sold.type === CardKind.equity ? '0' : asMoney(Decimal.max(0, new Decimal(sold.usable).minus(sold.price))),
  })

  if (use_balance) await moveForBill(shop, record)({ field: 'money', value: `-${agreed}` })
  await fillCard(shop, record, card, sold, agreed)
  await giveServices(shop, record, gifts)
  await giveCoupons(shop, users_id, [...sold.coupons, ...sell.coupons], 'record', record.id, record.created_at)
  await givePoints(shop, record, { card: agreed })

  const { level_id } = sold
  if (sold.type === CardKind.equity && level_id)
    await giveGrade(shop, users_id, { level_id, until: end_time?.toJSON() ?? null, record: record.id, card })
  if (
    sold.type === CardKind.value &&
    level_id &&
    (!grade || grade.id === level_id || open_type === CardSaleKind.storedValue || sell.level_type === 2)
  )
    await giveGrade(shop, users_id, { level_id, until: null, record: record.id })
  await countCardSale(shop.tx, users_id, 1)
  recountMembers(shop)
  if (valid_date) await setBalanceEnd(shop.tx, users_id, endOf(valid_date))
  return record
}

const endAfterSale = ({ money, valid_date }: { money: Money; valid_date: Date | null }, sell: CardSale): BalanceEnd => ({
  given: sell.valid_date?.toJSON() ?? null,
  before: valid_date?.toJSON() ?? null,
  joins: Number(money) > 0,
})

const emptyCardType = {
  discount: 100,
  product_set: [],
  apply_product: 1,
  job_set: [],
  compute_mode: 1,
  number: 0,
  items: [],
  coupons: [],
  level_id: null,
  level_name: null,
  duration: 0,
  duration_unit: 1,
  duration_type: GradeTerm.forever,
}

/** A top-up is a card that holds just what was chosen. Its price is typed: less than it is worth is a discount. */
async function topUp(shop: Shop, { items, money = '0', send_money = '0', level_id }: CardSale): Promise<SoldCard> {
  const named = await itemsNamed(shop, items)
  if (Number(send_money) || listPrice(named).gt(money)) needRight(shop, 'preferential')
  if (items.length)
    return {
      ...emptyCardType,
      id: countCard,
      type: CardKind.count,
      name: '次卡',
      price: money,
      usable: '0.00',
      items: named,
    }
  const [level] = level_id
    ? await shop.tx
        .select()
        .from(levels)
        .where(and(eq(levels.id, level_id), ownRows(shop, levels, 'users')))
    : []
  if (level_id && !level) refuse(notFound)
  return {
    ...emptyCardType,
    id: valueCard,
    type: CardKind.value,
    name: '储值卡',
    price: money,
    usable: asMoney(sum([money, send_money])),
    level_id: level?.id ?? null,
    level_name: level?.name ?? null,
  }
}

const listPrice = (items: SoldItem[]) => sum(items.map(({ price, number }) => new Decimal(price).times(number)))

async function itemsNamed(shop: Shop, chosen: Counted[]): Promise<SoldItem[]> {
  if (!chosen.length) return []
  const found = await shop.tx
    .select({ id: product.id, name: shownName(), type: product.type, price: product.price })
    .from(product)
    .where(and(inArray(product.id, idsOf(chosen)), ownRows(shop, product, 'product')))
  return chosen.map(({ id, number }) => ({
    ...(found.find(item => item.id === id) ?? refuse(notFound)),
    number,
    number_type: CountLimit.counted,
  }))
}

/** Credits what was sold, each part with its share of what was agreed on. */
async function fillCard(shop: Shop, record: RecordRow, card: Id, sold: SoldCard, agreed: Money) {
  const move = moveForBill(shop, record)
  if (sold.type === CardKind.discount) await move({ field: 'use_money', card, value: sold.usable, paid: agreed })
  if (sold.type === CardKind.value || sold.type === CardKind.equity) await move({ field: 'money', value: sold.usable, paid: agreed })
  if (sold.type === CardKind.choice) {
    for (const { id } of sold.items) await itemOnCard(shop, card, id)
    await move({ field: 'number', card, value: sold.number, paid: agreed })
  }
  if (sold.type !== CardKind.count && sold.type !== CardKind.duration && sold.type !== CardKind.boxSet) return
  // By list prices. Counts without limit cost nothing each, but take their share as one, or all that the others are not worth.
  const endless = ({ number_type }: SoldItem) => number_type === CountLimit.endless
  const weight = (item: SoldItem) => new Decimal(item.price).times(endless(item) ? 1 : item.number)
  const listed = sum(sold.items.map(weight))
  const totalWeight = sold.items.some(endless) ? Decimal.max(listed, agreed) : listed
  let shared = new Decimal(0)
  for (const item of sold.items) {
    const before = cents(shared.times(agreed))
    shared = shared.plus(totalWeight.isZero() ? new Decimal(1).div(sold.items.length) : weight(item).div(totalWeight))
    const value = endless(item) ? unlimited : item.number
    const paid = endless(item) ? '0' : asMoney(cents(shared.times(agreed)).minus(before))
    await move({ field: 'number', card, item: item.id, value, paid })
  }
}

/** Services that come on top wait on the member's card for counts. */
async function giveServices(shop: Shop, record: RecordRow, gifts: SoldItem[]) {
  const services = gifts.filter(({ type }) => type === ProductKind.service)
  const card = services.length ? await sharedCard(shop, record.users_id!, countCard) : undefined
  for (const { id, number } of services)
    await moveForBill(shop, record)({ type_name: giftEntry, field: 'number', card, item: id, value: number })
}

/** One of each of a box set's goods, and those that come on top. Last, since all bills for the same goods wait for each other from here on. */
async function handOver(shop: Shop, { id: source_id, type_name, created_at }: RecordRow, sold: SoldCard, gifts: SoldItem[]) {
  const movements = (items: SoldItem[], type_name: string) =>
    items
      .filter(({ type }) => type === ProductKind.goods)
      .map(({ id, number }) => ({ product_id: id, num: `-${number}`, type_name, source: 'record', source_id }))
  const ofSet = sold.type === CardKind.boxSet ? sold.items.map(item => ({ ...item, number: 1 })) : []
  const goods = [...movements(ofSet, type_name), ...movements(gifts, giftEntry)]
  if (!goods.length) return
  const costs = await shop.tx
    .select({ id: product.id, cost: product.cost })
    .from(product)
    .where(
      inArray(
        product.id,
        goods.map(({ product_id }) => product_id),
      ),
    )
  const goods_cost = sum(goods.map(({ product_id, num }) => new Decimal(num).times(costs.find(({ id }) => id === product_id)!.cost)))
  await shop.tx
    .update(records)
    .set({ goods_cost: asMoney(goods_cost.neg()) })
    .where(eq(records.id, source_id))
  await moveStock(shop, goods, { sale: true, created_at })
}

type CardBill = Omit<Sent<'/users/card/post'>, 'card_id' | 'level_type'>

async function sell(shop: Shop, sent: CardBill, details: Partial<CardSale>) {
  const gifts = (sent.additional?.product ?? []).filter(isPositive)
  const coupons = (sent.coupons ?? []).filter(isPositive)
  // A small top-up could bring any number of them, and who serves them earns by that.
  if (gifts.length || coupons.length) needRight(shop, 'preferential')
  await noteAtCounter(shop, sent.users_id, { mobile: sent.mobile, signs: sent.swictch })
  return sellCard(shop, {
    ...payOf(shop, { ...sent, created_at: sent.open_time }),
    users_id: sent.users_id,
    use_balance: sent.use_balance === 1,
    staffs: staffOf(sent.staff_arr ?? []),
    sell: {
      items: [],
      real_collect: sent.real_collect,
      valid_date: sent.valid_date ? timeOf(shop, sent.valid_date) : undefined,
      gifts,
      coupons,
      ...details,
    },
  })
}

const isPositive = ({ number }: { number: number }) => number > 0

function newCard(shop: Shop, sent: Sent<'/users/card/post'>) {
  return sell(shop, sent, { card_id: sent.card_id, level_type: sent.level_type === 2 ? 2 : 1 })
}

async function topUpBill(shop: Shop, sent: Sent<'/users/card/post1'>) {
  const { type, money, send_money, level_id } = sent
  if (type === CardSaleKind.storedValue) {
    needRight(shop, 'addMoney')
    if (!(Number(money) + Number(send_money) > 0)) refuse('请输入充值金额')
    if (level_id && level_id !== (await currentGrade(shop, sent.users_id))?.id) needRight(shop, 'mydiscount')
    return sell(shop, sent, { money, send_money, level_id: level_id ?? undefined })
  }
  needRight(shop, 'addCount')
  const items = (sent.product ?? []).filter(isPositive)
  if (!items.length) refuse('请选择充次项目')
  if (!(Number(money) > 0)) refuse('请输入充值金额')
  return sell(shop, sent, { money, items })
}

const bill = {
  ...sentInfo,
  ...sentPayment,
  users_id: id,
  mobile: text(20),
  swictch: z.boolean().optional(),
  real_collect: money,
  use_balance: flag,
  open_time: moment,
  valid_date: moment,
  additional: json(z.object({ product: sentCounts }), { product: [] }),
  coupons: sentCounts,
  staff_arr: sentStaff,
}

export default calls<CardSaleCalls>({
  '/users/card/post': {
    ...paidBill,
    right: 'addCard',
    input: z.object({ ...bill, card_id: id, level_type: count }),
    run: newCard,
  },
  '/users/card/post1': {
    ...paidBill,
    right: ['addCount', 'addMoney'],
    input: z.object({ ...bill, type: code(CardSaleKind), product: sentCounts, money, send_money: money, level_id: optionalId }),
    run: topUpBill,
  },
})
