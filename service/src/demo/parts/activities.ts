// Seckills, group buys and bargains of the demo shop: to come, under way and over, with those who take part.
import { jsonText, type Id } from '@velmora/contract/wire'
import { asc, eq, isNotNull } from 'drizzle-orm'
import { bookOrder } from '../../mall/place'
import { returnOrder } from '../../mall/refunds'
import { buyAtPrice, helpWith, startBargain } from '../../marketing/activities/bargains'
import { failGroups, joinGroup, openGroup } from '../../marketing/activities/groups'
import { buyInSeckill } from '../../marketing/activities/seckill'
import { activity_order } from '../../marketing/schema'
import { users } from '../../members/schema'
import { timeText } from '../../platform/dates'
import type { SignedIn } from '../../platform/shop'
import { atTime, daysAgo } from '../calendar'
import type { DemoCall, DemoInside } from '../calls'
import { dice } from '../dice'
import { allPaid, goOn, type End } from './mall'

/** Where it is, what, from how many days ago until when, and its terms. */
type Offer = [path: 'seckill' | 'collage' | 'bargain', name: string, from: number, to: number, terms: object]

const offers: Offer[] = [
  ['seckill', '护手霜', 20, 13, { price_activity: '19.9', stock: 20, quota: 2 }],
  ['seckill', '玻尿酸补水面膜', 3, -4, { price_activity: '59', stock: 30, quota: 2, base_number: 12 }],
  ['seckill', '肩颈舒缓', 3, -4, { price_activity: '88', stock: 20, quota: 1 }],
  ['seckill', '香薰礼盒', -2, -5, { price_activity: '99', stock: 10, quota: 1 }],
  ['collage', '舒缓修护面膜', 10, -20, { price_activity: '89', people_number: 2, quota: 2, prescription: 72, mode: 1 }],
  ['collage', '全身精油SPA', 10, -20, { price_activity: '298', people_number: 3, quota: 1, prescription: 72, mode: 1, base_number: 8 }],
  ['collage', '基础清洁补水', 1, -30, { price_activity: '68', people_number: 2, quota: 1, prescription: 24, mode: 2 }],
  ['bargain', '玫瑰纯露喷雾', 15, 8, { price_min: '48', help_min: '3', help_max: '9', display: 1, mode: 2, join_only: 1 }],
  ['bargain', '烟酰胺精华液', 5, -9, { price_min: '98', help_min: '5', help_max: '18', display: 2, mode: 2, join_only: 2 }],
  ['bargain', '舒敏修护护理', 2, -12, { price_min: '138', help_min: '8', help_max: '25', display: 2, mode: 2, join_only: 1 }],
]

/** In seckills: what, how many days ago, at which minute, whether it is sent, and what became of it. */
const bought: [string, number, number, boolean, End][] = [
  ['护手霜', 18, 700, false, 'fetched'],
  ['护手霜', 17, 1010, true, 'received'],
  ['玻尿酸补水面膜', 2, 640, true, 'sent'],
  ['玻尿酸补水面膜', 2, 655, false, 'waits'],
  ['肩颈舒缓', 2, 830, false, 'fetched'],
  ['肩颈舒缓', 1, 905, false, 'waits'],
  ['玻尿酸补水面膜', 1, 1120, true, 'waits'],
]

export async function fillActivities(call: DemoCall, inside: DemoInside) {
  const { list: items } = await call('/product', { mergeAttrs: 1, limit: 1000 })
  const { all: staff } = await call('/staff/all')
  const [server] = staff
  const now = await inside(async shop => shop.now())
  const offered = new Map<string, Id>()
  for (const [path, name, from, to, terms] of offers) {
    const { id, price, images, details_images, describe } = items.find(item => item.name === name)!
    const period = { start_time: timeText(daysAgo(now, from)), end_time: timeText(daysAgo(now, to)) }
    const shown = { images: jsonText(images), image_arr: details_images.join(','), content: describe }
    const made = await call(`/${path}/post`, { data_id: id, type: 1, price, ...period, ...shown, ...terms })
    offered.set(name, made.id)
  }

  await inside(async shop => {
    const { oneOf, upTo } = dice(37)
    const customers = await shop.tx.select().from(users).where(isNotNull(users.dissipate_date)).orderBy(asc(users.id)).limit(150)
    /** Nobody comes twice. */
    const next = () => customers.splice(upTo(customers.length), 1)[0]!
    const streets = ['江南大道', '滨盛路', '闻涛路']
    const consigneeOf = ({ name, mobile }: typeof users.$inferSelect) => ({
      name,
      mobile,
      address: `杭州市滨江区${oneOf(streets)}${10 + upTo(300)}号`,
    })
    const buyer = (sent: boolean) => {
      const who = next()
      return { users_id: who.id, number: 1, consignee: sent ? consigneeOf(who) : undefined }
    }
    const then = (days: number, minutes: number) => atTime(shop, daysAgo(now, days, minutes))
    const paid = async (shop: SignedIn, { id }: { id: Id }) => (await bookOrder(shop, id), id)

    for (const [name, days, minutes, sent, end] of bought) {
      const id = await paid(then(days, minutes), await buyInSeckill(then(days, minutes), offered.get(name)!, buyer(sent)))
      await goOn(then(days, minutes + 90), id, end, server!.id)
    }

    /** Each member comes half an hour after the one before. */
    const group = async (name: string, days: number, minutes: number, people: number, sent = false, end: End = 'waits') => {
      const opened = await paid(then(days, minutes), await openGroup(then(days, minutes), offered.get(name)!, buyer(sent)))
      const [order] = await shop.tx.select().from(activity_order).where(eq(activity_order.order_id, opened))
      const orders = [opened]
      for (let joined = 1; joined < people; joined++) {
        const time = then(days, minutes + 30 * joined)
        orders.push(await paid(time, await joinGroup(time, order!.group_id!, buyer(sent))))
      }
      for (const id of orders) await goOn(then(days, minutes + 30 * people), id, end, server!.id)
    }
    await group('舒缓修护面膜', 8, 870, 1, true)
    await group('全身精油SPA', 7, 900, 2)
    const failed = then(4, 960)
    for (const { id } of await failGroups(failed)) await returnOrder(failed, id)
    await group('全身精油SPA', 5, 660, 3, false, 'fetched')
    await group('舒缓修护面膜', 3, 1010, 2, true, 'sent')
    await group('全身精油SPA', 2, 780, 3)
    await group('全身精油SPA', 1, 1080, 2)
    await group('舒缓修护面膜', 1, 1150, 1, true)

    const bargain = async (name: string, days: number, minutes: number, friends: number) => {
      const who = next()
      const id = await startBargain(then(days, minutes), offered.get(name)!, who.id)
      for (let place = 1; place <= friends; place++) await helpWith(then(days, minutes + 20 * place), id, next().id)
      return { id, who }
    }
    await bargain('玫瑰纯露喷雾', 12, 720, 3)
    await bargain('玫瑰纯露喷雾', 11, 1000, 1)
    const { id, who } = await bargain('烟酰胺精华液', 4, 780, 5)
    await paid(then(3, 700), await buyAtPrice(then(3, 700), id, consigneeOf(who)))
    await bargain('烟酰胺精华液', 2, 690, 4)
    await bargain('舒敏修护护理', 1, 840, 2)
    await bargain('舒敏修护护理', 1, 1020, 5)
    await allPaid(shop)
  })
}
