// How members earn points, and what they may do with them.
import type { PointsSetting } from '@velmora/contract/settings/groups'
import { z } from 'zod'
import { figureText, money, oneOrTwo, wrongNumber } from '../platform/input'
import { Decimal } from '../platform/money'
import { readSetting } from '../platform/settings'
import { refuse, type Shop } from '../platform/shop'
import type { users } from './schema'

const noRules: PointsSetting = {
  is_open: 1,
  card_money: '',
  card_integral: 1,
  use_card_money: '',
  use_card_integral: 1,
  sell_money: '',
  sell_integral: 1,
  exchange_min: '',
  expire_days: '',
}

export const pointRules = (shop: Pick<Shop, 'tx' | 'store'>) => readSetting(shop, 'integral', noRules)

/** Refuses whoever has too few points for something, or has never had as many as the store wants before it gives anything for them. */
export async function checkPoints(
  shop: Shop,
  member: Pick<typeof users.$inferSelect, 'integral' | 'total_integral'>,
  points: Decimal.Value,
) {
  const { exchange_min } = await pointRules(shop)
  if (member.total_integral < Number(exchange_min)) refuse(`累计获得${exchange_min}积分后才能兑换`)
  if (new Decimal(points).gt(member.integral)) refuse('积分不足')
}

const one = z.literal(1)
const yuan = money.transform(figureText)
const wholeNumber = z.coerce.string().regex(/^\d{0,9}$/, wrongNumber)

export const pointsInput = z
  .object({
    is_open: oneOrTwo,
    card_money: yuan,
    card_integral: one,
    use_card_money: yuan,
    use_card_integral: one,
    sell_money: yuan,
    sell_integral: one,
    exchange_min: wholeNumber,
    expire_days: wholeNumber.refine(days => Number(days) <= 36_500, wrongNumber),
  })
  .partial()
