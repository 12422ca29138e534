// How commissions are reckoned: the store's own switches.
import type { Flag } from '@velmora/contract/wire'
import { readSetting, saveSetting } from '../platform/settings'
import type { Shop } from '../platform/shop'

export interface CommissionSettings {
  /** Carts send a line of several as several lines. */
  goods_number_switch: Flag
  /** 1 by list prices, 2 by what is collected or deducted. */
  royalty_method: 1 | 2
  /** Cash has rewards of its own. */
  fkk_switch: Flag
  /** Extra for an employee whom the customer asked for, and for one who worked alone. */
  zd_commission_switch: Flag
  self_add_commission: Flag
  /** A bill must name its staff. */
  staff_switch: Flag
  /** What cards pay counts for what the customer once paid for it. */
  royalty_method_cck: Flag
}

const start: CommissionSettings = {
  goods_number_switch: 0,
  royalty_method: 1,
  fkk_switch: 0,
  zd_commission_switch: 0,
  self_add_commission: 0,
  staff_switch: 0,
  royalty_method_cck: 0,
}

export const commissionSettings = (shop: Pick<Shop, 'tx' | 'store'>) => readSetting(shop, 'commission_set', start)
export const saveCommissionSettings = (shop: Shop, changes: Partial<CommissionSettings>) =>
  saveSetting(shop, 'commission_set', { ...changes })
