// The points rules as their screen shows them.
import type { PointsSetting } from '@velmora/contract/settings/groups'

export interface PointsForm {
  card_money: string
  use_card_money: string
  sell_money: string
  exchange_min: string
  is_open: boolean
  forever: boolean
  days: string
}

/** Zero is nothing. What is no number is for the service to refuse. */
const typed = (amount: string | number) => (Number(amount) === 0 ? '' : String(amount))

export function pointsForm(setting: PointsSetting): PointsForm {
  return {
    card_money: typed(setting.card_money),
    use_card_money: typed(setting.use_card_money),
    sell_money: typed(setting.sell_money),
    exchange_min: typed(setting.exchange_min),
    is_open: setting.is_open === 1,
    forever: !(Number(setting.expire_days) > 0),
    days: typed(setting.expire_days),
  }
}

export function pointsSetting({ card_money, use_card_money, sell_money, exchange_min, is_open, forever, days }: PointsForm): PointsSetting {
  return {
    is_open: is_open ? 1 : 2,
    card_money: typed(card_money),
    card_integral: 1,
    use_card_money: typed(use_card_money),
    use_card_integral: 1,
    sell_money: typed(sell_money),
    sell_integral: 1,
    exchange_min,
    expire_days: forever ? 0 : days,
  }
}
