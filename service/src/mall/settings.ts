// How a store's online mall sells, and what it shows.
import {
  displaySwitches,
  receiptDays,
  type MallDisplaySwitches,
  type MallProfile,
  type MallSettingCalls,
  type MallSingles,
  type MallTradeSettings,
} from '@velmora/contract/mall/settings'
import { day } from '@velmora/contract/time'
import type { Flag, Id } from '@velmora/contract/wire'
import { z } from 'zod'
import { card_types } from '../cards/schema'
import { ownRows } from '../platform/database/rows'
import { calls } from '../platform/http/calls'
import { days, flag, maybe, text } from '../platform/input'
import { readSetting, saveSetting } from '../platform/settings'
import { refuse, type Shop } from '../platform/shop'

type Caller = Pick<Shop, 'tx' | 'store'>

const trade = {
  self_open_card: 0 as Flag,
  card_ids: 'all' as 'all' | Id[],
  use_balance: 0 as Flag,
  level_discount: 1 as Flag,
  can_refund: 1 as Flag,
  show_cat: 1 as Flag,
  cost_display: 1 as Flag,
  send_express: 0 as Flag,
  order_expire_switch: 0 as Flag,
  order_expire_days: 0,
}

export const tradeSettings = (shop: Caller) => readSetting(shop, 'mall_trade', trade)

/** What was ordered since then is still kept for whoever comes for it; without an answer everything is. */
export async function keptSince(shop: Shop): Promise<Date | undefined> {
  const { order_expire_switch, order_expire_days } = await tradeSettings(shop)
  return order_expire_switch && order_expire_days ? new Date(shop.now().getTime() - order_expire_days * day) : undefined
}

/** The card types that customers may buy for themselves. */
export const cardsForSale = async (shop: Caller) => {
  const { self_open_card, card_ids } = await tradeSettings(shop)
  const all = await shop.tx
    .select({ id: card_types.id, name: card_types.name })
    .from(card_types)
    .where(ownRows(shop, card_types, 'card'))
  return self_open_card ? all.filter(({ id }) => card_ids === 'all' || card_ids.includes(id)) : []
}

async function readTrade(shop: Shop): Promise<MallTradeSettings> {
  const { card_ids, order_expire_days, ...switches } = await tradeSettings(shop)
  return {
    ...switches,
    cards: card_ids === 'all' ? card_ids : card_ids.map(id => ({ id })),
    order_expire_days: order_expire_days ? String(order_expire_days) : '',
    automatic_receipt: (await singleSettings(shop)).automatic_receipt,
  }
}

const singles: MallSingles = { automatic_receipt: '14', stock_type: '1' }
export const singleSettings = (shop: Caller) => readSetting(shop, 'mall_singles', singles)

const shown = Object.fromEntries(Object.keys(displaySwitches).map(name => [name, 1])) as MallDisplaySwitches
const profile: MallProfile = { name: '', province: '', address: '', customer_service: '', notice: '' }

const save =
  (key: string) =>
  async (shop: Shop, fields: Record<string, unknown>): Promise<null> => {
    const sent = Object.entries(fields).filter(([, value]) => value !== undefined)
    await saveSetting(shop, key, Object.fromEntries(sent))
    return null
  }

async function saveTrade(shop: Shop, { card_ids, ...fields }: MallSettingCalls['/setting/setTrade']['sent']): Promise<null> {
  const before = await tradeSettings(shop)
  const { order_expire_switch = before.order_expire_switch, order_expire_days = before.order_expire_days } = fields
  if (order_expire_switch && !order_expire_days) refuse('请输入天数')
  // "all" stays so: it means those of tomorrow too.
  const cards = card_ids === 'all' ? card_ids : card_ids?.split(',').filter(Boolean).map(Number)
  return save('mall_trade')(shop, { ...fields, card_ids: cards })
}

const switches = <Name extends string>(names: Name[]) =>
  z.object(Object.fromEntries(names.map(name => [name, maybe(flag)])) as Record<Name, ReturnType<typeof maybe<typeof flag>>>)

export default calls<MallSettingCalls>({
  '/setting/getTrade': { run: readTrade },
  '/setting/setTrade': {
    writes: true,
    right: 'dealSetting',
    input: z.object({
      ...switches([
        'self_open_card',
        'use_balance',
        'level_discount',
        'can_refund',
        'show_cat',
        'cost_display',
        'send_express',
        'order_expire_switch',
      ]).shape,
      order_expire_days: days.optional(),
      card_ids: z
        .string()
        .regex(/^(all|(\d+(,\d+)*)?)$/)
        .optional(),
    }),
    run: saveTrade,
  },
  '/setting/getWxConfig': { run: shop => readSetting(shop, 'mall_display', shown) },
  '/setting/setWxConfig': {
    writes: true,
    anybody: 'whoever opens the mall may say what it shows',
    input: switches(Object.keys(displaySwitches) as (keyof MallDisplaySwitches)[]),
    run: save('mall_display'),
  },
  '/shop/get': {
    run: async shop => ({ data: { ...(await readSetting(shop, 'mall_profile', profile)), ...(await singleSettings(shop)) } }),
  },
  '/shop/set': {
    writes: true,
    right: 'dealSetting',
    input: z.object({ name: text(50), province: text(100), address: text(200), customer_service: text(50), notice: text(1000) }).partial(),
    run: save('mall_profile'),
  },
  '/shop/set/one': {
    writes: true,
    right: 'dealSetting',
    input: z.discriminatedUnion('field', [
      z.object({ field: z.literal('automatic_receipt'), value: z.enum(receiptDays) }),
      z.object({ field: z.literal('stock_type'), value: z.coerce.string().pipe(z.enum(['1', '2'])) }),
    ]),
    run: (shop, { field, value }) => save('mall_singles')(shop, { [field]: value }),
  },
})
