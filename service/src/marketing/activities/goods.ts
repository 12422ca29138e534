// Which items are for sale in a seckill, to groups and to those who bargain.
import { ProductKind } from '@velmora/contract/codes'
import { FreightId } from '@velmora/contract/mall/freight'
import { MallOrderType } from '@velmora/contract/mall/orders'
import { BargainStatus, GroupStatus, offeredName } from '@velmora/contract/marketing/activities'
import type { Announced } from '@velmora/contract/messaging/credit'
import type { Flag, Id, PageQuery } from '@velmora/contract/wire'
import { and, eq, getTableColumns, gt, sql } from 'drizzle-orm'
import { onSale } from '../../items/catalogue'
import { product } from '../../items/schema'
import { mall_freight } from '../../mall/schema'
import { announce } from '../../messaging/mailings'
import { storeName } from '../../platform/chain'
import { pageOf } from '../../platform/database/lists'
import { checkRow, ownRows } from '../../platform/database/rows'
import { momentText, readTime, seconds } from '../../platform/dates'
import { filledText } from '../../platform/outside/texts'
import { notFound, refuse, type Shop } from '../../platform/shop'
import { buying_group, customer_bargain, goods_activity, type ActivityKind } from '../schema'
import { inState } from './bargains'
import type { Activity } from './orders'
import { itemColumns } from './shown'

const { store_id, kind, admin_id, created_at, deleted_at, ...fields } = getTableColumns(goods_activity)

function selectGoods(shop: Shop) {
  const { tx } = shop
  const bargains = tx
    .select({ id: customer_bargain.id })
    .from(customer_bargain)
    .where(and(eq(customer_bargain.activity_id, goods_activity.id), inState(shop, BargainStatus.open)))
  const groups = tx
    .select({ id: buying_group.id })
    .from(buying_group)
    .where(and(eq(buying_group.activity_id, goods_activity.id), eq(buying_group.status, GroupStatus.open)))
  const joining = sql<Flag>`(exists ${bargains} or exists ${groups})::int`
  return tx
    .select({ ...fields, data: itemColumns, freight: { name: mall_freight.name }, joining })
    .from(goods_activity)
    .innerJoin(product, eq(product.id, goods_activity.data_id))
    .leftJoin(mall_freight, eq(mall_freight.id, goods_activity.freight_id))
}

/** Holds what any of the three kinds has. */
const record = ({ start_time, end_time, ...row }: Awaited<ReturnType<typeof selectGoods>>[number]) => ({
  ...row,
  type: 1 as const,
  start_time: seconds(start_time),
  end_time: seconds(end_time),
})

const ownGoods = (shop: Shop, activityKind: ActivityKind) => and(ownRows(shop, goods_activity), eq(kind, activityKind))

export const listGoods = (kind: ActivityKind) => async (shop: Shop, page: PageQuery) => {
  const { list, ...paging } = await pageOf(shop, goods_activity, ownGoods(shop, kind), page, { rows: selectGoods(shop) })
  return { ...paging, list: list.map(record) }
}

export const goodsInfo = (kind: ActivityKind) => async (shop: Shop, sent: { id: Id }) => {
  const [found] = await selectGoods(shop).where(and(ownGoods(shop, kind), eq(fields.id, sent.id)))
  return { bargain: record(found ?? refuse(notFound)) }
}

/** As its form says it. */
export type NewGoods = Omit<Partial<typeof goods_activity.$inferInsert>, 'start_time' | 'end_time' | 'image_arr'> &
  Record<'start_time' | 'end_time' | 'image_arr', string> & { data_id: Id }

export async function addGoods(shop: Shop, kind: ActivityKind, sent: NewGoods): Promise<Announced & { id: Id }> {
  const { data_id, freight_id = FreightId.free, sort = 100 } = sent
  const [item] = await shop.tx
    .select(itemColumns)
    .from(product)
    .where(and(eq(product.id, data_id), await onSale(shop)))
  if (!item) refuse('该项目商品已删除')
  const [start_time, end_time] = [readTime(sent.start_time)!, readTime(sent.end_time)!]
  if (end_time <= start_time) refuse('结束时间不能小于开始时间')
  if (freight_id > 0) await checkRow(shop, mall_freight, freight_id)
  const [made] = await shop.tx
    .insert(goods_activity)
    .values({
      ...sent,
      store_id: shop.store,
      admin_id: shop.admin.id,
      kind,
      start_time,
      end_time,
      sort,
      created_at: shop.now(),
      image_arr: sent.image_arr.split(',').filter(Boolean),
      // Nobody can send a service.
      freight_id: item.type === ProductKind.service ? FreightId.fetched : freight_id,
    })
    .returning()
  return { id: made!.id, sms: made!.sms_send ? await tellOf(shop, made!, offeredName(item)) : 1 }
}

async function tellOf(shop: Shop, { kind, start_time, end_time, ...activity }: Activity, item: string): Promise<Flag> {
  const { people_number, price_activity, price_min } = activity
  const { event, terms } = {
    [MallOrderType.seckill]: { event: '秒杀活动', terms: `秒杀价${Number(price_activity)}元` },
    [MallOrderType.groupBuy]: { event: '拼团活动', terms: `${people_number}人成团价${Number(price_activity)}元` },
    [MallOrderType.bargain]: { event: '砍价活动', terms: `砍价低至${Number(price_min)}元` },
  }[kind]
  const span = { start: momentText(start_time), end: momentText(end_time) }
  return announce(shop, event, filledText('activity', { store: await storeName(shop), item, terms, ...span }))
}

/** Bargains end with it, and so do groups that have not formed. */
export const deleteGoods =
  (activityKind: ActivityKind) =>
  async (shop: Shop, sent: { id: Id }): Promise<null> => {
    const { tx, now } = shop
    const [gone] = await tx
      .update(goods_activity)
      .set({ deleted_at: now() })
      .where(and(ownGoods(shop, activityKind), eq(fields.id, sent.id)))
      .returning({ id: goods_activity.id })
    if (!gone) refuse(notFound)
    for (const table of [buying_group, customer_bargain])
      await tx
        .update(table)
        .set({ ends_at: now() })
        .where(and(eq(table.activity_id, gone.id), gt(table.ends_at, now())))
    return null
  }
