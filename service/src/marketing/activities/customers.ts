// Customers take part in activities outside this app.
import { MallOrderType } from '@velmora/contract/mall/orders'
import type { Id } from '@velmora/contract/wire'
import { and, desc, eq, gt, lte, or } from 'drizzle-orm'
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { product } from '../../items/schema'
import { orderSummary } from '../../mall/customers'
import { readMember } from '../../members/profile/record'
import { findByMobile, memberWithNumber } from '../../members/profile/save'
import { ownRows } from '../../platform/database/rows'
import type { Service } from '../../platform/http/http'
import { mobile, text, units } from '../../platform/input'
import { act, type Act } from '../../platform/outside/acts'
import { refuse, type Shop } from '../../platform/shop'
import { buying_group, customer_bargain, goods_activity, type ActivityKind } from '../schema'
import { buyAtPrice, helpWith, startBargain } from './bargains'
import { joinGroup, openGroup } from './groups'
import { buyInSeckill } from './seckill'

const activity = text(100, 1, '请选择活动商品')
const input = {
  mobile,
  name: text(50),
  number: units.transform(number => number || 1),
  address: text(200),
}
const item = '商品名称或活动编号'
const person = { mobile: '手机号', name: '姓名（新客户）' }
const parcel = { address: '收货地址（不填为自提）' }

/** The one with this number, or the latest that offers this item now. */
async function activityNamed(shop: Shop, kind: ActivityKind, wanted: string): Promise<Id> {
  const { id, start_time, end_time } = goods_activity
  const now = shop.now()
  const number = /^\d{1,15}$/.test(wanted) ? Number(wanted) : 0
  const [found] = await shop.tx
    .select({ id })
    .from(goods_activity)
    .innerJoin(product, eq(product.id, goods_activity.data_id))
    .where(
      and(
        ownRows(shop, goods_activity),
        eq(goods_activity.kind, kind),
        or(eq(id, number), and(eq(product.name, wanted), lte(start_time, now), gt(end_time, now))),
      ),
    )
    .orderBy(desc(id))
    .limit(1)
  return found?.id ?? refuse('没有该活动')
}

/** What the customer with this number has begun there last. */
async function begunBy(shop: Shop, table: typeof buying_group | typeof customer_bargain, activity_id: Id, mobile: string): Promise<Id> {
  const users_id = (await findByMobile(shop, mobile)) ?? refuse('没有该客户')
  const [last] = await shop.tx
    .select({ id: table.id })
    .from(table)
    .where(and(eq(table.activity_id, activity_id), eq(table.users_id, users_id)))
    .orderBy(desc(table.id))
    .limit(1)
  return last?.id ?? refuse('该客户没有发起')
}

async function buyerWith(shop: Shop, { number, address, ...sent }: { mobile: string; name: string; number: number; address: string }) {
  const { id: users_id, name, mobile } = await readMember(shop, await memberWithNumber(shop, sent))
  return { users_id, number, consignee: address ? { name, mobile, address } : undefined }
}

const buy = act({
  who: '顾客',
  what: '秒杀下单',
  fields: { seckill: item, ...person, number: '数量', ...parcel },
  input: z.object({ ...input, seckill: activity }),
  run: async (shop, { seckill, ...sent }) =>
    orderSummary(await buyInSeckill(shop, await activityNamed(shop, MallOrderType.seckill, seckill), await buyerWith(shop, sent))),
})

const buyTogether = act({
  who: '顾客',
  what: '拼团下单',
  fields: { collage: item, ...person, number: '数量', ...parcel, opener: '团长手机号（不填为开团）' },
  input: z.object({ ...input, collage: activity, opener: text(20) }),
  async run(shop, { collage, opener, ...sent }) {
    const id = await activityNamed(shop, MallOrderType.groupBuy, collage)
    const buyer = await buyerWith(shop, sent)
    return orderSummary(await (opener ? joinGroup(shop, await begunBy(shop, buying_group, id, opener), buyer) : openGroup(shop, id, buyer)))
  },
})

const start = act({
  who: '顾客',
  what: '发起砍价',
  fields: { bargain: item, ...person },
  input: z.object({ bargain: activity, mobile, name: input.name }),
  async run(shop, { bargain, ...sent }) {
    await startBargain(shop, await activityNamed(shop, MallOrderType.bargain, bargain), await memberWithNumber(shop, sent))
  },
})

const begun = { bargain: item, starter: '发起人手机号' }
const begunBargain = async (shop: Shop, bargain: string, starter: string) =>
  begunBy(shop, customer_bargain, await activityNamed(shop, MallOrderType.bargain, bargain), starter)

const help = act({
  who: '顾客',
  what: '帮砍一刀',
  fields: { ...begun, ...person },
  input: z.object({ bargain: activity, starter: mobile, mobile, name: input.name }),
  run: async (shop, { bargain, starter, ...sent }) => ({
    砍掉: await helpWith(shop, await begunBargain(shop, bargain, starter), await memberWithNumber(shop, sent)),
  }),
})

const buyBargain = act({
  who: '顾客',
  what: '按砍后价下单',
  fields: { ...begun, ...parcel },
  input: z.object({ bargain: activity, starter: mobile, address: input.address }),
  async run(shop, { bargain, starter, address }) {
    const id = await begunBargain(shop, bargain, starter)
    const { consignee } = await buyerWith(shop, { mobile: starter, name: '', number: 1, address })
    return orderSummary(await buyAtPrice(shop, id, consignee))
  },
})

export const customerActs = [buy, buyTogether, start, help, buyBargain]

/** By the `type` that posters' codes name: the act, and the field that says what for. */
const entrances: Record<string, [Act, string]> = { 11: [start, 'bargain'], 12: [buy, 'seckill'], 13: [buyTogether, 'collage'] }

/** Where posters lead. Customers have pages of their own; testers begin there as one of them. */
export function entrance(http: FastifyInstance, { outside }: Service) {
  if (!outside.played) return
  http.get<{ Querystring: Partial<Record<'type' | 'id' | 'storeId', string>> }>('/activity/activity_entrance', async ({ query }, reply) => {
    const { type = '', id = '', storeId = '' } = query
    const [act, field] = entrances[type] ?? []
    const place = new URLSearchParams(act && field ? { act: act.what, store: storeId, [field]: id } : {})
    return reply.redirect(`/sandbox#${place}`)
  })
}
