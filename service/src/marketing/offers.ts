// Offers to everybody whose bill reaches so much: money off it, or part of it back.
import { OfferStatus, type OfferCalls, type OfferForm } from '@velmora/contract/marketing/offers'
import type { Announced } from '@velmora/contract/messaging/credit'
import type { Id, PageQuery } from '@velmora/contract/wire'
import { and, eq } from 'drizzle-orm'
import { z } from 'zod'
import { announce, announced } from '../messaging/mailings'
import { storeName } from '../platform/chain'
import { pageOf } from '../platform/database/lists'
import { deleteRow, ownRows, saveRow } from '../platform/database/rows'
import { momentText, readTime, seconds } from '../platform/dates'
import { calls } from '../platform/http/calls'
import { code, filled, flag, given, id, maybe, moment, money, page, typed } from '../platform/input'
import { filledText } from '../platform/outside/texts'
import { notFound, refuse, type Shop } from '../platform/shop'
import { full_minus, rebate } from './schema'

type Table = typeof full_minus | typeof rebate

/** The newest first; with `id` that one. */
async function find<T extends Table>(shop: Shop, table: T, { id, ...page }: PageQuery & { id?: Id }) {
  const { list, ...paging } = await pageOf(shop, table, and(ownRows(shop, table), id ? eq(table.id, id) : undefined), page)
  const record = ({ store_id, created_at, deleted_at, start_time, end_time, status, ...fields }: T['$inferSelect']) => ({
    ...fields,
    start_time: seconds(start_time),
    end_time: seconds(end_time),
    status: end_time && end_time <= shop.now() ? OfferStatus.expired : status,
  })
  return { ...paging, list: list.map(record) }
}

const listOf =
  <T extends Table>(table: T) =>
  (shop: Shop, page: PageQuery) =>
    find(shop, table, page)

const infoOf =
  <T extends Table>(table: T) =>
  async (shop: Shop, sent: { id: Id }) => {
    const { list } = await find(shop, table, sent)
    return { info: list[0] ?? refuse(notFound) }
  }

const { on, off } = OfferStatus

const offer = {
  id: maybe(id),
  full: filled(money, '请输入金额').refine(full => Number(full) > 0, '消费满的金额必须大于0'),
  start_time: given(moment, '请选择开始时间'),
  end_time: given(moment, '请选择结束时间'),
  status: code({ on, off }),
  sms_send: flag,
  use_min: typed(500).optional(),
  product_canot: typed(5000).optional(),
}

const fullMinusForm = z
  .object({ ...offer, minus: filled(money, '请输入金额') })
  .refine(({ full, minus }) => Number(minus) <= Number(full), '立即减的金额不能大于消费满的金额')

const rebateForm = z.object({
  ...offer,
  give: filled(money, '请输入返利比例').refine(give => Number(give) <= 100, '返利比例不能大于100'),
})

/** `gain`: what customers get by it, for those who are told. */
async function save(
  shop: Shop,
  table: Table,
  { id, sms_send, ...fields }: OfferForm,
  about: string,
  gain: string,
): Promise<Announced & { id: Id }> {
  const [start_time, end_time] = [readTime(fields.start_time)!, readTime(fields.end_time)!]
  if (end_time <= start_time) refuse('结束时间不可小于开始时间')
  const saved = await saveRow(shop, table, id || undefined, { ...fields, start_time, end_time })
  const holds = fields.status === on && end_time > shop.now()
  if (!sms_send || !holds) return { id: saved, sms: 1 }
  const span = { start: momentText(start_time), end: momentText(end_time) }
  const text = filledText('offer', { store: await storeName(shop), full: String(Number(fields.full)), gain, ...span })
  return { id: saved, sms: await announce(shop, about, text) }
}

const del =
  (table: Table) =>
  (shop: Shop, { id }: { id: Id }) =>
    deleteRow(shop, table, id)

export default calls<OfferCalls>({
  '/full/minus/all': { right: 'fullDecrement', input: z.object(page), run: listOf(full_minus) },
  '/full/minus/info': { right: 'fullDecrement', input: z.object({ id }), run: infoOf(full_minus) },
  '/full/minus/post': {
    writes: true,
    right: 'fullDecrement',
    done: announced('设置成功'),
    input: fullMinusForm,
    run: (shop, sent) => save(shop, full_minus, sent, '店铺满减', `立减${Number(sent.minus)}元`),
  },
  '/full/minus/del': { writes: true, right: 'fullDecrement', input: z.object({ id }), run: del(full_minus) },
  '/consume': { right: 'consumeReturn', input: z.object(page), run: listOf(rebate) },
  '/consume/info': { right: 'consumeReturn', input: z.object({ id }), run: infoOf(rebate) },
  '/consume/post': {
    writes: true,
    right: 'consumeReturn',
    done: announced('设置成功'),
    input: rebateForm,
    run: (shop, sent) => save(shop, rebate, sent, '消费返利', `返${Number(sent.give)}%奖励金`),
  },
  '/consume/del': { writes: true, right: 'consumeReturn', input: z.object({ id }), run: del(rebate) },
})
