// How an order of the online mall comes about: priced when the customer places it, and a bill as soon as it is paid.
import { randomInt } from 'node:crypto'
import { cardKindNames, ConsumptionRecordType, CouponType, PaymentMethodId, ProductKind } from '@velmora/contract/codes'
import { FreightId } from '@velmora/contract/mall/freight'
import { MallOrderStatus, MallOrderType, type MallReductions } from '@velmora/contract/mall/orders'
import type { Id, Money } from '@velmora/contract/wire'
import { and, eq, inArray } from 'drizzle-orm'
import { push } from '../account/push'
import { cardToSell } from '../cards/sold-card'
import { bookOnline, OnlineStatus, payeeOf } from '../finance/online-ledger'
import { onSale } from '../items/catalogue'
import { product } from '../items/schema'
import { serveMember } from '../members/ledger'
import { checkPoints } from '../members/points'
import { idsOf } from '../platform/database/rows'
import { asMoney, Decimal, sum } from '../platform/money'
import type { Payee } from '../platform/outside'
import { customerPayment } from '../platform/outside/in-app'
import { refuse, type Shop } from '../platform/shop'
import { sellCard } from '../sales/checkouts/card-sale'
import { nothingChosen } from '../sales/checkouts/input'
import { quote } from '../sales/price/quote'
import { records } from '../sales/schema'
import { settle } from '../sales/settle/settle'
import { moveForBill } from '../sales/settle/write-record'
import type { Bill, Line, Quote } from '../sales/types'
import { availableGoods, checkStock } from './available'
import { freightOf } from './freight'
import { mall_order, mall_order_product, unpaid } from './schema'
import { cardsForSale, tradeSettings } from './settings'

type Order = typeof mall_order.$inferSelect
type OrderLine = typeof mall_order_product.$inferSelect

export interface NewOrder {
  users_id: Id
  type: Exclude<MallOrderType, typeof MallOrderType.card>
  /**
   * Each item once. `price`: what a seckill, a bargain or a draw has made of it; without it the item must be on the shelf. They may have
   * freight terms of their own, too.
   */
  lines: { product_id: Id; number: number; price?: Money; freight_id?: Id }[]
  /** To whom it is sent; without it the customer fetches it. */
  consignee?: Pick<Order, 'name' | 'mobile' | 'address'>
  /** Whose activity it is from. */
  offered_by?: Id | null
  remark?: string
  use_balance?: boolean
  /** His reward money pays as much as it can. */
  use_reward?: boolean
}

interface Placed {
  id: Id
  /** What the customer still has to pay in the provider's app. */
  due: Money
}

const noReductions: MallReductions = {
  coupon_gift_list: [],
  coupon_bargain_list: [],
  coupon_discount: null,
  coupon_full_minus: null,
  full_minus_info: null,
}

/**
 * Places an order of any kind but a card's. Whatever needs no payment from outside is a bill at once; `note` writes down before that what
 * the order belongs to.
 */
export async function placeOrder(shop: Shop, order: NewOrder, note?: (id: Id) => Promise<unknown>): Promise<Placed> {
  const { users_id, type, consignee, remark = '' } = order
  const settings = await tradeSettings(shop)
  if (order.use_balance && !settings.use_balance) refuse('门店未开放余额支付')
  const wanted = order.lines.filter(({ number }) => number > 0)
  if (!wanted.length) refuse('请先添加商品')
  const items = await itemsFor(shop, wanted, !!consignee, type === MallOrderType.luckyDraw)
  const points = type === MallOrderType.points ? await pointsFor(shop, users_id, items) : 0

  const lines = items.map(item => ({
    ...item,
    // Without the grade's discount everybody pays the list price.
    price: points ? '0.00' : (item.price ?? (settings.level_discount ? undefined : item.list)),
  }))
  const best = type === MallOrderType.goods ? 'best' : 'none'
  const offers = { gift: best, special: best, coupon: best, full_minus: best } as const
  const quoted = await quote(shop, {
    ...nothingChosen,
    ...offers,
    from: 'mall',
    users_id,
    reward: !!order.use_reward,
    lines: lines.map(billLine),
  })
  const freight_price = consignee ? await freightOf(shop, items) : '0.00'
  const pay_price = asMoney(new Decimal(quoted.due).plus(freight_price))

  const [placed] = await shop.tx
    .insert(mall_order)
    .values({
      store_id: shop.store,
      users_id,
      type,
      remark,
      ...consignee,
      offered_by: order.offered_by,
      points,
      created_at: shop.now(),
      ziti: consignee ? 0 : 1,
      code: String(randomInt(10_000_000, 100_000_000)),
      total_price: quoted.level,
      freight_price,
      pay_price,
      money_reward: quoted.reward,
      use_card: order.use_balance ? 1 : 0,
      reductions: reductionsOf(quoted),
      coupons: idsOf(quoted.coupons),
      offers: quoted.offer ? [quoted.offer.id] : [],
    })
    .returning()
  await shop.tx.insert(mall_order_product).values(
    lines.map(({ product_id, number, name, attr_name, images, price }, index) => ({
      order_id: placed!.id,
      product_id,
      number,
      attr_name,
      data_name: name,
      data_image: images[0] ?? '',
      data_price: quoted.lines.find(line => line.index === index)!.level_price,
      fixed: price === undefined ? (0 as const) : (1 as const),
    })),
  )
  await note?.(placed!.id)
  return collect(shop, placed!)
}

/** Sells a card in the mall. */
export async function placeCardOrder(shop: Shop, { users_id, card_id }: { users_id: Id; card_id: Id }): Promise<Placed> {
  if (!(await cardsForSale(shop)).some(({ id }) => id === card_id)) refuse('该卡项未开放自助购买')
  const { name, price, type } = await cardToSell(shop, card_id)
  const [placed] = await shop.tx
    .insert(mall_order)
    .values({
      store_id: shop.store,
      users_id,
      type: MallOrderType.card,
      card_id,
      created_at: shop.now(),
      order_card: { type_name: cardKindNames[type], name },
      ziti: 1,
      total_price: price,
      pay_price: price,
      reductions: noReductions,
    })
    .returning()
  return collect(shop, placed!)
}

/** What is ordered, as the catalogue has it. What was won is handed over in any case: it had been promised. */
async function itemsFor(shop: Shop, wanted: NewOrder['lines'], sent: boolean, won: boolean) {
  const ids = wanted.map(({ product_id }) => product_id)
  const found = await shop.tx
    .select()
    .from(product)
    .where(and(inArray(product.id, ids), won ? undefined : await onSale(shop)))
  const available = await availableGoods(shop, ids)
  return wanted.map(line => {
    const item = found.find(({ id }) => id === line.product_id) ?? refuse('该商品已下架')
    const { name, attr_name, images, type, integral, price: list } = item
    const freight_id = line.freight_id ?? item.freight_id
    if (line.price === undefined) {
      if (!item.shop_on) refuse('该商品已下架')
      if (item.wx_price_type) refuse('该商品价格面议，请联系门店')
    }
    if (!won && type === ProductKind.goods && !available.get(item.id)?.gte(line.number)) refuse('库存不足')
    if (sent && (type === ProductKind.service || freight_id === FreightId.fetched)) refuse(`“${name}”只可到店核销`)
    return { ...line, name, attr_name, images, type, integral, freight_id, list }
  })
}

async function pointsFor(shop: Shop, users_id: Id, items: { integral: number; number: number }[]): Promise<number> {
  if (items.some(({ integral }) => !integral)) refuse('该商品不可积分兑换')
  const points = sum(items.map(({ integral, number }) => integral * number)).toNumber()
  await checkPoints(shop, await serveMember(shop, users_id), points)
  return points
}

const billLine = ({ product_id, number, price }: { product_id: Id; number: number; price?: Money }): Line => ({
  product_id,
  number: String(number),
  addons: [],
  staffs: [],
  ...(price === undefined ? {} : { price, typed: true }),
})

function reductionsOf({ coupons, usable, offer }: Quote): MallReductions {
  const spent = coupons.flatMap(({ id }) => usable.find(coupon => coupon.id === id) ?? [])
  const couponsOfType = (type: CouponType) => spent.filter(coupon => coupon.type === type)
  const items = (products: { name: string }[]) => products.map(({ name }) => ({ product: { name } }))
  const [discount] = couponsOfType(CouponType.discount)
  const [fullMinus] = couponsOfType(CouponType.fullMinus)
  return {
    coupon_gift_list: couponsOfType(CouponType.gift).map(({ name, products }) => ({ coupon: { name, products: items(products) } })),
    coupon_bargain_list: couponsOfType(CouponType.specialPrice).map(({ bargain_price, products }) => ({
      coupon: { bargain_price, products: items(products) },
    })),
    coupon_discount: discount ? { discount: discount.discount } : null,
    coupon_full_minus: fullMinus ? { coupon: { full: fullMinus.full, reduce: fullMinus.reduce } } : null,
    full_minus_info: offer ? { full: offer.full, minus: offer.minus } : null,
  }
}

async function collect(shop: Shop, { id, pay_price, use_card }: Order): Promise<Placed> {
  if (use_card || !Number(pay_price)) {
    await bookOrder(shop, id)
    return { id, due: '0.00' }
  }
  await payInMall(shop, { id, money: pay_price, title: '商城订单', payee: await payeeOf(shop) })
  return { id, due: pay_price }
}

const payInMall = customerPayment('order', bookOrder)

/** Makes bills of orders that were held. */
export async function releaseOrders(shop: Shop, ids: Id[]) {
  // Bills lock their member: in one order everywhere, nobody waits for each other.
  const orders = await shop.tx.select().from(mall_order).where(inArray(mall_order.id, ids)).orderBy(mall_order.users_id)
  for (const order of orders) {
    const { id: record_id } = await buyGoods(shop, order)
    await shop.tx.update(mall_order).set({ forming: 0, record_id }).where(eq(mall_order.id, order.id))
    await pushOrder(shop, order)
  }
}

const pushOrder = (shop: Shop, { id, order_status, ziti }: Order) =>
  push(shop, { event: 'wechat_order', data: { id, status: order_status, ziti } }, ziti ? '有新的到店核销订单' : '有新的待发货订单')

/** The order is paid: unless it waits for others, its bill is written, and the shop hears of it. */
export async function bookOrder(shop: Shop, id: Id, payee: Payee = 0) {
  const { tx } = shop
  const [order] = await tx
    .select()
    .from(mall_order)
    .where(and(eq(mall_order.id, id), eq(mall_order.order_status, unpaid)))
    .for('no key update')
  if (!order) refuse('订单已失效')
  const { type, ziti, pay_price, use_card } = order
  const online = !use_card && Number(pay_price) > 0
  const isCard = type === MallOrderType.card
  const order_status = isCard ? MallOrderStatus.done : ziti ? MallOrderStatus.toWriteOff : MallOrderStatus.toShip
  const held = shop.hooks.heldOrders.find(orders => orders.type === type)
  const record_id = held ? null : (await (isCard ? buyCard(shop, order) : buyGoods(shop, order))).id
  const [booked] = await tx
    .update(mall_order)
    .set({ order_status, record_id, pay_time: shop.now(), forming: held ? 1 : 0 })
    .where(eq(mall_order.id, id))
    .returning()
  if (online) {
    const status = isCard ? OnlineStatus.done : OnlineStatus.open
    await bookOnline(shop, { source: 'order', source_id: id, value: pay_price, payee, status, order_type: type, order_status })
  }
  if (isCard)
    await push(
      shop,
      { event: 'scanPay', data: { id: record_id!, record_type: ConsumptionRecordType.cardSale, type: 'amount', amount: pay_price } },
      `收款到账 ${pay_price} 元`,
    )
  else if (held) await held.paid(shop, id)
  else await pushOrder(shop, booked!)
  // What was won had been promised before.
  if (!isCard && type !== MallOrderType.luckyDraw) await checkStock(shop, id)
}

const paidBy = ({ use_card, pay_price }: Order) => ({
  pay: use_card ? [] : [{ id: PaymentMethodId.wechat, money: pay_price }],
  use_balance: use_card === 1,
  due: pay_price,
})

const buyCard = (shop: Shop, order: Order) =>
  sellCard(shop, {
    ...paidBy(order),
    users_id: order.users_id,
    created_at: shop.now(),
    info: { order_no: order.order_no },
    staffs: [],
    online: true,
    sell: { card_id: order.card_id!, real_collect: order.pay_price, items: [], gifts: [], coupons: [] },
  })

async function buyGoods(shop: Shop, order: Order): Promise<{ id: Id }> {
  const { id, users_id, order_no, remark, freight_price, pay_price, use_card, points, coupons, offers, reductions, money_reward } = order
  const member = await serveMember(shop, users_id)
  if (use_card && new Decimal(member.money).lt(pay_price)) refuse('余额不足')
  const lines: OrderLine[] = await shop.tx
    .select()
    .from(mall_order_product)
    .where(eq(mall_order_product.order_id, id))
    .orderBy(mall_order_product.id)
  const bill: Bill = {
    ...nothingChosen,
    from: 'mall',
    users_id,
    gift: coupons,
    special: coupons,
    coupon: coupons,
    full_minus: offers,
    reward: money_reward,
    ordered_at: order.created_at,
    ordered_offers: offers.map(id => ({ id, ...reductions.full_minus_info!, start_time: null, end_time: null })),
    lines: lines.map(({ fixed, data_price, ...line }) => billLine({ ...line, price: fixed ? data_price : undefined })),
  }
  const { lines: today } = await quote(shop, bill)
  /** What was ordered keeps its price, whatever the catalogue or his grade says by now. */
  const asOrdered = (line: Line, index: number): Line => {
    const { data_price: price } = lines[index]!
    return today.some(row => row.index === index && row.level_price !== price) ? { ...line, price, typed: true } : line
  }
  const created_at = shop.now()
  const record = await settle(shop, {
    ...bill,
    lines: bill.lines.map(asOrdered),
    ...paidBy(order),
    created_at,
    freight: freight_price,
    sources: [{ source: 'mall', id }],
    won: order.type === MallOrderType.luckyDraw,
    info: { order_no, remark },
  })
  if (points) {
    const [row] = await shop.tx.select().from(records).where(eq(records.id, record.id))
    await moveForBill(shop, row!)({ field: 'integral', value: -points, type_name: '积分兑换' })
  }
  return record
}
