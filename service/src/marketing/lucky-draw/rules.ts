// Who may draw, how often, and for what.
import { luckyDrawPrizes, LuckyDrawType, type LuckyDrawSettings } from '@velmora/contract/marketing/lucky-draw'
import type { Id } from '@velmora/contract/wire'
import { and, eq, gte, isNotNull } from 'drizzle-orm'
import { z } from 'zod'
import { serveMember } from '../../members/ledger'
import { count, flag, money } from '../../platform/input'
import { periodOf } from '../../platform/period'
import { readSetting, saveSetting } from '../../platform/settings'
import { refuse, type Shop } from '../../platform/shop'
import { lucky_draw } from '../schema'
import { prizesOf } from './prizes'

const key = 'lucky_draw'
const none: LuckyDrawSettings = {
  member_switch: 0,
  member_frequency_all: 0,
  member_frequency: 0,
  member_sort: 0,
  integral_switch: 0,
  integral: 0,
  integral_frequency: 0,
  integral_sort: 0,
  pay_switch: 0,
  pay: '0.00',
  pay_frequency: 0,
}

export async function savedRules(shop: Shop): Promise<{ luckdraw?: LuckyDrawSettings }> {
  const saved = await readSetting(shop, key, {})
  return Object.keys(saved).length ? { luckdraw: { ...none, ...saved } } : {}
}

export const newRules = z
  .object({
    member_switch: flag,
    member_frequency_all: count,
    member_frequency: count,
    member_sort: count,
    integral_switch: flag,
    integral: count,
    integral_frequency: count,
    integral_sort: count,
    pay_switch: flag,
    pay: money,
    pay_frequency: count,
  })
  .partial()

export async function saveRules(shop: Shop, sent: Partial<LuckyDrawSettings>): Promise<null> {
  await saveSetting(shop, key, sent)
  return null
}

/** What a member may draw for now, and what it costs him. He is locked: he draws once at a time. */
export async function openFor(shop: Shop, users_id: Id, type: LuckyDrawType) {
  await serveMember(shop, users_id)
  const rules = await readSetting(shop, key, none)
  const { integral, pay } = rules
  const { on, daily, all } = {
    // A limit that is left empty is none; without any the draw is off.
    [LuckyDrawType.free]: {
      on: rules.member_switch && (rules.member_frequency || rules.member_frequency_all),
      daily: rules.member_frequency || Infinity,
      all: rules.member_frequency_all || Infinity,
    },
    [LuckyDrawType.points]: { on: rules.integral_switch && integral, daily: rules.integral_frequency || Infinity, all: Infinity },
    [LuckyDrawType.money]: { on: rules.pay_switch && Number(pay), daily: rules.pay_frequency || Infinity, all: Infinity },
  }[type]
  const prizes = await prizesOf(shop)
  if (!on || prizes.length < luckyDrawPrizes) refuse('该抽奖活动未开启')
  const drawn = and(
    eq(lucky_draw.store_id, shop.store),
    eq(lucky_draw.users_id, users_id),
    eq(lucky_draw.type, type),
    isNotNull(lucky_draw.prize),
  )
  const today = gte(lucky_draw.created_at, periodOf('tody', shop.now()).from)
  if ((await shop.tx.$count(lucky_draw, drawn)) >= all) refuse('抽奖次数已用完')
  if ((await shop.tx.$count(lucky_draw, and(drawn, today))) >= daily) refuse('今日抽奖次数已用完')
  return { prizes, integral, pay }
}
