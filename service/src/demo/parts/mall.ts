// What the demo shop sells online, and who has ordered lately.
import { CardKind } from '@velmora/contract/codes'
import { MallBannerType } from '@velmora/contract/mall/banners'
import { MallOrderType } from '@velmora/contract/mall/orders'
import { jsonText, type Id } from '@velmora/contract/wire'
import { asc, eq, isNotNull, ne } from 'drizzle-orm'
import { checkOrder, receiveOrder, shipOrder } from '../../mall/hand-over'
import { bookOrder, placeCardOrder, placeOrder } from '../../mall/place'
import { answerRefund, askRefund } from '../../mall/refunds'
import { mall_order, mall_order_product } from '../../mall/schema'
import { users } from '../../members/schema'
import { advance } from '../../platform/outside/payments'
import { payment } from '../../platform/outside/schema'
import type { SignedIn } from '../../platform/shop'
import { atTime, daysAgo } from '../calendar'
import type { DemoCall, DemoInside } from '../calls'

const couriers = [
  { name: '顺丰速运', contact: '小陈', mobile: '13500000021', remark: '每天17:00上门取件' },
  { name: '中通快递', contact: '老李', mobile: '13500000022', remark: '' },
  { name: '同城闪送', contact: '', mobile: '', remark: '三公里内一小时' },
]
const templates = [
  { name: '普通快递', first_piece: 2, first_money: '8', add_money: '2', free_num: 5 },
  { name: '易碎品快递', first_piece: 1, first_money: '12', add_money: '4', free_num: 0 },
]
/** On the shelf: goods, with what their delivery costs, and services, which are fetched. */
const shelf: Record<string, string | undefined> = {
  玻尿酸补水面膜: '普通快递',
  舒缓修护面膜: '普通快递',
  氨基酸洁面乳: '普通快递',
  护手霜: '普通快递',
  薰衣草精油: '易碎品快递',
  香薰礼盒: '易碎品快递',
  桂花乌龙茶: undefined,
  玻尿酸补水导入: undefined,
  舒敏修护护理: undefined,
}
const homes = ['江南大道228号3幢1单元602室', '滨盛路1505号银泰公寓1204室', '闻涛路绿城明月江南9幢401室']

/** What became of it. */
export type End = 'waits' | 'sent' | 'received' | 'partly fetched' | 'fetched' | 'asked back' | 'refused' | 'returned'

/** Days ago, minutes after midnight, what, how many, whether it is sent, and how it went on. */
const orders: [number, number, string, number, boolean, End, string?][] = [
  [6, 640, '香薰礼盒', 1, true, 'received'],
  [5, 905, '氨基酸洁面乳', 2, false, 'fetched'],
  [5, 1130, '薰衣草精油', 1, true, 'returned'],
  [4, 700, '舒缓修护面膜', 2, true, 'refused'],
  [3, 820, '玻尿酸补水导入', 3, false, 'partly fetched', '想约周末下午'],
  [2, 1010, '玻尿酸补水面膜', 3, true, 'sent'],
  [2, 1180, '护手霜', 2, true, 'asked back'],
  [1, 690, '舒敏修护护理', 1, false, 'waits'],
  [1, 955, '香薰礼盒', 1, true, 'waits', '送人，请附贺卡'],
  [1, 1205, '玻尿酸补水面膜', 2, true, 'waits'],
]

export async function fillMall(call: DemoCall, inside: DemoInside) {
  await call('/setting/setTrade', { self_open_card: 1, card_ids: 'all', use_balance: 1, send_express: 1 })
  for (const courier of couriers) await call('/store/logistics/post', courier)
  for (const template of templates) await call('/shop/freight/post', template)
  const { list: freight } = await call('/shop/freight')
  const { list: items } = await call('/product', { mergeAttrs: 1, limit: 1000 })
  const named = (name: string) => items.find(item => item.name === name)!
  for (const [name, template] of Object.entries(shelf)) {
    const { uuid } = named(name)
    const freight_id = freight.data.find(one => one.name === template)?.id
    if (freight_id) await call('/product/post', { uuid, freight_id })
    const specifications = await call('/product/info', { uuid })
    await call('/product/shopon', { ids: jsonText(specifications.map(({ id }) => id)), status: 1 })
  }
  await call('/banner/post', { image: '/static/mall/spring.svg', type: MallBannerType.goods, item_id: named('玻尿酸补水面膜').id })
  await call('/banner/post', { image: '/static/mall/gift.svg', type: MallBannerType.goods, item_id: named('香薰礼盒').id })

  const { all: staff } = await call('/staff/all')
  const { list: cardTypes } = await call('/card', { type: CardKind.count })
  await inside(async shop => {
    const customers = await shop.tx.select().from(users).where(isNotNull(users.dissipate_date)).orderBy(asc(users.id)).limit(60)
    for (const [place, [days, minutes, name, number, sent, end, remark]] of orders.entries()) {
      const { id: users_id, name: who, mobile } = customers[place * 5]!
      const time = daysAgo(shop.now(), days, minutes)
      const address = `杭州市滨江区${homes[place % homes.length]}`
      const consignee = sent ? { name: who, mobile, address } : undefined
      const lines = [{ product_id: named(name).id, number }]
      const then = atTime(shop, time)
      const { id } = await placeOrder(then, { users_id, type: MallOrderType.goods, lines, consignee, remark })
      await bookOrder(then, id)
      await goOn(atTime(shop, new Date(time.getTime() + 75 * 60_000)), id, end, staff[place % staff.length]!.id)
    }
    const [cards, points] = [daysAgo(shop.now(), 3, 1120), daysAgo(shop.now(), 1, 1090)].map(time => atTime(shop, time))
    const card = await placeCardOrder(cards!, { users_id: customers[7]!.id, card_id: cardTypes[0]!.id })
    await bookOrder(cards!, card.id)
    const rich = customers.reduce((most, one) => (one.integral > most.integral ? one : most))
    await placeOrder(points!, { users_id: rich.id, type: MallOrderType.points, lines: [{ product_id: named('护手霜').id, number: 1 }] })
    await allPaid(shop)
  })
}

/** The provider has told all that it knows. */
export async function allPaid(shop: SignedIn) {
  for (const event of ['paid', 'use'] as const) await advance(shop, event, ne(payment.kind, 'charge'))
}

export async function goOn(shop: SignedIn, id: Id, end: End, staff_id: Id) {
  await allPaid(shop)
  const [order] = await shop.tx.select().from(mall_order).where(eq(mall_order.id, id))
  const { order_no, code } = order!
  const fetch = async (number: number) => {
    const lines = await shop.tx.select().from(mall_order_product).where(eq(mall_order_product.order_id, id))
    await checkOrder(shop, {
      id,
      code,
      products: lines.map(line => ({ product_id: line.product_id, number: Math.min(number, line.number), staff: [staff_id] })),
      staff_arr: lines.map(({ product_id }) => ({ product_id, staff_id, is_zd: 0 as const })),
    })
  }
  if (end === 'partly fetched') await fetch(1)
  if (end === 'fetched') await fetch(Infinity)
  if (end === 'sent' || end === 'received' || end === 'refused')
    await shipOrder(shop, { id, express_company: couriers[0]!.name, express_number: `SF${order_no}` })
  if (end === 'received') await receiveOrder(shop, id)
  if (end === 'asked back' || end === 'refused' || end === 'returned') await askRefund(shop, order_no)
  if (end === 'refused') await answerRefund(shop, { id, refund: 3 })
  if (end === 'returned') await answerRefund(shop, { id, refund: 2 })
}
