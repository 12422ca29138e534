// What time costs: the rules of rooms, and those of hand cards.
import type { BillingRule, RuleCalls } from '@velmora/contract/rooms/rules'
import type { Flag, Id, PagedList, PageQuery } from '@velmora/contract/wire'
import { and, asc, eq, isNull } from 'drizzle-orm'
import { z } from 'zod'
import { pageOf } from '../platform/database/lists'
import { deleteRow, ownRows, saveRow } from '../platform/database/rows'
import { calls } from '../platform/http/calls'
import { count, days, filled, flag, id, maybe, money, optionalId, page, text } from '../platform/input'
import { notFound, refuse, type Shop } from '../platform/shop'
import { chargeAlike } from '../sales/price/time-charge'
import { changeCharges } from './change'
import { hand_card, price_config, room, ruleColumns } from './schema'

/** How the clock of a room or a hand card runs, as it is sent. */
export const timing = {
  duration: flag,
  duration_type: flag,
  hour: count.pipe(z.number().max(999)),
  minute: count.pipe(z.number().max(999)),
  price_config_id: optionalId,
}

/** Rooms and hand cards have rules of their own. */
export async function checkRule(shop: Shop, id: Id | null | undefined, hand: 0 | 1) {
  const thisRule = and(
    eq(price_config.id, id ?? 0),
    eq(price_config.hand, hand),
    eq(price_config.store_id, shop.store),
    isNull(price_config.deleted_at),
  )
  if (id && !(await shop.tx.$count(price_config, thisRule))) refuse(notFound)
}

async function rulesOf(shop: Shop, hand: Flag, sent: PageQuery): Promise<PagedList<BillingRule>> {
  const rows = shop.tx.select(ruleColumns).from(price_config)
  const condition = and(ownRows(shop, price_config), eq(price_config.hand, hand))
  return (await pageOf(shop, price_config, condition, sent, { order: [asc(price_config.id)], rows })) as PagedList<BillingRule>
}

async function saveRule(shop: Shop, hand: Flag, { id, ...fields }: z.output<typeof form>) {
  if (!fields.minutes) refuse('请填写时间')
  const [before] = id ? await shop.tx.select(ruleColumns).from(price_config).where(eq(price_config.id, id)) : []
  if (before && !chargeAlike(before, fields)) await changeCharges(shop, eq(price_config.id, before.id))
  await saveRow(shop, price_config, id, id ? fields : { ...fields, hand })
  return null
}

async function deleteRule(shop: Shop, { id }: { id: Id }) {
  const { tx } = shop
  await deleteRow(shop, price_config, id)
  const usedBy = (table: typeof room | typeof hand_card) => tx.$count(table, and(eq(table.price_config_id, id), isNull(table.deleted_at)))
  if (await usedBy(room)) refuse('有房台正在使用该规则，请先更换')
  if (await usedBy(hand_card)) refuse('有手牌正在使用该规则，请先更换')
  return null
}

const form = z.object({
  id: maybe(id),
  name: text(50, 1, '请输入规则名称'),
  minutes: days,
  price: filled(money, '请输入费用'),
  unit_minute: flag,
  add_minutes: days,
})

const right = 'roomConsume'
const list = (hand: Flag) => ({ right, input: z.object(page), run: (shop: Shop, sent: PageQuery) => rulesOf(shop, hand, sent) }) as const
const save = (hand: Flag) =>
  ({
    writes: true,
    right,
    done: '保存成功',
    input: form,
    run: (shop: Shop, sent: z.output<typeof form>) => saveRule(shop, hand, sent),
  }) as const
const remove = { writes: true, right, input: z.object({ id }), run: deleteRule } as const

export default calls<RuleCalls>({
  '/room/priceConfig/list': list(0),
  '/room/priceConfig/form': save(0),
  '/room/priceConfig/delete': remove,
  '/room/handcard/priceConfig/list': list(1),
  '/room/handcard/priceConfig/form': save(1),
  '/room/handcard/priceConfig/delete': remove,
})
