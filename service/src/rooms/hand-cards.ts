// Numbered tokens that guests carry while they are served.
import type { HandCard, HandCardCalls, HandCardQuery } from '@velmora/contract/rooms/hand-cards'
import type { BillingRule } from '@velmora/contract/rooms/rules'
import type { Id, PagedList } from '@velmora/contract/wire'
import { and, asc, eq, inArray, sql, type SQL } from 'drizzle-orm'
import { z } from 'zod'
import { lockStore } from '../platform/chain'
import { pageOf } from '../platform/database/lists'
import { deleteRow, ownRows, saveRow } from '../platform/database/rows'
import { calls, type Read } from '../platform/http/calls'
import { count, id, joinedIds, json, lines, maybe, page, readIds, text } from '../platform/input'
import { notFound, refuse, type Shop } from '../platform/shop'
import { sentAddons } from '../sales/checkouts/units'
import { refuseOutdated } from '../sales/settle/charge'
import { changeCharges, changeLines, endOrders } from './change'
import { pauseColumns } from './clock'
import { quantity, serving } from './lines'
import { handCard, ordersWhere, running } from './read'
import { checkRule, timing } from './rules'
import { hand_card, price_config, room_order, ruleColumns } from './schema'

const selectHandCards = ({ tx }: Shop) =>
  tx.select({ card: hand_card, rule: ruleColumns }).from(hand_card).leftJoin(price_config, eq(price_config.id, hand_card.price_config_id))

async function withOrders(shop: Shop, found: Awaited<ReturnType<typeof selectHandCards>>): Promise<HandCard[]> {
  const ids = found.map(({ card }) => card.id)
  const orders = ids.length ? await ordersWhere(shop, and(running, inArray(room_order.hand_card_id, ids))) : []
  const now = shop.now()
  return found.map(({ card, rule }) => {
    const order = orders.find(({ row }) => row.hand_card_id === card.id)
    return handCard(card, rule as BillingRule | null, order, now)
  })
}

export const cardClosed = '手牌未开牌，或已结账'

/** By their numbers. */
const byNumber = [sql`length(${hand_card.number})`, asc(hand_card.number)]

export const cardsWhere = async (shop: Shop, condition: SQL | undefined) =>
  withOrders(
    shop,
    await selectHandCards(shop)
      .where(and(ownRows(shop, hand_card), condition))
      .orderBy(...byNumber),
  )

/** Those that go with an order of a room. */
export const cardsWith = (shop: Shop, order: Id) =>
  cardsWhere(
    shop,
    inArray(
      hand_card.id,
      shop.tx
        .select({ id: room_order.hand_card_id })
        .from(room_order)
        .where(and(eq(room_order.with_id, order), running)) as never,
    ),
  )

async function cardList(shop: Shop, { hand_card_id, search, ...sent }: HandCardQuery): Promise<PagedList<HandCard>> {
  const condition = and(
    ownRows(shop, hand_card),
    hand_card_id ? inArray(hand_card.id, readIds(hand_card_id)) : undefined,
    search ? sql`strpos(${hand_card.number}, ${search}) > 0` : undefined,
  )
  const { list, ...page } = await pageOf(shop, hand_card, condition, sent, { order: byNumber, rows: selectHandCards(shop) })
  return { list: await withOrders(shop, list), ...page }
}

const cardInfo = async (shop: Shop, id: Id) => (await cardsWhere(shop, eq(hand_card.id, id)))[0] ?? refuse(notFound)

type Operation = Read<HandCardCalls['/room/handcard/order']['sent']>

export async function operateOn(shop: Shop, { hand_card_id, operate, order_id, revision, products = [] }: Operation): Promise<HandCard> {
  const { tx, store, now } = shop
  await lockStore(tx, store)
  const { current_order_id, number } = await cardInfo(shop, hand_card_id)
  if (operate === 'open') {
    if (current_order_id) refuse(`手牌${number}已开牌`)
    await tx.insert(room_order).values({ store_id: store, hand_card_id, start_time: now(), created_at: now() })
    return cardInfo(shop, hand_card_id)
  }
  if (!current_order_id || (order_id && order_id !== current_order_id)) refuseOutdated(shop, [], `手牌${number}已关牌或已结账`)
  const [order] = await ordersWhere(shop, eq(room_order.id, current_order_id))
  const { row } = order!
  if (operate === 'close') await endOrders(shop, [row.id])
  else if (operate === 'order') {
    // No screen takes staff off a line, and the picker of items knows none.
    const lines = products.map(({ staffs, ...line }) => ({ ...line, staff: staffs?.length ? staffs : undefined }))
    await changeLines(shop, row, { revision, lines, byUnit: true })
  } else
    await tx
      .update(room_order)
      .set(pauseColumns(row, operate === 'pause', now()))
      .where(eq(room_order.id, row.id))
  return cardInfo(shop, hand_card_id)
}

const form = z
  .object({
    number: text(20, 1, '请输入手牌号'),
    ...timing,
  })
  .partial()
  .extend({ id: maybe(id) })

async function saveCard(shop: Shop, { id, ...fields }: z.output<typeof form>) {
  if (!id && !fields.number) refuse('请输入手牌号')
  await lockStore(shop.tx, shop.store)
  const [sameNumber] = fields.number ? await cardsWhere(shop, eq(hand_card.number, fields.number)) : []
  if (sameNumber && sameNumber.id !== id) refuse('该手牌号已存在')
  await checkRule(shop, fields.price_config_id, 1)
  if (id && fields.price_config_id !== undefined && fields.price_config_id !== (await cardInfo(shop, id)).price_config_id)
    await changeCharges(shop, eq(room_order.hand_card_id, id))
  await saveRow(shop, hand_card, id, fields)
  return null
}

async function deleteCard(shop: Shop, { id }: { id: Id }) {
  await lockStore(shop.tx, shop.store)
  if ((await cardInfo(shop, id)).order) refuse('该手牌正在使用，请先结账或关牌')
  return deleteRow(shop, hand_card, id)
}

const right = 'roomConsume'

export default calls<HandCardCalls>({
  '/room/handcard/list': {
    right,
    input: z.object({ ...page, withs: text(200), hand_card_id: maybe(joinedIds), search: text(20) }),
    run: cardList,
  },
  '/room/handcard/order': {
    writes: true,
    right,
    input: z.object({
      hand_card_id: id,
      operate: z.literal(['open', 'close', 'order', 'pause', 'continue']),
      order_id: maybe(id),
      revision: count.optional(),
      products: json(lines(z.object({ product_id: id, number: quantity, addons: sentAddons, staffs: lines(serving).optional() })), []),
    }),
    run: operateOn,
  },
  '/room/handcard/form': { writes: true, right, done: '保存成功', input: form, run: saveCard },
  '/room/handcard/detail': { right, input: z.object({ id }), run: async (shop, { id }) => ({ info: await cardInfo(shop, id) }) },
  '/room/handcard/delete': { writes: true, right, input: z.object({ id }), run: deleteCard },
})
